import { Pressable } from '../../ui/inputs/buttons.tsx';
import { interTextStyle } from '../../ui/look/text-styles.ts';
import type { CardView } from '../model/card-view.ts';
import { cardLayoutHint, cardLayoutKey } from '../model/read-card.ts';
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
  const look = cardLayoutKey(card);
  const index = deck.index.value;
  const isOnDark = look === 'ticket' || (look === 'magazine' && index === 0);
  return (
    <div class={`${css.dots} ${deck.isVertical ? css.upright : css.along}`}>
      {pages.map((_, place) => {
        const isCurrent = index - coverOffset === place;
        const shape = `${css.mark} ${look === 'magazine' ? css.dash : ''} ${isCurrent ? css.current : ''}`;
        return (
          <Pressable
            key={place}
            class={css.dot!}
            label={isCurrent ? `第 ${place + 1} 页，当前页` : `第 ${place + 1} 页`}
            testId={`card-dot-${place}`}
            onTap={() => void deck.goToPage(place + coverOffset)}
          >
            <span class={shape} style={{ background: isOnDark ? '#FFFFFF' : '#3B2F22' }} />
          </Pressable>
        );
      })}
    </div>
  );
}

interface HintLook {
  readonly background: string;
  readonly colour: string;
  readonly bottom: number;
}

const plainHint: HintLook = { background: '#24212A', colour: '#FFFFFF', bottom: 30 };
const hintLooks: Readonly<Record<string, HintLook>> = {
  ticket: { background: '#FD8BA8', colour: '#2B1F66', bottom: 150 },
  journal: { background: '#FFE8A3', colour: '#4A3B28', bottom: 44 },
  magazine: { ...plainHint, bottom: 380 },
  polaroid: { background: '#3B2F22', colour: '#FFFBF2', bottom: 30 },
};

/** How the pages turn, until one has been turned. */
export function CardHintPill({ card, deck }: DeckSignProps) {
  const hint = cardLayoutHint(card);
  if (hint === '' || !deck.isHintVisible.value || deck.index.value !== deck.firstIndex) return null;
  const { background, colour, bottom } = hintLooks[cardLayoutKey(card)] ?? plainHint;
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
