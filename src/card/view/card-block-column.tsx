import { useMemo } from 'preact/hooks';
import { useDrawingSteps } from '../../ui/pages/use-drawing-steps.ts';
import { CardBlockView } from '../blocks/card-block-view.tsx';
import { useIntroLength } from '../intro/intro-clock.tsx';
import type { CardView } from '../model/card-view.ts';
import { type BlockRow, rowsOf } from './block-rows.ts';
import type { CardEditorHooks } from './card-editor-hooks.ts';
import { CardSlideUp } from './card-header-lines.tsx';
import css from './card-scroll-body.module.css';

interface CardBlockColumnProps {
  readonly card: CardView;
  readonly isPortfolio: boolean;
  /** In pixels, between blocks in both directions. */
  readonly gap: number;
  readonly editor?: CardEditorHooks;
}

/** What is seen first is drawn first; the rest of a long card follows once it has come in, as much at a time. */
const rowsAtOnce = 8;

/** All blocks of a card, below each other or side by side. */
export function CardBlockColumn({ card, isPortfolio, gap, editor }: CardBlockColumnProps) {
  // The same elements each time: what comes later does not draw the first ones again.
  const rows = useMemo(
    () =>
      rowsOf(card.blocks, { isPortfolio, hasPageBreaks: editor !== undefined }).map((row, index) => (
        <Row
          key={editor ? `${row.cells.length}-${row.cells[0]!.id}` : index}
          card={card}
          row={row}
          index={index}
          gap={`${gap}px`}
          editor={editor}
        />
      )),
    [card, isPortfolio, gap, editor],
  );
  const isComingIn = useIntroLength() !== undefined;
  const drawn = rowsAtOnce * (1 + useDrawingSteps(Math.ceil(rows.length / rowsAtOnce) - 1, isComingIn));
  const isComplete = drawn >= rows.length;
  return (
    <div class={css.blocks}>
      {rows.slice(0, drawn)}
      {/* Not before: what is tapped there must not move down. */}
      {isComplete && editor?.trailing}
    </div>
  );
}

interface RowProps {
  readonly card: CardView;
  readonly row: BlockRow;
  readonly index: number;
  readonly gap: string;
  readonly editor: CardEditorHooks | undefined;
}

/** What lies further down is not seen while the card comes in. */
const rowsThatEnter = 6;

function Row({ card, row: { cells, isWhole }, index, gap, editor }: RowProps) {
  const [first] = cells;
  const views = cells.map((block, place) => (
    <div key={place}>
      {block && (editor ? editor.wrapBlock(block) : <CardBlockView card={card} block={block} />)}
    </div>
  ));
  return (
    <div
      class={css.row}
      style={{ gap, marginBottom: gap }}
      data-section={isWhole && first?.isSection ? first.id : undefined}
    >
      {isWhole && !editor && index < rowsThatEnter ? (
        <CardSlideUp delay={1050 + 45 * index}>{views}</CardSlideUp>
      ) : (
        views
      )}
    </div>
  );
}
