import { News } from '../../state/news.ts';

const news = new News();

/** The user wants to hear of something else, or may do so: an answer was lost. */
export const tellAlertsChanged = (): void => news.tell();
export const onAlertsChanged = (listener: () => void): (() => void) => news.listen(listener);
