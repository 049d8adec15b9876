/*
 * Drops a dated stamp on a ticket while the intro clock runs, with a glow that bursts as it lands.
 * Both parts follow fixed stops on the same clock, so their times must be changed together.
 * Nothing is drawn once there is no intro length, or for themes whose first page isn't 'stamped'.
 */
import { useAppScope } from '../../app-scope.ts';
import { dayKeyYmd } from '../../values/days.ts';
import type { CardView } from '../model/card-view.ts';
import { cardCanvasHeight, cardCanvasWidth } from '../model/read-card.ts';
import { type IntroMotion, useIntroLength, useIntroMotion } from './intro-clock.tsx';
import { settling } from './intro-entrances.tsx';
import css from './ticket-intro-stamp.module.css';
import { TicketStamp } from './ticket-stamp.tsx';

/** A ticket is stamped with today's date while it enters. Lies over the first page, in the deck's canvas. */
export function TicketIntroStamp({ card }: { readonly card: CardView }) {
  const isEntering = useIntroLength() !== undefined;
  if (!isEntering || card.theme.entrance.firstPage !== 'stamped') return null;
  const centre = { left: cardCanvasWidth(card) - 119, top: cardCanvasHeight(card) - 134 };
  return (
    <div class={css.place} style={{ left: `${centre.left}px`, top: `${centre.top}px` }}>
      <IntroGlow />
      <FallingStamp />
    </div>
  );
}

/**
 * Starts at 760, just before the stamp lands at 766.4, and is gone at 1900 together with it.
 */
const burst: IntroMotion = {
  opacity: {
    stops: [
      [760, 0],
      [994, 0.6],
      [1280, 0.3],
      [1640, 0.3],
      [1900, 0],
    ],
    easing: settling,
  },
  scale: {
    stops: [
      [760, 0.35],
      [994, 1.05],
      [1280, 1.3],
    ],
    easing: settling,
  },
};

/**
 * A component of its own, so that its hook runs only while the glow is drawn and the early return
 * above skips no hook.
 */
const IntroGlow = () => <div ref={useIntroMotion(burst)} class={css.glow} />;

const falling = 'cubic-bezier(0.55, 0, 0.8, 0.3)';
/**
 * Gives the drop and the turn the same two times, which `landing` repeats for opacity and scale.
 * If one changes, the stamp no longer arrives in one piece.
 */
const fall = (from: number, to: number): IntroMotion[string] => ({
  stops: [
    [500, from],
    [766.4, to],
  ],
  easing: falling,
});

/**
 * It shrinks from 1.9 to 0.92, a little too small, and recovers to 1 by 860. The turn ends at -12,
 * so the stamp stays tilted.
 */
const landing: IntroMotion = {
  opacity: {
    stops: [
      [500, 0, falling],
      [766.4, 1],
      [1640, 1, 'ease-in'],
      [1900, 0],
    ],
  },
  translate: fall(-150, 0),
  rotate: fall(-30, -12),
  scale: {
    stops: [
      [500, 1.9, falling],
      [766.4, 0.92, settling],
      [860, 1],
    ],
  },
};

function FallingStamp() {
  const { clock } = useAppScope().deps;
  return (
    <div ref={useIntroMotion(landing)} class={css.stamp}>
      <TicketStamp text={dayKeyYmd(clock.now()).replaceAll('-', '.')} />
    </div>
  );
}
