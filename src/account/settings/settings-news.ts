import { News } from '../../state/news.ts';

const news = new News();

/** Tells other pages that a setting they depend on has changed, or may have, as its reply was lost. */
export const tellSettingsChanged = (): void => news.tell();
export const onSettingsChanged = (listener: () => void): (() => void) => news.listen(listener);
