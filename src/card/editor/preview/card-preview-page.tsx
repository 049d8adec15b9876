import type { ComponentChildren } from 'preact';
import { InlineMessageBox } from '../../../ui/layers/messages.tsx';
import { Spinner } from '../../../ui/look/spinner.tsx';
import { lazyView } from '../../../ui/pages/lazy-view.tsx';
import { FeatureTopBar } from '../../../ui/pages/page-frames.tsx';
import { cardBaseColor } from '../../model/card-background.ts';
import type { CardView } from '../../model/card-view.ts';
import { cardBackgroundLayers, isPagedCardLayout } from '../../model/read-card.ts';
import { CardBackgroundLayers } from '../../view/card-background-layers.tsx';
import { CardScrollBody } from '../../view/card-scroll-body.tsx';
import css from './card-preview-page.module.css';

const CardDeck = lazyView(() => import('../../deck/card-deck.tsx').then((module) => module.CardDeck));

interface CardPreviewPageProps {
  readonly title: string;
  /** Nothing while it loads. */
  readonly card?: CardView;
  readonly failure?: string;
  readonly onClose: () => void;
  /** Stays below the card. */
  readonly bottom?: ComponentChildren;
}

/** A card as it would be, over the whole screen. */
export function CardPreviewPage({ title, card, failure, onClose, bottom }: CardPreviewPageProps) {
  const layers = card ? cardBackgroundLayers(card) : [];
  return (
    <div
      class={css.page}
      style={{ background: card ? cardBaseColor(layers) : '#fff' }}
      data-testid="card-preview"
    >
      <FeatureTopBar title={title} onBack={onClose} backTestId="preview-back" />
      {card ? (
        <div class={css.body}>
          <CardBackgroundLayers layers={layers} />
          <div class={css.card}>
            {isPagedCardLayout(card) ? <CardDeck card={card} /> : <CardScrollBody card={card} />}
          </div>
        </div>
      ) : (
        <div class={css.waiting}>
          {failure ? <InlineMessageBox message={failure} /> : <Spinner label="正在加载" />}
        </div>
      )}
      {card && bottom && <div class={css.bottom}>{bottom}</div>}
    </div>
  );
}
