import { News } from '../state/news.ts';

const news = new News();

/** Tells that works of the user were published. */
export const tellWorksPublished = (): void => news.tell();
export const onWorksPublished = (listener: () => void): (() => void) => news.listen(listener);
