import { anyWorks, type FeedQuery } from '../feed-query.ts';

/** The tabs over the works at the end of the home page. */
export type HomeFeedMode = 'recommended' | 'latest' | 'following';

/** The first page of each: with and without saving data. */
const pageSizes: Record<HomeFeedMode, readonly [lowData: number, normal: number]> = {
  recommended: [9, 15],
  latest: [6, 12],
  following: [12, 24],
};

/** The search behind a tab. Only the recommended works use the seed. */
export function queryForTab(
  mode: HomeFeedMode,
  { seed, isLowData }: { readonly seed: number; readonly isLowData: boolean },
): FeedQuery {
  return {
    ...anyWorks,
    sort: mode === 'latest' ? 'time' : 'random',
    seed: mode === 'recommended' ? seed : 0,
    following: mode === 'following',
    limit: pageSizes[mode][isLowData ? 0 : 1],
  };
}
