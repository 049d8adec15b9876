import { News } from '../../state/news.ts';

const news = new News();

/** Tells that the subscription was changed, or may have been: a reply was lost. */
export const tellAlertsChanged = (): void => news.tell();
export const onAlertsChanged = (listener: () => void): (() => void) => news.listen(listener);
