/*
 * Turns a change to `anyWorks` into request parameters and compares the whole set, so every case
 * lists the defaults as well.
 */
import { expect, test } from 'vitest';
import { anyWorks, type FeedQuery, toQueryParams } from './feed-query.ts';

const plain = { lang: 'zh', sort: 'random', seed: '0', limit: '24' };

test.each<[Partial<FeedQuery>, Record<string, string>]>([
  [{}, plain],
  [
    { tags: [3, 5], characterTags: [7], lighting: true },
    { ...plain, tags: '3,5', character_tags: '7', lighting: '1' },
  ],
  [{ regionScope: 'custom' }, plain],
  [
    { regionScope: 'custom', regionCode: '3301' },
    { ...plain, region: 'custom', region_code: '3301' },
  ],
  [
    { regionScope: 'city', regionCode: '3301' },
    { ...plain, region: 'city' },
  ],
  [
    { following: true, regionScope: 'city' },
    { lang: 'zh', feed: 'following', limit: '24' },
  ],
])('a search for %j', (change, params) => {
  // A surplus parameter with a value fails too: a custom region without a code must send neither
  // `region` nor `region_code`.
  expect(toQueryParams({ ...anyWorks, ...change })).toEqual(params);
});
