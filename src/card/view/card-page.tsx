/*
 * Shows a creator's card over the whole screen, from loading to the usable card. One
 * `CardPageState` made for the address is shared by everything below it; as long as its `card` is
 * unset, a page with a back button and a spinner or an error stands in. Once there is a card,
 * `state.intro.stage` steers what is drawn and whether it can be used. While the page is in front,
 * changes and a returning network make the state catch up, and a new `card` value flows down again
 * through the props.
 */
import { useEffect, useState } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { onNetworkBack } from '../../platform/phone-events.ts';
import { colourStatusBar } from '../../platform/status-bar.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { useIsInFront, usePageTitleId, useReturn } from '../../ui/layers/layers.tsx';
import { Spinner } from '../../ui/look/spinner.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { IntroClockScope } from '../intro/intro-clock.tsx';
import { IntroBarFade } from '../intro/intro-entrances.tsx';
import { IntroLayer } from '../intro/intro-layer.tsx';
import { cardBaseColor } from '../model/card-background.ts';
import type { CardView } from '../model/card-view.ts';
import { cardBackgroundLayers } from '../model/read-card.ts';
import type { CardAddress } from '../service/creator-card-api.ts';
import { MotionBadge } from './card-motion-layer.tsx';
import css from './card-page.module.css';
import { CardPageState } from './card-page-state.ts';
import { CardBackButton, CardTopBar } from './card-top-bar.tsx';
import { CardBody, CardGround, loadCardPages } from './drawn-card.tsx';

interface CreatorCardPageProps {
  readonly address: CardAddress;
  readonly onClose: () => void;
  /** For the owner, where an editor lies under the card already. */
  readonly onEdit?: () => void;
}

/** A creator's card as visitors see it, over the whole screen. */
export function CreatorCardPage({ address, ...ways }: CreatorCardPageProps) {
  const app = useAppScope();
  // `loadCardPages` goes in as a function, so the state can have the code for a card with pages
  // loaded before that card is drawn.
  const state = useLoadedState(() => new CardPageState(app, address, undefined, loadCardPages));
  const card = state.card.value;
  return card ? (
    <OpenCard {...ways} state={state} card={card} />
  ) : (
    <NoCard state={state} onClose={ways.onClose} />
  );
}

function NoCard({ state, onClose }: { state: CardPageState; onClose: () => void }) {
  // No failure means that the card is still on its way, so the spinner shows. A failure that can't
  // be retried leaves `onRetry` undefined, and the back button stays as the way out.
  const failure = state.failure.value;
  return (
    <div class={css.empty}>
      <h1 class="for-readers" id={usePageTitleId()}>
        创作者卡片
      </h1>
      <div class={css.corner}>
        <CardBackButton onClose={onClose} />
      </div>
      {failure ? (
        <div class={css.failure} data-testid="card-error">
          <LoadErrorView
            message={failure.message}
            onRetry={failure.canRetry ? () => void state.load() : undefined}
          />
        </div>
      ) : (
        <Spinner label="正在打开卡片" testId="card-loading" />
      )}
    </div>
  );
}

interface OpenCardProps extends Omit<CreatorCardPageProps, 'address'> {
  readonly state: CardPageState;
  readonly card: CardView;
}

function OpenCard({ state, card, ...ways }: OpenCardProps) {
  // At 'waiting' an empty placeholder takes the place of the body. At 'layout' the body is drawn
  // but inert, and the clock gets the entrance length of the card's theme; its end calls
  // `state.intro.end`. The motion badge is held back during 'media'.
  const stage = state.intro.stage.value;
  // In low data mode the background film waits until it is asked for.
  const [isMotionWanted, setMotionWanted] = useState(false);
  const ground = cardBaseColor(cardBackgroundLayers(card));
  // The effect returns the result of `colourStatusBar`, so that serves as its cleanup when the
  // colour changes or the page goes away.
  useEffect(() => colourStatusBar(ground), [ground]);
  useReturn((leftAt) => state.comeBack(leftAt));
  const isInFront = useIsInFront();
  useEffect(() => {
    // A covered page doesn't listen. When it comes to the front again, `isInFront` changes and the
    // effect subscribes anew.
    if (!isInFront) return;
    const catchUp = () => void state.catchUp();
    // Both calls return a function that ends the listening. The cleanup has to call both, or a
    // covered or closed page would go on catching up.
    const undo = [state.changes.subscribe(catchUp), onNetworkBack(catchUp)];
    return () => {
      for (const stop of undo) stop();
    };
  }, [state, isInFront]);
  return (
    <div class={css.page} style={{ background: ground }} data-testid="card-view">
      <h1 class="for-readers" id={usePageTitleId()}>
        {card.displayName}
      </h1>
      <CardGround card={card} isMotionWanted={isMotionWanted}>
        <IntroClockScope
          lengthMs={stage === 'layout' ? card.theme.entrance.ms : undefined}
          onEnd={state.intro.end}
        >
          <IntroBarFade>
            <CardTopBar {...ways} card={card} />
          </IntroBarFade>
          <div class={css.body}>
            {stage === 'waiting' ? (
              <div data-testid="card-intro-pending" />
            ) : (
              <CardBody card={card} inert={stage === 'layout'} />
            )}
          </div>
        </IntroClockScope>
      </CardGround>
      {!isMotionWanted && stage !== 'media' && (
        <MotionBadge card={card} onTap={() => setMotionWanted(true)} />
      )}
      <IntroLayer intro={state.intro} card={card} />
    </div>
  );
}
