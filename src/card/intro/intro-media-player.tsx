/*
 * Shows a card's opening photo or film and feeds what happens to it into one `IntroMediaState`.
 * Loading, failure, the end of a film and a tap on skip all go to that state, which owns the timer
 * and the phase. The phase comes back as CSS classes, and `onDone` follows when the time for
 * leaving has passed.
 */
import type { CSSProperties } from 'preact';
import { useLayoutEffect } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { asksForLessMotion } from '../../platform/phone-events.ts';
import { useScreenState } from '../../state/use-screen-state.ts';
import { usePictureAddress } from '../../ui/pictures/images.tsx';
import { jsonDoubleOrNull, textOrEmpty } from '../../values/json.ts';
import type { CardView } from '../model/card-view.ts';
import { cardIntro } from '../model/read-card.ts';
import { InlineVideo } from '../video/inline-video.tsx';
import { IntroSkipButton } from './card-pills.tsx';
import css from './intro-media-player.module.css';
import { IntroMediaState } from './intro-media-state.ts';

interface IntroMediaPlayerProps {
  readonly card: CardView;
  /** It has faded out. */
  readonly onDone: () => void;
}

/** The photo or film with which a card opens, over the whole screen. */
export function IntroMediaPlayer({ card, onDone }: IntroMediaPlayerProps) {
  const { api, deps } = useAppScope();
  const state = useScreenState(() => new IntroMediaState(card, onDone));
  const { src, fit, x, y, poster_url } = cardIntro(card);
  const link = textOrEmpty(src);
  // A layout effect, as it must run before the `load` event of a cached picture.
  useLayoutEffect(() => {
    // With an address that isn't accepted, or a wish for less motion, `start` goes straight to
    // 'leaving' instead of waiting for a photo.
    const canShow = api.hosts.parseTrustedUrl(link) !== undefined && !asksForLessMotion();
    state.start(canShow, deps.isTestRun);
  }, [state]);
  const isCropped = fit === 'cover';
  // The card's own focus counts only when the picture is cropped; one shown whole stays centred.
  const focus = isCropped ? `${percent(x)} ${percent(y)}` : '50% 50%';
  const isLeaving = state.phase.value === 'leaving';
  return (
    <div class={`${css.layer} ${isLeaving ? css.leaving : ''}`} data-testid="card-media-intro">
      {state.isFilm ? (
        <div class={css.film} data-testid="card-intro-video">
          <InlineVideo
            link={link}
            posterLink={textOrEmpty(poster_url)}
            fit={isCropped ? 'cover' : 'contain'}
            focus={focus}
            ground="#000"
            priority={1}
            onEnd={state.finishIntro}
            onFailure={state.finishIntro}
          />
        </div>
      ) : (
        <IntroPhoto state={state} link={link} focus={focus} isCropped={isCropped} />
      )}
      <div class={css.skip}>
        <IntroSkipButton onTap={state.finishIntro} />
      </div>
    </div>
  );
}

/**
 * A missing or unreadable number means the middle, and others are held within the picture: 130
 * gives 100%, -5 gives 0%.
 */
const percent = (value: unknown) => `${Math.min(Math.max(jsonDoubleOrNull(value) ?? 50, 0), 100)}%`;

interface IntroPhotoProps {
  readonly state: IntroMediaState;
  readonly link: string;
  readonly focus: string;
  readonly isCropped: boolean;
}

/** Behind a photo that isn't cropped stands a large, blurred copy of it. */
function IntroPhoto({ state, link, focus, isCropped }: IntroPhotoProps) {
  // If no address can be had, the `img` below never exists to raise `onError`, so the failure is
  // reported from here too.
  const address = usePictureAddress(link, { priority: true, onFailure: state.finishIntro });
  if (!address) return null;
  // 'leaving' counts as shown as well. Otherwise the photo would drop its shown class at the
  // moment the layer begins to leave.
  const isShown = state.phase.value !== 'coming';
  // Hands the state's fade time to the stylesheet, so both use one number: 350ms for a photo that
  // stays one second. The cast is needed as the type has no custom properties.
  const style = { '--fade': `${state.fadeDelayMs}ms` } as CSSProperties;
  return (
    <div class={`${css.coming} ${isShown ? css.shown : ''}`} style={style}>
      {!isCropped && (
        <div class={css.backdrop} data-testid="card-intro-backdrop">
          <img class={css.photo} src={address} alt="" />
        </div>
      )}
      <img
        class={isCropped ? css.photo : css.whole}
        style={{ objectPosition: focus }}
        src={address}
        alt=""
        data-testid="card-intro-photo"
        onLoad={state.showPhoto}
        onError={state.finishIntro}
      />
    </div>
  );
}
