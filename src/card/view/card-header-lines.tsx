/*
 * Builds the text lines in the head of a scrolling card, and the slide with which they come in.
 * `HeaderLine` sets the gap above a line and passes its delay to `CardSlideUp`, which fixes
 * distance and duration for all. The name takes its look from the card's header data, while handle
 * and bio go through `HeaderText` and follow the theme. None of these texts knows of the entrance:
 * whoever places them wraps them in a `HeaderLine`.
 */
import type { ComponentChildren } from 'preact';
import { parseHexColor } from '../../ui/look/colours.ts';
import { interTextStyle } from '../../ui/look/text-styles.ts';
import { asJsonMap, textOrEmpty } from '../../values/json.ts';
import { IntroSlideUp } from '../intro/intro-entrances.tsx';
import type { CardView } from '../model/card-view.ts';
import { cardOwnerUsername, sizeOr } from '../model/read-card.ts';
import css from './card-header.module.css';

interface HeaderLineProps {
  /** When it comes in, in milliseconds from the start of the entrance. */
  readonly delay: number;
  /** In pixels, to what stands above. */
  readonly gap?: number;
  readonly children: ComponentChildren;
}

/** How all lines and rows of a scrolling card come in. */
export const CardSlideUp = (props: Pick<HeaderLineProps, 'delay' | 'children'>) => (
  <IntroSlideUp {...props} offset={12} duration={320} />
);

/**
 * The margin is on an element around the sliding one, so the gap isn't part of what moves.
 */
export function HeaderLine({ delay, gap = 0, children }: HeaderLineProps) {
  return (
    <div style={{ marginTop: `${gap}px` }}>
      <CardSlideUp delay={delay}>{children}</CardSlideUp>
    </div>
  );
}

/** The owner's name and badges. */
export function CardNameLine({ card }: { card: CardView }) {
  // The owner's own style for the name. If no colour can be parsed from it, the theme's text
  // colour stands in.
  const look = asJsonMap(card.header.name_style);
  const style = interTextStyle(sizeOr(22, look.size), {
    weight: 900,
    lineHeight: 1.35,
    colour: parseHexColor(textOrEmpty(look.color)) ?? card.theme.textColour,
  });
  return (
    <p class={css.text} style={style} data-testid="card-name">
      {card.displayName}
      {card.isVerified && (
        <span class={`${css.badge} ${css.verified}`} data-testid="card-badge-verified">
          Tavlo 认证
        </span>
      )}
      {card.hasMemberBadge && <span class={`${css.badge} ${css.member}`}>会员</span>}
    </p>
  );
}

interface HeaderTextProps {
  readonly card: CardView;
  readonly size: number;
  /** With it the text has the card's full colour, without it the faded one. */
  readonly weight?: number;
  readonly children: ComponentChildren;
  readonly testId?: string;
}

export function HeaderText({ card: { theme }, size, weight, children, testId }: HeaderTextProps) {
  // A weight of 0 counts as none here and gives the faded colour.
  const colour = weight ? theme.textColour : theme.fadedColour;
  return (
    <p class={css.text} style={theme.textStyle(size, { weight, colour })} data-testid={testId}>
      {children}
    </p>
  );
}

export const CardHandle = ({ card, size }: { card: CardView; size: number }) => (
  <HeaderText card={card} size={size}>
    @{cardOwnerUsername(card)}
  </HeaderText>
);

export const CardBio = ({ card }: { card: CardView }) => (
  <HeaderText card={card} size={13} testId="card-bio">
    {card.headerBio}
  </HeaderText>
);
