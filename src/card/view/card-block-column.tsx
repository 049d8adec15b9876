import { CardBlockView } from '../blocks/card-block-view.tsx';
import type { CardBlock } from '../model/card-block.ts';
import type { CardView } from '../model/card-view.ts';
import { rowsOf } from './block-rows.ts';
import { CardSlideUp } from './card-header-lines.tsx';
import css from './card-scroll-body.module.css';

interface CardBlockColumnProps {
  readonly card: CardView;
  readonly isPortfolio: boolean;
  /** In pixels, between blocks in both directions. */
  readonly gap: number;
  /** Hears where each section begins. */
  readonly onSection: (section: CardBlock, row: HTMLElement | null) => void;
}

/** What lies further down is not seen while the card comes in. */
const rowsThatEnter = 6;

/** All blocks of a card, below each other or side by side. */
export function CardBlockColumn({ card, isPortfolio, gap, onSection }: CardBlockColumnProps) {
  return (
    <div class={css.blocks}>
      {rowsOf(card.blocks, { isPortfolio }).map(({ cells, isWhole }, index) => {
        const [first] = cells;
        const views = cells.map((block, at) => (
          <div key={at} class={css.cell}>
            {block && <CardBlockView card={card} block={block} />}
          </div>
        ));
        return (
          <div
            key={index}
            class={css.row}
            style={{ gap: `${gap}px`, marginBottom: `${gap}px` }}
            ref={isWhole && first?.isSection ? (row) => onSection(first, row) : undefined}
          >
            {isWhole && index < rowsThatEnter ? (
              <CardSlideUp delay={1050 + 45 * index}>{views}</CardSlideUp>
            ) : (
              views
            )}
          </div>
        );
      })}
    </div>
  );
}
