import { News } from '../state/news.ts';

/** Told with a queue's id when the page of a work has added the work to that queue. */
export const queueAdditions = new News<number>();
