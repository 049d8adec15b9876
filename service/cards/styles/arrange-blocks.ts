import type { Json } from '../../core/area.ts';
import type { SavedBlock } from '../saved-card.ts';
import { isSocial } from '../shown-blocks.ts';

type Block = { readonly block_type: string; readonly config: Json };

const isHeading = ({ block_type }: Block): boolean =>
  block_type === 'section' || block_type === 'section_title';

/** They stand between others and need no heading. */
const isSpace = ({ block_type }: Block): boolean => ['divider', 'spacer', 'page_break'].includes(block_type);

const isContent = (block: Block): boolean => !isHeading(block) && !isSpace(block);

/** What moves together: a heading and all that stands under it, or a block without one. */
interface Unit {
  readonly blocks: SavedBlock[];
  readonly isHeaded: boolean;
  /** In the pattern; infinite where it has no such blocks. */
  place: number;
}

function unitsOf(blocks: readonly SavedBlock[]): Unit[] {
  const units: Unit[] = [];
  for (const block of blocks) {
    const last = units.at(-1);
    // Headings in a row stand over the same blocks.
    const isOver = last?.isHeaded && (!isHeading(block) || last.blocks.every(isHeading));
    if (isOver) last.blocks.push(block);
    else units.push({ blocks: [block], isHeaded: isHeading(block), place: Number.POSITIVE_INFINITY });
  }
  return units;
}

/**
 * The own blocks in the order of a pattern, with those that it has beside them. Nothing of one's own goes, and what
 * stood under a heading still does. The signs under the owner's name come first.
 */
export function arrange(
  own: readonly SavedBlock[],
  pattern: readonly Block[],
  add: (block: Block) => readonly SavedBlock[],
): SavedBlock[] {
  const signs = own.filter(isSocial);
  const parts = pattern.filter((part) => !isSocial(part));
  const units = unitsOf(own.filter((block) => !isSocial(block)));

  // Each block takes a place of its kind, as long as there are some; the others join the last.
  const free = new Set(parts.keys());
  const placeOf = ({ block_type }: SavedBlock): number => {
    const alike = [...parts.keys()].filter((place) => parts[place]!.block_type === block_type);
    const place = alike.find((one) => free.has(one)) ?? alike.at(-1) ?? Number.POSITIVE_INFINITY;
    free.delete(place);
    return place;
  };
  for (const unit of units) {
    const places = unit.blocks.map((block) => (isHeading(block) ? Number.POSITIVE_INFINITY : placeOf(block)));
    const telling = unit.blocks.some(isContent) ? isContent : isSpace;
    unit.place = Math.min(...places.filter((_, index) => telling(unit.blocks[index]!)));
  }
  for (const place of free) {
    const blocks = isHeading(parts[place]!) ? [] : [...add(parts[place]!)];
    if (blocks.length > 0) units.push({ blocks, isHeaded: false, place });
  }

  // What has no heading, and no place under one, must not get under another's.
  const first = parts.findIndex(isHeading);
  const isAbove = ({ isHeaded, place }: Unit) =>
    !isHeaded && !(first >= 0 && place >= first && place < parts.length);
  units.sort(
    (a, b) => Number(isAbove(b)) - Number(isAbove(a)) || (a.place < b.place ? -1 : Number(a.place > b.place)),
  );

  let heading: number | undefined;
  const arranged = units.flatMap((unit) => {
    const { blocks, isHeaded, place } = unit;
    if (isHeaded) heading = undefined;
    if (isHeaded || isAbove(unit) || blocks.every(isSpace)) return blocks;
    const over = parts.findLastIndex((part, at) => at < place && isHeading(part));
    if (over === heading) return blocks;
    heading = over;
    return [...add(parts[over]!), ...blocks];
  });
  const newSigns = pattern.filter(isSocial).slice(signs.length);
  return [...signs, ...newSigns.flatMap(add), ...arranged];
}
