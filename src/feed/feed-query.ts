/** The orders of a search, as they are offered. */
export const feedSorts = [
  ['random', '随机'],
  ['likes', '点赞最多'],
  ['favorites', '收藏最多'],
  ['time', '最新'],
] as const;

export type FeedSort = (typeof feedSorts)[number][0];

/** The parameters of an image search. */
export interface FeedQuery {
  readonly sort: FeedSort;
  /** Gives one random order over all pages; 0 for the orders that need none. */
  readonly seed: number;
  readonly tags: readonly number[];
  readonly characterTags: readonly number[];
  /** Only works with a lighting diagram. */
  readonly lighting: boolean;
  /** The works of those whom the user follows, instead of a sorted search. */
  readonly following: boolean;
  readonly regionScope: '' | 'city' | 'province' | 'custom';
  readonly regionCode: string;
  readonly limit: number;
}

export const anyWorks: FeedQuery = {
  sort: 'random',
  seed: 0,
  tags: [],
  characterTags: [],
  lighting: false,
  following: false,
  regionScope: '',
  regionCode: '',
  limit: 24,
};

/** A new random order; `random` gives at least 0 and below 1. */
export const newSeed = (random: () => number): number => Math.floor(random() * 2_147_483_646);

/** The one place that writes a search's parameters. A work's page gets them without the limit. */
export function toQueryParams(query: FeedQuery, withLimit = true): Record<string, string> {
  const { regionCode, regionScope } = query;
  const hasRegion = !query.following && (regionScope === 'custom' ? regionCode !== '' : regionScope !== '');
  return {
    lang: 'zh',
    ...(query.following ? { feed: 'following' } : { sort: query.sort, seed: String(query.seed) }),
    ...(query.tags.length > 0 && { tags: query.tags.join(',') }),
    ...(query.characterTags.length > 0 && { character_tags: query.characterTags.join(',') }),
    ...(query.lighting && { lighting: '1' }),
    ...(hasRegion && { region: regionScope }),
    ...(hasRegion && regionScope === 'custom' && { region_code: regionCode }),
    ...(withLimit && { limit: String(query.limit) }),
  };
}
