/*
 * Tests where the policy lets a user add tags, and which path it gives for new ones. The rows of
 * the table lay their changes over rules that allow adding and over the JSON of the parent tag,
 * then ask `canAddUnder` once.
 */
import { expect, test } from 'vitest';
import { tagAddPolicyFromJson } from './tag-add-policy.ts';
import { testTags, testTree } from './test-tags.ts';

/**
 * Level 1 is enough here: a tag that names no level needs 4, and 1 <= 4.
 */
const allowed = { enabled: true, roots: ['角色'], permission_level: 1 };

// The columns are title, changed rules, parent id, changed fields of that parent, and the answer.
// With a lock from depth 1 the root 2 stays free, while 21 is deep enough to be locked. A needed
// level of 3 is not among the usual ones, so it counts as 4, and a user with 4 may add.
test.each([
  ['allowed below a root of the list', {}, 2, {}, true],
  ['and as deep as one likes', {}, 211, {}, true],
  ['not below another root', {}, 1, {}, false],
  ['not below an unknown tag', {}, 77, {}, false],
  ['only when switched on in so many words', { enabled: 1 }, 2, {}, false],
  ['locked from a depth on, also as text', { locked_depth: { 角色: '1' } }, 21, {}, false],
  ['above it all stays free', { locked_depth: { 角色: '1' } }, 2, {}, true],
  ['what is no depth locks nothing', { locked_depth: { 角色: 'x' } }, 21, {}, true],
  ['what users have added is never locked', { locked_depth: { 角色: 1 } }, 21, { is_custom: 1 }, true],
  ['not below a restricted tag', {}, 21, { add_restricted: 2 }, false],
  ['the tag asks for more rights', { permission_level: 4 }, 21, { min_add_permission: 2 }, false],
  ['an unknown level counts as the usual one', { permission_level: 4 }, 21, { min_add_permission: 3 }, true],
  ['also when no level can be read', { levels: ['x'] }, 21, { min_add_permission: 0 }, true],
  ['level 0 allows nobody', {}, 21, { min_add_permission: 0 }, false],
  ['without a level of their own users may add nothing', { permission_level: undefined }, 2, {}, false],
])('%s', (_, rules, parentId, fields, canAdd) => {
  // The changed tag is a copy, so the shared `testTags` stay as they are for the next row.
  const tree = testTree(testTags.map((tag) => (tag.tag_id === parentId ? { ...tag, ...fields } : tag)));
  const policy = tagAddPolicyFromJson({ ...allowed, ...rules });
  // If no policy came out, this would be `undefined` and fail even the rows that expect false.
  expect(policy?.canAddUnder(tree, parentId)).toBe(canAdd);
});

test('no rules, no policy; new tags go where the service says', () => {
  expect(tagAddPolicyFromJson('on')).toBeUndefined();
  expect(tagAddPolicyFromJson({})?.endpoint).toBe('/api/tags');
  expect(tagAddPolicyFromJson({ endpoint: '/api/v2/tags' })?.endpoint).toBe('/api/v2/tags');
});
