import type { Json } from '../../core/area.ts';
import type { SavedBlock } from '../saved-card.ts';
import { isSocial } from '../shown-blocks.ts';

type Block = { readonly block_type: string; readonly config: Json };

export const isAlike = (one: Block, other: Block): boolean =>
  one.block_type === other.block_type && isSocial(one) === isSocial(other);

/** The places in a pattern. Each block takes a free one of its type, or the last one when none is free. */
export function placesIn(pattern: readonly Block[]) {
  const free = new Set(pattern.keys());
  /** Gives the pattern's length for a block whose type it doesn't have. */
  const take = (block: Block): number => {
    const alike = [...pattern.keys()].filter((place) => isAlike(pattern[place]!, block));
    const place = alike.find((one) => free.has(one)) ?? alike.at(-1) ?? pattern.length;
    free.delete(place);
    return place;
  };
  return { free, take };
}

const isHeading = ({ block_type }: Block): boolean =>
  block_type === 'section' || block_type === 'section_title';

/** Blocks that only separate others and need no heading. */
const isSpace = ({ block_type }: Block): boolean => ['divider', 'spacer', 'page_break'].includes(block_type);

const isContent = (block: Block): boolean => !isHeading(block) && !isSpace(block);

/** What moves together: a heading and all that stands under it, or a single block without one. */
function unitsOf(blocks: readonly SavedBlock[]): SavedBlock[][] {
  const units: SavedBlock[][] = [];
  for (const block of blocks) {
    const last = units.at(-1);
    // Headings in a row stand over the same blocks.
    const isUnder = last && isHeading(last[0]!) && (!isHeading(block) || last.every(isHeading));
    if (isUnder) last.push(block);
    else units.push([block]);
  }
  return units;
}

/**
 * Puts the user's blocks into the order of a pattern, and adds those that only the pattern has. No block of
 * the user's is lost, and each stays under its heading. Platform icons come first. `isFrame` recognises an
 * empty block that came with an earlier pattern: it is removed when this pattern has no place for it.
 */
export function arrange(
  own: readonly SavedBlock[],
  pattern: readonly Block[],
  add: (block: Block) => readonly SavedBlock[],
  isFrame: (block: SavedBlock) => boolean = () => false,
): SavedBlock[] {
  const signs = own.filter(isSocial);
  const parts = pattern.filter((part) => !isSocial(part));
  const { free, take } = placesIn(parts);
  const stays = (block: SavedBlock) =>
    isHeading(block) || !isFrame(block) || parts.some((part) => isAlike(part, block));
  const groups = unitsOf(own.filter((block) => !isSocial(block)))
    .map((blocks) => blocks.filter(stays))
    // An empty heading from an earlier pattern is removed too when nothing stands under it.
    .filter((blocks) => !blocks.every((block) => isHeading(block) && isFrame(block)));
  const units = groups.map((blocks) => {
    const places = blocks.map((block) => (isHeading(block) ? parts.length : take(block)));
    // Spacers and dividers only decide the place of a group that contains nothing else.
    const telling = blocks.some(isContent) ? isContent : isSpace;
    const told = places.filter((_, index) => telling(blocks[index]!));
    return { blocks, place: Math.min(...told, parts.length) };
  });
  for (const place of free) {
    const blocks = isHeading(parts[place]!) ? [] : [...add(parts[place]!)];
    if (blocks.length > 0) units.push({ blocks, place });
  }

  // Blocks without a heading, and without a place under one, come first: others would give them theirs.
  const first = parts.findIndex(isHeading);
  const isAbove = ({ blocks, place }: (typeof units)[number]): boolean =>
    !isHeading(blocks[0]!) && (first < 0 || place < first || place === parts.length);
  units.sort((a, b) => Number(isAbove(b)) - Number(isAbove(a)) || a.place - b.place);

  // Blocks without a heading get the one that the pattern has over their place, once for all that follow.
  let heading: number | undefined;
  const arranged = units.flatMap((unit) => {
    const { blocks, place } = unit;
    if (isHeading(blocks[0]!)) heading = undefined;
    if (isHeading(blocks[0]!) || isAbove(unit) || !blocks.some(isContent)) return blocks;
    const over = parts.findLastIndex((part, at) => at < place && isHeading(part));
    if (over === heading) return blocks;
    heading = over;
    return [...add(parts[over]!), ...blocks];
  });
  const newSigns = pattern.filter(isSocial).slice(signs.length);
  return [...signs, ...newSigns.flatMap(add), ...arranged];
}
