import type { Json } from '../../core/area.ts';
import type { SavedBlock } from '../saved-card.ts';
import { isSocial } from '../shown-blocks.ts';

type Block = { readonly block_type: string; readonly config: Json };

export const isAlike = (one: Block, other: Block): boolean =>
  one.block_type === other.block_type && isSocial(one) === isSocial(other);

/** A pattern's places. Each block takes one of its kind, as long as there are some; the others join the last. */
export function placesIn(pattern: readonly Block[]) {
  const free = new Set(pattern.keys());
  /** The pattern's length for a block that it has nothing like. */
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

/** They stand between others and need no heading. */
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
 * The own blocks in the order of a pattern, with those that it has beside them. Nothing of one's own goes, and what
 * stood under a heading still does. The signs under the owner's name come first. `isFrame`: a block that an earlier
 * pattern has brought and nobody has filled in; it goes where this one has no place for it.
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
    // Nor does a heading stay that nobody has written and that stands over nothing.
    .filter((blocks) => !blocks.every((block) => isHeading(block) && isFrame(block)));
  const units = groups.map((blocks) => {
    const places = blocks.map((block) => (isHeading(block) ? parts.length : take(block)));
    // Where there is more than room, that tells the place.
    const telling = blocks.some(isContent) ? isContent : isSpace;
    const told = places.filter((_, index) => telling(blocks[index]!));
    return { blocks, place: Math.min(...told, parts.length) };
  });
  for (const place of free) {
    const blocks = isHeading(parts[place]!) ? [] : [...add(parts[place]!)];
    if (blocks.length > 0) units.push({ blocks, place });
  }

  // What has no heading, and no place under one, must not get under another's.
  const first = parts.findIndex(isHeading);
  const isAbove = ({ blocks, place }: (typeof units)[number]): boolean =>
    !isHeading(blocks[0]!) && (first < 0 || place < first || place === parts.length);
  units.sort((a, b) => Number(isAbove(b)) - Number(isAbove(a)) || a.place - b.place);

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
