/*
 * Shows a page with a top bar and below it either the drawn card or the view for waiting and
 * failure. Whether there is a `card` decides between them: `failure` is read only while there is
 * none, so an error that comes later doesn't replace a card already on the screen. `bottom` also
 * waits for the card, so that its controls can't be used before the user sees what they are for.
 */
import type { ComponentChildren } from 'preact';
import { LoadErrorView } from '../../../ui/pages/load-failures.tsx';
import { FeatureTopBar } from '../../../ui/pages/page-frames.tsx';
import { cardBaseColor } from '../../model/card-background.ts';
import type { CardView } from '../../model/card-view.ts';
import { cardBackgroundLayers } from '../../model/read-card.ts';
import { CardBody, CardGround } from '../../view/drawn-card.tsx';
import css from './card-preview-page.module.css';

interface CardPreviewPageProps {
  readonly title: string;
  /** Nothing while it loads. */
  readonly card?: CardView;
  readonly failure?: string;
  readonly onRetry: (() => void) | undefined;
  readonly onClose: () => void;
  /** Stays below the card. */
  readonly bottom?: ComponentChildren;
}

/** A preview of a card over the whole screen. */
export function CardPreviewPage({ title, card, failure, onRetry, onClose, bottom }: CardPreviewPageProps) {
  // Without a card there are no layers to take a colour from, so the page is white until it comes.
  const ground = card ? cardBaseColor(cardBackgroundLayers(card)) : '#fff';
  return (
    <div class={css.page} style={{ background: ground }} data-testid="card-preview">
      <FeatureTopBar title={title} onBack={onClose} backTestId="preview-back" />
      {card ? (
        <div class={css.body}>
          <CardGround card={card}>
            <CardBody card={card} />
          </CardGround>
        </div>
      ) : (
        <div class={css.waiting}>
          <LoadErrorView message={failure} onRetry={onRetry} />
        </div>
      )}
      {card && bottom && <div class={css.bottom}>{bottom}</div>}
    </div>
  );
}
