import type { ComponentChildren } from 'preact';
import { asJsonMap } from '../../values/json.ts';
import { useIntroMotion } from '../intro/intro-clock.tsx';
import { settling } from '../intro/intro-entrances.tsx';
import type { CardView } from '../model/card-view.ts';
import { sizeOr } from '../model/read-card.ts';
import css from './avatar-entrances.module.css';

/** The side of the owner's picture in the card's head, in pixels. */
export const avatarSizeOf = ({ header }: CardView): number => sizeOr(84, asJsonMap(header.avatar).size);

const swinging = 'cubic-bezier(0.65, 0, 0.35, 1)';

/** The entrance of a card begins with the owner's picture, which pops up. */
export function IntroAvatarPop({ children }: { children: ComponentChildren }) {
  const avatar = useIntroMotion({
    scale: {
      stops: [
        [0, 0.5, settling],
        [260, 1.1, swinging],
        [420, 1],
      ],
    },
    opacity: {
      stops: [
        [0, 0],
        [260, 1],
      ],
      easing: settling,
    },
  });
  return <div ref={avatar}>{children}</div>;
}

interface IntroCircleRevealProps {
  readonly card: CardView;
  /** How wide the card gets at most, in pixels. */
  readonly contentWidth: number;
  readonly children: ComponentChildren;
}

/** Then a growing circle around that picture uncovers the visible part of the card. */
export function IntroCircleReveal({ card, contentWidth, children }: IntroCircleRevealProps) {
  const { x, y, radius } = placeOfAvatar(card, contentWidth);
  const corner = `hypot(max(${x}, 100cqw - ${x}), max(200px, 100cqh) - ${y}) + 24px`;
  const circle = useIntroMotion({
    clipPath: {
      stops: [
        [400, 0],
        [920, 1],
      ],
      easing: swinging,
      css: (opened) => `circle(calc(${opened ? corner : `${radius}px`}) at ${x} ${y})`,
    },
  });
  return (
    <div class={css.frame}>
      <div ref={circle} class={css.opening} data-testid="card-opening">
        {children}
      </div>
    </div>
  );
}

/** The circle around the owner's picture, measured from the corner of the card's frame. */
function placeOfAvatar(card: CardView, contentWidth: number) {
  const fromLeft = (x: number) => `calc(max(0px, 50cqw - ${contentWidth / 2}px) + ${x}px)`;
  if (card.theme.scrollsAs === 'portfolio') {
    return { x: fromLeft(55), y: '213px', radius: 39 * Math.SQRT2 + 3 };
  }
  const half = (avatarSizeOf(card) + 6) / 2;
  const x = card.isHeaderLeftAligned ? fromLeft(half + 20) : '50cqw';
  return { x, y: `${half + 12}px`, radius: half + 3 };
}
