import type { CardBlock } from '../model/card-block.ts';

/** Blocks that stand side by side; a place without one stays empty. */
export interface BlockRow {
  readonly cells: readonly (CardBlock | undefined)[];
  /** One block over the whole width. */
  readonly isWhole: boolean;
}

/** "half", "third", or anything else for the whole width. */
const isThird = ({ json }: CardBlock) => json.width === 'third';

/**
 * How a card's blocks stand below each other. Narrow ones share rows, and the first of them says with how many: a
 * third begins anew after a half, while a half that comes after thirds joins them.
 */
export function rowsOf(
  blocks: readonly CardBlock[],
  { isPortfolio, hasPageBreaks = false }: { isPortfolio: boolean; hasPageBreaks?: boolean },
): BlockRow[] {
  const rows: BlockRow[] = [];
  let narrow: CardBlock[] = [];
  const placeNarrow = () => {
    const perRow = narrow[0] && isThird(narrow[0]) ? 3 : 2;
    for (let first = 0; first < narrow.length; first += perRow) {
      rows.push({ cells: Array.from({ length: perRow }, (_, at) => narrow[first + at]), isWhole: false });
    }
    narrow = [];
  };
  for (const block of blocks) {
    // A scrolling card ignores page breaks: only its editor shows them.
    if (block.type === 'page_break' && !hasPageBreaks) continue;
    const isNarrow = block.json.width === 'half' || isThird(block) || (isPortfolio && block.type === 'link');
    if (!isNarrow || (isThird(block) && narrow[0] && !isThird(narrow[0]))) placeNarrow();
    if (isNarrow) narrow.push(block);
    else rows.push({ cells: [block], isWhole: true });
  }
  placeNarrow();
  return rows;
}
