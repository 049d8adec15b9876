import type { FeedQuery } from '../feed-query.ts';

/** The region in which works are searched. */
export interface RegionChoice {
  readonly scope: FeedQuery['regionScope'];
  /** The chosen city's code; empty for the other scopes. */
  readonly code: string;
  readonly name: string;
}

export const anyRegion: RegionChoice = { scope: '', code: '', name: '' };
