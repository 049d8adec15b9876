/*
 * Checks that a featured tag is read from loosely typed JSON without failing on odd entries.
 */
import { expect, test } from 'vitest';
import { readFeaturedTag } from './home-sections.ts';

test('a featured tag names its tags and families, whatever else the service sends', () => {
  const tag = (name: string, root_name: string, parent_name?: string) => ({ name, root_name, parent_name });
  const item = {
    tag_ids: ['3', 4.0, 'x', null],
    tags: [tag('海边', '场景', '室外'), tag('森林', '场景'), 'none', tag('爱丽丝', '角色')],
  };
  // "3" is read as a number, while "x", null and the tag "none" are dropped. Two tags share a
  // family, which is named once.
  expect(readFeaturedTag(item, undefined)).toEqual({
    tagIds: [3, 4],
    cover: undefined,
    label: '室外·海边 + 森林 + 爱丽丝',
    families: '场景 · 角色',
  });
  expect(readFeaturedTag({ tag_ids: 3, tags: '海边' }, undefined)).toMatchObject({ tagIds: [], label: '' });
});
