import type { ComponentChildren } from 'preact';
import { lazyView } from '../../ui/pages/lazy-view.tsx';
import { useCardFonts } from '../fonts/use-card-fonts.ts';
import type { CardView } from '../model/card-view.ts';
import { cardBackgroundLayers, isPagedCardLayout } from '../model/read-card.ts';
import { lookPageOf } from '../themes/look-pages.ts';
import { CardBackgroundLayers } from './card-background-layers.tsx';
import type { CardEditorHooks } from './card-editor-hooks.ts';
import { CardMotionLayer } from './card-motion-layer.tsx';
import { CardScrollBody } from './card-scroll-body.tsx';
import css from './drawn-card.module.css';

// Visitors, the editor and every preview see a card through these two.

// A card that scrolls needs no code of those that turn.
const CardDeck = lazyView(() => import('../deck/card-deck.tsx').then((module) => module.CardDeck));

/** The code that a card with pages is drawn with. */
export const loadCardPages = (card: CardView) =>
  Promise.all([CardDeck.preload(), lookPageOf(card).preload()]);

interface CardGroundProps {
  readonly card: CardView;
  /** The user has asked for a film although data are to be saved. */
  readonly isMotionWanted?: boolean;
  readonly children: ComponentChildren;
}

/** What lies under a card, over the whole place around it. */
export function CardGround({ card, isMotionWanted = false, children }: CardGroundProps) {
  useCardFonts(card);
  return (
    <>
      <CardBackgroundLayers layers={cardBackgroundLayers(card)} />
      <CardMotionLayer card={card} isWanted={isMotionWanted} />
      {children}
    </>
  );
}

interface CardBodyProps {
  readonly card: CardView;
  readonly editor?: CardEditorHooks;
  /** Seen, and not to be touched yet. */
  readonly inert?: boolean;
}

/** The card itself, in the height that the column around it leaves. */
export function CardBody({ card, editor, inert }: CardBodyProps) {
  return (
    <div class={css.body} inert={inert}>
      {isPagedCardLayout(card) ? (
        // Other pages are another deck.
        <CardDeck key={JSON.stringify([card.json.layout, card.json.pagination])} card={card} />
      ) : (
        <CardScrollBody card={card} editor={editor} />
      )}
    </div>
  );
}
