import { News } from '../state/news.ts';

const news = new News();

/** There are more works of the user's for everybody to see. */
export const tellWorksPublished = (): void => news.tell();
export const onWorksPublished = (listener: () => void): (() => void) => news.listen(listener);
