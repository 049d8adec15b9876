import { cubicCurve } from './cubic-curve.ts';
import type { DeckState } from './deck-state.ts';

/** Where a page stands in the deck, also during a turn. */
export interface PagePlace {
  readonly role: 'behind' | 'shown' | 'under' | 'moving';
  /** How far the page itself, or for `under` the one above it, has been turned away, 0 to 1. */
  readonly turned: number;
}

/** The part of a page in the present turn. */
export function placeOf(index: number, deck: DeckState): PagePlace {
  const direction = deck.direction.value;
  const current = deck.index.value;
  if (direction === 0) return { role: index === current ? 'shown' : 'behind', turned: 0 };
  // Backwards, the previous page returns the way it left.
  const moving = direction === 1 ? current : current - 1;
  if (index !== moving && index !== moving + 1) return { role: 'behind', turned: 0 };
  const progress = deck.progress.value;
  return { role: index === moving ? 'moving' : 'under', turned: direction === 1 ? progress : 1 - progress };
}

/**
 * Perspective for pages that turn about a vertical edge. The free edge moves away from the viewer; with
 * `perspective()` it would come nearer.
 */
export const cardPerspective = 'matrix3d(1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0.0012, 0, 0, 0, 1)';

interface PageStyle {
  readonly transform: string;
  readonly transformOrigin: string;
  /** How much darker the page is, 0 to 1. */
  readonly shade: number;
}

const resting: PageStyle = { transform: '', transformOrigin: '', shade: 0 };
const rising = cubicCurve(0.22, 1, 0.36, 1);

/** How the deck moves a page. A page that tears moves its own pieces. */
export function motionOf({ role, turned }: PagePlace, deck: DeckState, canvasHeight: number): PageStyle {
  const { transition } = deck;
  if (role === 'under' && transition === 'tear') {
    const missing = 1 - rising((turned - 0.55) / 0.45);
    return {
      transform: `translateY(${missing * 16}px) scale(${1 - 0.06 * missing})`,
      transformOrigin: '50% 100%',
      shade: missing * 0.38,
    };
  }
  if (role !== 'moving' || transition === 'tear') return resting;
  if (transition === 'pin') {
    return {
      transform: `translateY(${-turned * canvasHeight * 1.02}px) rotate(${turned * 0.08}rad)`,
      transformOrigin: '50% 0',
      shade: 0,
    };
  }
  return {
    transform: `${cardPerspective} rotateY(${-90 * turned}deg)`,
    transformOrigin: '0 50%',
    shade: turned * 0.35,
  };
}
