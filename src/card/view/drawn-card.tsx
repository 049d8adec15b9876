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

// Visitors, the editor and every preview show a card with `CardGround` and `CardBody`.

// Loaded only for cards with pages.
const CardDeck = lazyView(() => import('../deck/card-deck.tsx').then((module) => module.CardDeck));

/** Loads the code that draws a card with pages. */
export const loadCardPages = (card: CardView) =>
  Promise.all([CardDeck.preload(), lookPageOf(card).preload()]);

interface CardGroundProps {
  readonly card: CardView;
  /** The user has asked for the background film in spite of low data mode. */
  readonly isMotionWanted?: boolean;
  readonly children: ComponentChildren;
}

/** The background behind a card. It fills the whole parent, also beside the card. */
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
  /** The card is visible but can't be used yet, during its entrance. */
  readonly inert?: boolean;
}

/** The card itself, in the height that the column around it leaves. */
export function CardBody({ card, editor, inert }: CardBodyProps) {
  return (
    <div class={css.body} inert={inert}>
      {isPagedCardLayout(card) ? (
        // The deck reads its pages once: when they change, a new one is needed.
        <CardDeck key={JSON.stringify([card.json.layout, card.json.pagination])} card={card} />
      ) : (
        <CardScrollBody card={card} editor={editor} />
      )}
    </div>
  );
}
