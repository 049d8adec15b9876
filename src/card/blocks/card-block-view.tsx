import type { CardBlock } from '../model/card-block.ts';
import { textsIn } from '../model/card-texts.ts';
import type { CardView } from '../model/card-view.ts';

export interface CardBlockProps {
  readonly card: CardView;
  readonly block: CardBlock;
  /** Of a long block a page shows these entries alone; without `to` all from there on. */
  readonly from?: number;
  readonly to?: number;
}

/** One block of a card: its texts. */
export function CardBlockView({ card, block }: CardBlockProps) {
  const texts = textsIn([block.config, block.json.text]).filter((text) => text !== '');
  return (
    <p style={card.theme.textStyle(14)} data-testid={`card-block-${block.id}`}>
      {texts.join(' · ')}
    </p>
  );
}
