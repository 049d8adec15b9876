import { ScrollArea } from '../../ui/pages/scroll-area.tsx';
import { CardBlockView } from '../blocks/card-block-view.tsx';
import type { CardView } from '../model/card-view.ts';
import { cardPages } from '../model/read-card.ts';

/** A card made of pages. */
export function CardDeck({ card }: { card: CardView }) {
  return (
    <ScrollArea>
      {cardPages(card).map((page, index) => (
        <section key={index} data-testid={`card-page-${index}`}>
          <h2 style={card.theme.textStyle(22, { weight: 900 })}>{page.title || card.displayName}</h2>
          {page.items.map(({ id, from, to }) => {
            const block = card.findBlock(id);
            return (
              block && <CardBlockView key={`${id}-${from}`} card={card} block={block} from={from} to={to} />
            );
          })}
        </section>
      ))}
    </ScrollArea>
  );
}
