import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import css from './row-blocks.module.css';

interface RowBlocksProps<Row> {
  readonly rows: readonly Row[];
  /** About how high a row is with what keeps it apart, in rem: the room of those not drawn yet. */
  readonly rowHeight: number;
  readonly children: (row: Row) => ComponentChildren;
}

/** More than a tall phone shows. */
const rowsInBlock = 20;

/** A list that may be very long: rows are drawn when they come near the screen, and cost nothing before. */
export function RowBlocks<Row>({ rows, rowHeight, children }: RowBlocksProps<Row>) {
  const blocks = [];
  for (let first = 0; first < rows.length; first += rowsInBlock) {
    blocks.push(
      <Block
        key={first}
        rows={rows.slice(first, first + rowsInBlock)}
        rowHeight={rowHeight}
        beginsNear={first === 0}
      >
        {children}
      </Block>,
    );
  }
  return <>{blocks}</>;
}

function Block<Row>({
  rows,
  rowHeight,
  beginsNear,
  children,
}: RowBlocksProps<Row> & { beginsNear: boolean }) {
  const block = useRef<HTMLDivElement>(null);
  const [isDrawn, setDrawn] = useState(beginsNear);
  // Before the first frame, which already tells of the blocks that are near.
  useLayoutEffect(() => {
    const element = block.current!;
    const follow = (event: Event) => {
      if (!(event as ContentVisibilityAutoStateChangeEvent).skipped) setDrawn(true);
    };
    element.addEventListener('contentvisibilityautostatechange', follow);
    return () => element.removeEventListener('contentvisibilityautostatechange', follow);
  }, []);
  const room = `${rows.length * rowHeight}rem`;
  return (
    <div ref={block} class={css.block} style={{ '--room': room, minHeight: isDrawn ? undefined : room }}>
      {isDrawn && rows.map(children)}
    </div>
  );
}
