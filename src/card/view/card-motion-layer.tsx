import { useEffect, useRef } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { asksForLessMotion } from '../../platform/phone-events.ts';
import { useIsSeen } from '../../ui/layers/layers.tsx';
import { parseHexColor } from '../../ui/look/colours.ts';
import { textOrEmpty } from '../../values/json.ts';
import { MotionBackgroundBadge } from '../intro/card-pills.tsx';
import type { CardView } from '../model/card-view.ts';
import { cardMotion, cardMotionType } from '../model/read-card.ts';
import { InlineVideo } from '../video/inline-video.tsx';
import css from './card-motion-layer.module.css';

interface CardMotionLayerProps {
  readonly card: CardView;
  /** The user has asked for the film in spite of low data mode. */
  readonly isWanted: boolean;
}

/** What moves behind a card: a film of the owner's, or something painted. */
export function CardMotionLayer({ card, isWanted }: CardMotionLayerProps) {
  const background = parseHexColor(textOrEmpty(cardMotion(card).veil));
  return (
    <>
      <Motion card={card} isWanted={isWanted} />
      {/* A veil over the motion keeps the texts on it readable. */}
      {background && <div class={css.motion} style={{ background }} aria-hidden="true" />}
    </>
  );
}

function Motion({ card, isWanted }: CardMotionLayerProps) {
  const type = cardMotionType(card);
  if (type === 'flow' || type === 'stars') return <PaintedMotion type={type} />;
  if (type !== 'video') return null;
  const { video_url, poster_url } = cardMotion(card);
  return (
    <div class={css.motion} aria-hidden="true" data-testid="card-motion-video">
      <InlineVideo
        link={textOrEmpty(video_url)}
        posterLink={textOrEmpty(poster_url)}
        fit="cover"
        ground="#111111"
        priority={0}
        loops
        playsInLowData={isWanted}
      />
    </div>
  );
}

/** The button that plays the background film in low data mode. */
export function MotionBadge({ card, onTap }: { card: CardView; onTap: () => void }) {
  const { lowDataMode } = useAppScope();
  const hasFilm = cardMotionType(card) === 'video' && textOrEmpty(cardMotion(card).video_url) !== '';
  if (!hasFilm || !lowDataMode.value || asksForLessMotion()) return null;
  return (
    <div class={css.badge}>
      <MotionBackgroundBadge onTap={onTap} />
    </div>
  );
}

/** What moves behind a card without being a film: two lights that drift, or a night sky. */
function PaintedMotion({ type }: { type: 'flow' | 'stars' }) {
  const ground = useRef<HTMLDivElement>(null);
  const { isTestRun } = useAppScope().deps;
  const isSeen = useIsSeen();
  const running = useRef<readonly Animation[]>([]);
  useEffect(() => {
    if (isTestRun || asksForLessMotion()) return;
    const started = motions[type].map(({ keyframes, ...timing }, index) =>
      ground.current!.children[index]!.animate([...keyframes], {
        ...timing,
        direction: 'alternate',
        easing: 'ease-in-out',
        iterations: Number.POSITIVE_INFINITY,
      }),
    );
    running.current = started;
    return () => {
      for (const motion of started) motion.cancel();
    };
  }, [type, isTestRun]);
  useEffect(() => {
    for (const motion of running.current) {
      if (isSeen) motion.play();
      else motion.pause();
    }
  }, [isSeen, type]);
  return (
    <div
      ref={ground}
      class={`${css.motion} ${css[type]}`}
      aria-hidden="true"
      data-testid={`card-motion-${type}`}
    >
      <i />
      <i />
    </div>
  );
}

interface Motion {
  readonly keyframes: readonly Keyframe[];
  /** In milliseconds, one way: the animation then runs backwards. */
  readonly duration: number;
  readonly delay?: number;
}

/** In hundredths of the card's longer side. */
const drift = (x: number, y: number, scale: number): Keyframe => ({
  transform: `translate(${x}cqmax, ${y}cqmax) scale(${scale})`,
});
const twinkle = [{ opacity: 0.35 }, { opacity: 1 }];

/** The durations differ, so that the whole doesn't visibly repeat. */
const motions: Readonly<Record<'flow' | 'stars', readonly Motion[]>> = {
  flow: [
    { keyframes: [drift(0, 0, 1), drift(28, 22, 1.15), drift(8, 46, 0.95)], duration: 22_000 },
    { keyframes: [drift(0, 0, 1), drift(-30, -18, 1.1), drift(-10, -44, 1.2)], duration: 26_000 },
  ],
  stars: [
    { keyframes: twinkle, duration: 1800 },
    // The negative delay starts these stars in the middle of their animation, out of step with the others.
    { keyframes: twinkle, duration: 2600, delay: 1300 - 5200 },
  ],
};
