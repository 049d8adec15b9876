import type { CardEditorData } from './editor-data.ts';

/**
 * All blocks of the card as it is now, in the order that the user chose: links in the head first. A block that came
 * meanwhile keeps its place; one that has gone is left out.
 */
export function orderWith(data: CardEditorData, chosen: readonly number[]): number[] {
  const present = data.nonSocialBlocks.map(({ id }) => id);
  const moved = chosen.filter((id) => present.includes(id));
  const known = new Set(moved);
  const order = present.map((id) => (known.has(id) ? moved.shift()! : id));
  return [...data.socialBlocks.map(({ id }) => id), ...order];
}
