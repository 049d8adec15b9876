/*
 * Turns the stage of an entrance into what lies over the card: the media player, a lone skip
 * button, or nothing while it waits or is over. Both views report back through `intro.end`, which
 * sets the stage to 'none' and so removes this layer.
 */
import type { CardView } from '../model/card-view.ts';
import { IntroSkipButton } from './card-pills.tsx';
import css from './intro-layer.module.css';
import { IntroMediaPlayer } from './intro-media-player.tsx';
import type { IntroState } from './intro-state.ts';

interface IntroLayerProps {
  readonly intro: IntroState;
  readonly card: CardView;
}

/** What lies over a card while it enters. */
export function IntroLayer({ intro, card }: IntroLayerProps) {
  // Reading `.value` while rendering subscribes the component, so a change of stage draws it
  // again.
  const stage = intro.stage.value;
  if (stage === 'media') {
    return (
      <div data-testid="card-media-intro-layer">
        <IntroMediaPlayer card={card} onDone={intro.end} />
      </div>
    );
  }
  if (stage !== 'layout') return null;
  return (
    <div class={css.skip}>
      <IntroSkipButton onTap={intro.end} />
    </div>
  );
}
