/*
 * Checks which works lead the carousel and in what order, and which picture and link each tag
 * gets. Works are built from short texts, so nothing is fetched.
 */
import { expect, test } from 'vitest';
import { Work } from '../../artwork/work.ts';
import { buildHighlightSets, pickFeaturedFeedItems } from './highlights.ts';

/** "a 1.5 3,4" is a work with its ratio and its tags. */
function work(text: string): Work {
  const [id = '', ratio, tags = ''] = text.split(' ');
  const made = new Work(id);
  made.take({ aspect_ratio: ratio, tags: tags.split(',').map((tag_id) => ({ tag_id })) });
  return made;
}

// In the second list c leads as the first below 0.85. In the last none is, so the first work leads
// and f falls outside the four others.
test.each([
  ['', ''],
  ['a 1', 'a'],
  ['a 1.5, b 0.9, c 0.8, d 2', 'c d a b'],
  // Equal ones stay in their order, an unknown ratio is a square.
  ['a 1, b, c 1.2, d 1, e 1, f 1', 'a c b d e'],
])('the featured works of "%s"', (works, picked) => {
  const all = works ? works.split(', ').map(work) : [];
  expect(pickFeaturedFeedItems(all).map(({ imageId }) => imageId)).toEqual(picked ? picked.split(' ') : []);
});

test('each tag gets a picture of its own, and says what the search begins with', () => {
  const [a, b, c] = ['a 1 1', 'b 1 1,2', 'c 1 9'].map(work) as [Work, Work, Work];
  const build = (ids: readonly number[], covers = new Map<number, Work>()) =>
    buildHighlightSets({
      trending: ids.map((tagId) => ({ tagId, name: '' })),
      featured: [a],
      loaded: [a, b],
      covers,
    }).map(({ cover, link }) => [cover.imageId, link]);
  const search = (tag: number, cover: string) => `/search?tags=${tag}&tag=${tag}&cover=${cover}&sort=random`;
  // c carries tag 9, not 3, but as the cover fetched for tag 3 it still gets the full link. Tag 4
  // finds a already used and is dropped.
  expect(build([1, 2, 3, 4], new Map([[3, c]]))).toEqual([
    ['a', search(1, 'a')],
    ['b', search(2, 'b')],
    ['c', search(3, 'c')],
  ]);
  // a doesn't carry tag 5 and only stands in for it, so the link names no cover.
  expect(build([5])).toEqual([['a', '/search?tag=5']]);
  expect(build([])).toEqual([['a', undefined]]);
});
