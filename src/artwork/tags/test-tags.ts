import { Tag, TagTree } from '../../state/tag-catalogue.ts';
import type { JsonObject } from '../../values/json.ts';

const tag = (tag_id: number, parent_tag_id: number | null, name_zh: string, more: JsonObject = {}) => ({
  tag_id,
  parent_tag_id,
  name_zh,
  ...more,
});

/** A catalogue for tests: one scene must be chosen, any number of characters and at most one style may be. */
export const testTags: readonly JsonObject[] = [
  tag(1, null, '场景', { sort_order: 5, required: true, color: '#2F9E77' }),
  tag(11, 1, '室外'),
  tag(111, 11, '海边'),
  tag(112, 11, '森林'),
  tag(12, 1, '影棚'),
  tag(2, null, '角色', { sort_order: 2, edit_select_mode: 'multi', color: '#7349D8' }),
  tag(21, 2, '西游记'),
  tag(211, 21, '孙悟空'),
  tag(212, 21, '哪吒'),
  tag(22, 2, '白蛇传'),
  tag(221, 22, '小青'),
  tag(3, null, '风格', { sort_order: 9, fold: true }),
  tag(31, 3, '古风'),
];

export const testTree = (tags: readonly JsonObject[] = testTags) =>
  new TagTree(tags.map((json) => new Tag(json)));
