import { News } from '../../state/news.ts';

const news = new News();

/** The user has chosen something that other pages go by, or may have done so: an answer was lost. */
export const tellSettingsChanged = (): void => news.tell();
export const onSettingsChanged = (listener: () => void): (() => void) => news.listen(listener);
