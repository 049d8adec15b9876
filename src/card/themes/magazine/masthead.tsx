/*
 * Writes the owner's name large, with the issue's year and month below it. During the entrance two
 * copies of the name lie together: one whose letters show the cover photo, and the plain white one
 * that replaces it as both rise. The three motions share one timeline and end together at 1550, so
 * their stops have to be changed together.
 */
import { useAppScope } from '../../../app-scope.ts';
import { interTextStyle } from '../../../ui/look/text-styles.ts';
import { type IntroMotion, useIntroLength } from '../../intro/intro-clock.tsx';
import { Entrance } from '../../intro/intro-entrances.tsx';
import type { CardView } from '../../model/card-view.ts';
import { easingOut, lateFade } from './cover-motions.ts';
import { KnockoutTitle } from './knockout-title.tsx';
import css from './masthead.module.css';
import { titleStyle } from './title-style.ts';

interface MastheadProps {
  readonly card: CardView;
  /** The link of the cover's photo. */
  readonly photo: string;
}

/** How far below its final place the name appears first, in pixels. */
const drop = 381;
/**
 * Used for both the left and the top distance. The knockout is told that it stands at 20 + 381 =
 * 401 from the top, where the name is before it rises, so that its letters show the matching piece
 * of the photo.
 */
const inset = 20;

const rise: IntroMotion = {
  translate: {
    stops: [
      [700, drop],
      [1550, 0],
    ],
    easing: 'cubic-bezier(0.7, 0, 0.2, 1)',
  },
};

/**
 * The white name starts to appear at 1085, just before the knockout begins to fade at 1116, so the
 * name never vanishes between the two.
 */
const nameFade: IntroMotion = {
  opacity: {
    stops: [
      [1085, 0],
      [1550, 1],
    ],
  },
};

const knockout: IntroMotion = {
  opacity: {
    stops: [
      [0, 0],
      [465, 1],
      [1116, 1],
      [1550, 0],
    ],
    easing: easingOut,
  },
  scale: {
    stops: [
      [0, 1.06],
      [465, 1],
    ],
    easing: easingOut,
  },
};

/** The owner's name as that of the magazine, and which issue it is. */
export function Masthead({ card, photo }: MastheadProps) {
  const isEntering = useIntroLength() !== undefined;
  // The time comes from the app's clock, so a test can set it. `getMonth` counts from 0, hence the
  // 1 added below.
  const today = new Date(useAppScope().deps.clock.now());
  const issueStyle = interTextStyle(12, { weight: 800, colour: '#FFFFFF', letterSpacing: 1 });
  return (
    <Entrance class={css.masthead} motion={rise}>
      <div class={css.name}>
        <Entrance motion={nameFade}>
          <p class={css.title} style={titleStyle('#FFFFFF')}>
            {card.displayName}
          </p>
        </Entrance>
        {isEntering && (
          <Entrance class={css.over} motion={knockout}>
            <KnockoutTitle text={card.displayName} pictureLink={photo} left={inset} top={inset + drop} />
          </Entrance>
        )}
      </div>
      <Entrance motion={lateFade}>
        <div class={css.rule} />
        <p style={issueStyle}>
          {today.getFullYear()} 年 {today.getMonth() + 1} 月号
        </p>
      </Entrance>
    </Entrance>
  );
}
