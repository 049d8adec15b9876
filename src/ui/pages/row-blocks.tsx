import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import { watchDrawing } from './near-screen.ts';
import css from './row-blocks.module.css';
import { useFirstFrame } from './use-drawing-steps.ts';

interface RowBlocksProps<Row> {
  readonly rows: readonly Row[];
  /** About how high a row is with its gap, in rem: so much room is kept for rows that are not drawn yet. */
  readonly rowHeight: number;
  /** The least height of what is above the list, in rem. The first frame then needs fewer rows. */
  readonly above?: number;
  /** The layout of the rows, when they are not just below each other. */
  readonly class?: string;
  readonly children: (row: Row) => ComponentChildren;
}

/** More than a tall phone shows. */
const rowsInBlock = 20;
/** One rem in pixels. With enlarged text it is more, and fewer rows fill the screen. */
const leastRem = 16;
/** Some more rows than needed, because they may be lower than `rowHeight`. */
const spare = 1.25;

/**
 * A list that may be very long: rows are drawn when they come near the screen, and cost nothing before. The first frame
 * waits only for those that the screen can hold.
 */
export function RowBlocks<Row>({ rows, rowHeight, above = 0, children, ...look }: RowBlocksProps<Row>) {
  const isFirstFrame = useFirstFrame();
  const filling = Math.ceil((spare * innerHeight - above * leastRem) / (rowHeight * leastRem));
  const end = isFirstFrame ? Math.min(rowsInBlock, rows.length) : rows.length;
  const blocks = [];
  for (let first = 0; first < end; first += rowsInBlock) {
    blocks.push(
      <Block
        {...look}
        key={first}
        rows={rows.slice(first, first + rowsInBlock)}
        rowHeight={rowHeight}
        beginsNear={first === 0}
        most={isFirstFrame ? filling : rowsInBlock}
      >
        {children}
      </Block>,
    );
  }
  return (
    <>
      {blocks}
      {end < rows.length && <div style={{ height: `${(rows.length - end) * rowHeight}rem` }} />}
    </>
  );
}

interface BlockProps<Row> extends RowBlocksProps<Row> {
  readonly beginsNear: boolean;
  /** How many of its rows may be drawn by now. */
  readonly most: number;
}

function Block<Row>({ rows, rowHeight, beginsNear, most, children, ...look }: BlockProps<Row>) {
  const block = useRef<HTMLDivElement>(null);
  const [isDrawn, setDrawn] = useState(beginsNear);
  // A layout effect, because the browser tells already in the first frame which blocks are near.
  useLayoutEffect(() => watchDrawing(block.current!, (isNear) => isNear && setDrawn(true)), []);
  const room = `${rows.length * rowHeight}rem`;
  const isWhole = isDrawn && most >= rows.length;
  return (
    <div
      ref={block}
      class={`${css.block} ${look.class ?? ''}`}
      style={{ '--room': room, minHeight: isWhole ? undefined : room }}
    >
      {isDrawn && (isWhole ? rows : rows.slice(0, most)).map(children)}
    </div>
  );
}
