import { ScrollArea } from '../../ui/pages/scroll-area.tsx';
import { CardBlockView } from '../blocks/card-block-view.tsx';
import type { CardView } from '../model/card-view.ts';
import css from './card-page.module.css';

/** A card that scrolls: its owner, and all its blocks below each other. */
export function CardScrollBody({ card }: { card: CardView }) {
  return (
    <ScrollArea class={css.scroller}>
      <p style={card.theme.textStyle(22, { weight: 900 })}>{card.displayName}</p>
      {[...card.socials, ...card.blocks].map((block) => (
        <CardBlockView key={block.id} card={card} block={block} />
      ))}
    </ScrollArea>
  );
}
