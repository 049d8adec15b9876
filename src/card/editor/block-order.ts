import type { CardEditorData } from './editor-data.ts';

/**
 * All present blocks in the order that the user chose, after the platform icons in the header. Blocks that
 * were added meanwhile keep their places, deleted ones are left out.
 */
export function orderWith(data: CardEditorData, chosen: readonly number[]): number[] {
  const present = data.nonSocialBlocks.map(({ id }) => id);
  const moved = chosen.filter((id) => present.includes(id));
  const known = new Set(moved);
  const order = present.map((id) => (known.has(id) ? moved.shift()! : id));
  return [...data.socialBlocks.map(({ id }) => id), ...order];
}
