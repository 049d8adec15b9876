/*
 * Gives the first page its entrance, chosen by `firstPage` of the theme: the children rise from
 * below as one layer, or lie still under a cover that swings open, or are shown as they are. Each
 * motion is a table of stops, a time in milliseconds with a value, which `useIntroMotion` plays on
 * the element that gets its ref. The shadow and the cover are two such tables that have to agree
 * in time.
 */
import type { ComponentChildren } from 'preact';
import { type IntroMotion, useIntroLength, useIntroMotion } from '../intro/intro-clock.tsx';
import { settling } from '../intro/intro-entrances.tsx';
import type { CardView } from '../model/card-view.ts';
import { cardCanvasHeight } from '../model/read-card.ts';
import { ThemedCardPage } from '../themes/frame/themed-card-page.tsx';
import { cardPerspective } from './page-motion.ts';
import css from './paged-intro-overlay.module.css';

interface PagedIntroOverlayProps {
  readonly card: CardView;
  readonly children: ComponentChildren;
}

/** The entrance of the first page shown. */
export function PagedIntroOverlay({ card, children }: PagedIntroOverlayProps) {
  const { firstPage } = card.theme.entrance;
  if (firstPage === 'stamped') return <RisingPage height={cardCanvasHeight(card)}>{children}</RisingPage>;
  return (
    <>
      {children}
      {firstPage === 'uncovered' && <OpeningCover card={card} />}
    </>
  );
}

const bouncing = 'cubic-bezier(0, 0, 0.58, 1)';
/** From below, and then a small bounce. */
const rise = (start: number, first: number, second: number): IntroMotion[string] => ({
  stops: [
    [0, start, settling],
    [520, 0],
    [760, 0, bouncing],
    [826, first, bouncing],
    [893, second, bouncing],
    [960, 0],
  ],
});

function RisingPage({ height, children }: { height: number; children: ComponentChildren }) {
  // For a page 874 high the start is 1.12 × 874 = 978.88 px down, so it begins wholly below its
  // place. Both tables share their times, so the tilt ends together with the move at 520 ms and
  // bounces with it from 760 to 960 ms.
  const page = useIntroMotion({ translate: rise(1.12 * height, 4, -1.5), rotate: rise(4, 0.5, -0.2) });
  return (
    <div ref={page} class={css.layer}>
      {children}
    </div>
  );
}

const swinging = 'cubic-bezier(0.65, 0, 0.35, 1)';

/**
 * `step-end` holds the shadow at 0 until 900 ms, so it appears at once and does not fade in.
 */
const shadow: IntroMotion = {
  opacity: {
    stops: [
      [899, 0, 'step-end'],
      [900, 1],
      [1092, 0.85],
      [1540, 0],
    ],
    easing: swinging,
  },
  scale: {
    stops: [
      [900, 1],
      [1092, 0.9],
      [1540, 0.12],
    ],
    easing: swinging,
    // Only the width shrinks, the height stays whole.
    css: (width) => `${width} 1`,
  },
};

/** It opens a little, falls back, and then swings round until it shows its back, which nobody sees. */
const swing: IntroMotion = {
  transform: {
    stops: [
      [800, 0],
      [896, -8],
      [976, -3],
      [1344, -100],
      [1600, -180],
    ],
    easing: swinging,
    css: (degrees) => `${cardPerspective} rotateY(${degrees}deg)`,
  },
  filter: {
    stops: [
      [976, 1],
      [1344, 0.78],
      [1600, 0.7],
    ],
    css: (light) => `brightness(${light})`,
  },
};

/** The closed notebook lies over its first page. */
function OpeningCover({ card }: { card: CardView }) {
  // The check has a component of its own because the hooks in `SwingingCover` may not be called
  // conditionally.
  return useIntroLength() === undefined ? null : <SwingingCover card={card} />;
}

function SwingingCover({ card }: { card: CardView }) {
  return (
    <>
      <div ref={useIntroMotion(shadow)} class={`${css.layer} ${css.shadow}`} />
      <div ref={useIntroMotion(swing)} class={`${css.layer} ${css.cover}`} data-testid="card-intro-cover">
        <ThemedCardPage card={card} number={0} count={0} />
      </div>
    </>
  );
}
