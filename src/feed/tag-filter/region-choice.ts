import type { FeedQuery } from '../feed-query.ts';

/** The region in which works are searched. */
export interface RegionChoice {
  readonly scope: FeedQuery['regionScope'];
  /** Of a chosen city, with its name. */
  readonly code: string;
  readonly name: string;
}

export const anyRegion: RegionChoice = { scope: '', code: '', name: '' };
