/*
 * Checks `TagTree` on small flat lists and `loadTags` against a test client whose reply each step
 * swaps. The tree tests need no client, since they build tags straight from rows. The loading test
 * is one chain: its request counts add up from step to step, so the order of its steps matters.
 */
import { expect, test } from 'vitest';
import { testClient, testTokens } from '../net/test-client.ts';
import type { TestAnswer } from '../platform/test-dependencies.ts';
import { loadTags, Tag, TagTree } from './tag-catalogue.ts';

test('siblings stand in their sort order, a tag with an unknown parent under no root', () => {
  // The parent 'x' is no number, so tag 2 counts as a root, while the text '3' is read as 3.
  const rows = [
    { tag_id: 3, sort_order: 1 },
    { tag_id: 2, sort_order: 1, parent_tag_id: 'x' },
    { tag_id: 1 },
    { tag_id: 8, parent_tag_id: '3' },
    { tag_id: 7, parent_tag_id: 3, name: '', name_zh: '角色' },
    { tag_id: 9, parent_tag_id: 99 },
  ];
  const tree = new TagTree(rows.map((row) => new Tag(row)));
  expect(tree.roots.map((tag) => tag.tagId)).toEqual([1, 2, 3]);
  // Both have sort order 0, so the lower id goes first although 8 is listed before 7.
  expect(tree.childrenOf(3).map((tag) => tag.tagId)).toEqual([7, 8]);
  expect(tree.tagById(7)?.displayName).toBe('角色');
});

test('families: their root, the way down, what lies above another choice', () => {
  const rows = [
    { tag_id: 1, sort_order: 5, select_mode: 'multi_leaf', leaf_min_depth: 2 },
    { tag_id: 2, sort_order: 2 },
    { tag_id: 11, parent_tag_id: 1 },
    { tag_id: 111, parent_tag_id: 11 },
    { tag_id: 12, parent_tag_id: 1 },
    { tag_id: 21, parent_tag_id: 2 },
    { tag_id: 30, parent_tag_id: 99 },
    { tag_id: 40, parent_tag_id: 41 },
    { tag_id: 41, parent_tag_id: 40 },
  ];
  const tree = new TagTree(rows.map((row) => new Tag(row)));
  // Tag 40 goes to 41 and back to 40, which has been seen, so the walk ends there.
  expect([1, 111, 30, 40, 77].map((id) => tree.rootTagIdOf(id))).toEqual([1, 1, undefined, 40, undefined]);
  expect([1, 111, 30, 40].map((id) => tree.ancestorPathIds(id))).toEqual([[], [11, 111], [30], [41, 40]]);
  expect([111, 12, 21].map((id) => tree.isDeepLeaf(id, tree.rootTagIdOf(id)!))).toEqual([true, false, false]);
  // Tag 11 drops out because it lies above 111, and the unknown 77 is skipped. Root 1 stays, since
  // paths leave roots out. Family 2 has sort order 2 and so precedes family 1 with 5.
  expect(tree.mostSpecific([111, 11, 1, 21, 77]).map(({ tagId }) => tagId)).toEqual([21, 111, 1]);
});

test('one request serves all, until it failed, the session changed or a fresh list is asked for', async () => {
  let answer: TestAnswer = { json: { tags: 'none' }, status: 500 };
  const { client, phone, tokens } = await testClient(() => answer, { signedIn: false });
  await expect(loadTags(client)).rejects.toMatchObject({ code: 'http_500' });

  answer = { json: [{ tag_id: 1 }, 'no tag'] };
  const [first, second] = await Promise.all([loadTags(client), loadTags(client)]);
  expect(first).toBe(second);
  expect(first).toHaveLength(1);
  // One request failed and was forgotten; the two calls made together shared the other.
  expect(phone.requests).toHaveLength(2);
  expect(phone.requests[1]!.headers.authorization).toBeUndefined();

  answer = { json: { tags: [{ tag_id: 1 }, { tag_id: 2 }] } };
  expect(await loadTags(client, { force: true })).toHaveLength(2);
  // Loads are kept by session object, so a new session asks again without `force`.
  await tokens.startSession(testTokens(phone, 'second'));
  await loadTags(client);
  expect(phone.requests).toHaveLength(4);
  expect(phone.requests[3]!.headers.authorization).toBe('Bearer access-second');

  // A reply that can't be decoded fails even with status 200: the error takes status 502, but its
  // code still names the 200.
  answer = { text: '<html>' };
  await expect(loadTags(client, { force: true })).rejects.toMatchObject({ status: 502, code: 'http_200' });
});
