/*
 * Draws the dots and the hint of a deck. Both read the signals of `DeckState` while rendering, so
 * they follow each turn without props of their own for it. A tap on a dot goes back into the same
 * state through `goToPage`, which ignores it while another turn runs.
 */
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { interTextStyle } from '../../ui/look/text-styles.ts';
import type { CardView } from '../model/card-view.ts';
import { cardLayoutHint, cardThemeIsDark } from '../model/read-card.ts';
import css from './card-deck.module.css';
import type { DeckState } from './deck-state.ts';

interface DeckSignProps {
  readonly card: CardView;
  readonly deck: DeckState;
}

/** A dot for each page; a tap leads there. */
export function CardPageDots({ card, deck }: DeckSignProps) {
  const { pages, coverOffset } = deck;
  if (pages.length < 2) return null;
  const index = deck.index.value;
  const { shape, white } = card.theme.dots;
  // `first` means deck index 0, which is the cover if the card has one.
  const isWhite = { always: true, first: index === 0, dark: cardThemeIsDark(card) }[white];
  return (
    <div class={`${css.dots} ${deck.isVertical ? css.upright : css.along}`}>
      {pages.map((_, place) => {
        // With a cover, index 1 marks dot 0, and the cover itself gives -1, so no dot is current
        // there.
        const isCurrent = index - coverOffset === place;
        const look = `${css.mark} ${shape === 'dash' ? css.dash : ''} ${isCurrent ? css.current : ''}`;
        return (
          <Pressable
            key={place}
            class={css.dot!}
            label={isCurrent ? `第 ${place + 1} 页，当前页` : `第 ${place + 1} 页`}
            testId={`card-dot-${place}`}
            onTap={() => void deck.goToPage(place + coverOffset)}
          >
            <span class={look} style={{ background: isWhite ? '#FFFFFF' : '#3B2F22' }} />
          </Pressable>
        );
      })}
    </div>
  );
}

/** Tells how the pages turn, until the first has been turned. */
export function CardHintPill({ card, deck }: DeckSignProps) {
  const hint = cardLayoutHint(card);
  // Nothing makes the hint visible again, so coming back to the first page doesn't bring it back.
  if (hint === '' || !deck.isHintVisible.value || deck.index.value !== deck.firstIndex) return null;
  if (!deck.has(deck.firstIndex + 1)) return null;
  const { background, colour, bottom } = card.theme.hint;
  return (
    <p
      class={css.hint}
      style={{ ...interTextStyle(13, { weight: 800, colour }), background, bottom: `${bottom}px` }}
      data-testid="card-hint"
    >
      {hint}
    </p>
  );
}
