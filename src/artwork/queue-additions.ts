import { News } from '../state/news.ts';

/** A work's page has put the work into the queue with this id. */
export const queueAdditions = new News<number>();
