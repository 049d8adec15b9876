import { type Tag, tagLine, tagsOf } from '../catalog/tags.ts';
import { badRequest } from '../core/area.ts';
import { wholeOf } from '../core/read-fields.ts';
import type { Store } from '../core/store.ts';

/**
 * Reads the new tags of a work. Refuses unknown ones, more below a root than that allows, and none below a
 * required root.
 */
export function readTags(store: Store, given: unknown): number[] {
  const tags = tagsOf(store);
  const ids = new Set(Array.isArray(given) ? given.map(wholeOf) : []);
  const lines = [...ids].map((id) => tagLine(tags, id ?? null));
  if (lines.some((line) => line.length < 2)) throw badRequest('有的 Tag 已经不存在，请重新选择。');

  const below = (root: Tag) => lines.filter((line) => line[0] === root).length;
  const roots = tags.filter((tag) => tag.parent_tag_id === null);
  const crowded = roots.find((root) => root.edit_select_mode !== 'multi' && below(root) > 1);
  if (crowded) throw badRequest(`“${crowded.name}”只能选一个。`);
  const missing = roots.filter((root) => root.required && below(root) === 0);
  if (missing.length > 0) throw badRequest(`${missing.map(({ name }) => name).join('、')}尚未选择。`);
  return lines.map((line) => line.at(-1)!.tag_id);
}
