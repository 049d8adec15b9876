/*
 * Draws the notebook's cover with its label and, during an intro, a strap that comes off. The
 * strap's movement is split over two nested elements: the outer one drifts sideways and fades, the
 * inner one stretches, turns and falls.
 */
import { cardFontTextStyle } from '../../../ui/look/text-styles.ts';
import { type IntroMotion, useIntroLength, useIntroMotion } from '../../intro/intro-clock.tsx';
import { settling } from '../../intro/intro-entrances.tsx';
import { handwritingFonts } from '../../model/card-look.ts';
import type { CardView } from '../../model/card-view.ts';
import { cardOwnerUsername } from '../../model/read-card.ts';
import css from './closed-journal.module.css';
import { JournalSpine } from './journal-pieces.tsx';

/** The notebook as it lies on the table. */
export function ClosedJournal({ card }: { card: CardView }) {
  // Without an intro there is no length, and the notebook lies there without its strap.
  const isEntering = useIntroLength() !== undefined;
  const fonts = handwritingFonts;
  return (
    <div class={css.board}>
      <div class={css.label}>
        <p style={cardFontTextStyle('#8B6B47', 12, { fonts: ['playfair'], letterSpacing: 3, weight: 700 })}>
          CREATOR JOURNAL
        </p>
        <p class={css.name} style={cardFontTextStyle('#3B2B1A', 26, { fonts, weight: 700 })}>
          {card.displayName} 的手帐
        </p>
        <p style={cardFontTextStyle('#6B5B48', 13, { fonts, weight: 400 })}>@{cardOwnerUsername(card)}</p>
      </div>
      {isEntering && <Strap />}
    </div>
  );
}

const falling = 'cubic-bezier(0.55, 0, 0.8, 0.3)';

/**
 * Each stop pairs a moment with a value. The moments 523.2, 796 and 920 recur in `snap`, so a
 * change of one belongs in both.
 */
const away: IntroMotion = {
  translate: {
    stops: [
      [300, 0],
      [448.8, -2],
      [523.2, 5],
      [796, 70],
      [920, 120],
    ],
    css: (x) => `${x}px`,
  },
  opacity: {
    stops: [
      [796, 1],
      [920, 0],
    ],
  },
};

const snap: IntroMotion = {
  translate: {
    stops: [
      [523.2, 0],
      [796, 297.16],
      [920, 611.8],
    ],
    easing: falling,
  },
  rotate: {
    stops: [
      [523.2, 0],
      [796, 26],
      [920, 40],
    ],
  },
  scale: {
    stops: [
      [300, 1],
      [448.8, 0.62],
      [523.2, 1.25],
      [796, 1],
    ],
    easing: settling,
    // Only the width is scaled: the strap narrows to 0.62, springs to 1.25 at 523.2, and from that
    // moment falls.
    css: (width) => `${width} 1`,
  },
};

/** It holds the notebook shut, until it snaps off. */
function Strap() {
  // The motion hooks stand here rather than in `ClosedJournal`, so they run only while the strap
  // is shown.
  return (
    <div ref={useIntroMotion(away)} class={css.strap}>
      <div ref={useIntroMotion(snap)} class={css.leather}>
        <JournalSpine />
      </div>
    </div>
  );
}
