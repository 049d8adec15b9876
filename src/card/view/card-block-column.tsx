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

/** A long card is drawn in steps of this many rows: the first at once, the others after the entrance. */
const rowsAtOnce = 8;

/** All blocks of a card, below each other or side by side. */
export function CardBlockColumn({ card, isPortfolio, gap, editor }: CardBlockColumnProps) {
  // Memoised: adding the later rows doesn't draw the first ones again.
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
      {/* Comes last: new rows above would move its button away from the finger. */}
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

/** Only the first rows are animated: the others are out of sight during the card's entrance. */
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
