/*
 * Draws the owner's introduction and blocks in two forms, which share the lines made by
 * `introductionOf`. For visitors, `linesOf` adds the icons, follow button, blocks and footer, and
 * each line slides up with its own delay. In the editor the lines stand still inside tap targets,
 * and there is no follow button.
 */
import type { VNode } from 'preact';
import { interTextStyle } from '../../../ui/look/text-styles.ts';
import { CardSocialRow, FollowButton } from '../../blocks/card-header-parts.tsx';
import { IntroSlideUp } from '../../intro/intro-entrances.tsx';
import { displayTitleStyle } from '../../model/card-theme.ts';
import type { CardView } from '../../model/card-view.ts';
import { cardOwnerUsername } from '../../model/read-card.ts';
import { staggeredDelays } from '../../view/staggered-delays.ts';
import type { CardPageProps } from '../frame/card-page-props.ts';
import { PageFooter } from '../frame/page-footer.tsx';
import { partViews } from '../frame/page-parts.tsx';
import { DashedTapTarget } from './dashed-tap-target.tsx';
import css from './ticket-owner.module.css';
import { TicketTagRow } from './ticket-pieces.tsx';

/** The owner's introduction on the first ticket, and the blocks below it. They enter line by line. */
export function TicketOwner(props: CardPageProps) {
  // Two delays more than there are lines are asked for, and the first two dropped: 6 lines take
  // the last 6 of 8. The other arguments must stay equal to those in PassBand, or the lines no
  // longer follow on from the band.
  const lines = linesOf(props);
  // The first two delays are those of the band above.
  const delays = staggeredDelays(lines.length + 2, 900, 430, 55).slice(2);
  return lines.map(({ space, view }, index) => (
    <IntroSlideUp key={index} class={space} delay={delays[index]!} offset={8} duration={300}>
      {view}
    </IntroSlideUp>
  ));
}

/** The owner's introduction in the card's editor, where a tap opens the form for it. */
export function EditedTicketOwner(props: CardPageProps) {
  // The introduction and the icons are separate targets because each opens its own form. Without a
  // hook for it, a target's button does nothing.
  const { card, editor } = props;
  return (
    <>
      <DashedTapTarget label="编辑身份和标签" testId="edit-ticket-head" onTap={editor?.onHeaderTap}>
        {introductionOf(card).map(({ space, view }, index) => (
          <div key={index} class={space}>
            {view}
          </div>
        ))}
      </DashedTapTarget>
      <div class={css.editedSocials}>
        <DashedTapTarget label="编辑平台图标" testId="edit-ticket-socials" onTap={editor?.onSocialsTap}>
          <CardSocialRow card={card} size={36} align="start" />
        </DashedTapTarget>
      </div>
      {partViews(props, true)}
      <PageFooter {...props} />
    </>
  );
}

/**
 * Keeps a view apart from its spacing, so that one caller can wrap it in an entrance and the other
 * in a plain `div`.
 */
interface Line {
  /** The class that leaves room above the line. */
  readonly space?: string;
  readonly view: VNode;
}

function introductionOf(card: CardView): readonly Line[] {
  const { textColour, fadedColour } = card.theme;
  // An empty headline leaves an empty string in this list, and a card without tags leaves `false`.
  const lines = [
    {
      view: (
        <h2 class={css.name} style={displayTitleStyle(card.theme, 48, -1)}>
          {card.displayName}
        </h2>
      ),
    },
    card.headline && {
      space: css.headline,
      view: <p style={interTextStyle(14, { weight: 700, colour: textColour })}>{card.headline}</p>,
    },
    { view: <p style={interTextStyle(12, { colour: fadedColour })}>@{cardOwnerUsername(card)}</p> },
    card.headerTags.length > 0 && { space: css.tags, view: <TicketTagRow tags={card.headerTags} /> },
  ];
  // Neither of those is an object, so the line goes together with the room above it.
  return lines.filter((line) => typeof line === 'object');
}

function linesOf(props: CardPageProps): readonly Line[] {
  const { card } = props;
  // This is the order from top to bottom and also the order of entry, since delays are given out
  // by index.
  return [
    ...introductionOf(card),
    { space: css.socials, view: <CardSocialRow card={card} size={36} align="start" /> },
    { space: css.follow, view: <FollowButton card={card} /> },
    ...partViews(props, true).map((view) => ({ view })),
    { view: <PageFooter {...props} /> },
  ];
}
