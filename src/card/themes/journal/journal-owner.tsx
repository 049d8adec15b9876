/*
 * Lays out the owner's page as one scrolling column: the taped photo, the lines about the owner,
 * the social row, the follow button, the link stickers and the footer. The lines are gathered
 * first as a plain list and then wrapped one by one in a sliding entrance, so a line's place in
 * the list sets when it comes in. What follows the lines has fixed delays, so those entrances do
 * not wait for a longer list.
 */
import { cardFontTextStyle } from '../../../ui/look/text-styles.ts';
import { CardAvatar, CardPillList, CardSocialRow, FollowButton } from '../../blocks/card-header-parts.tsx';
import { IntroSlideUp, IntroStampIn } from '../../intro/intro-entrances.tsx';
import { handwritingFonts } from '../../model/card-look.ts';
import type { CardView } from '../../model/card-view.ts';
import { cardOwnerUsername } from '../../model/read-card.ts';
import type { CardPageProps } from '../frame/card-page-props.ts';
import { PageFooter } from '../frame/page-footer.tsx';
import { ScrollColumn } from '../frame/scroll-column.tsx';
import { JournalLinkStickers } from './journal-link-stickers.tsx';
import css from './journal-owner.module.css';
import { WashiTape } from './journal-pieces.tsx';

/** The page that the owner keeps of themselves: a photo held by tape, a few lines, and stickers for their links. */
export function JournalOwner(props: CardPageProps) {
  const { card } = props;
  // The tape starts at 1280 and the print at 1320, so the tape is already on its way when the
  // photo lands. The lines start 40 apart from 1440: with all five present the last one starts at
  // 1600, after the social row at 1560 and the follow button at 1596.
  return (
    <ScrollColumn class={css.column}>
      <div class={css.photo}>
        <IntroStampIn delay={1320} angle={7} duration={320}>
          <div class={css.print}>
            <CardAvatar card={card} size={150} cornerRadius={0} />
          </div>
        </IntroStampIn>
        <IntroStampIn class={css.tape} delay={1280} angle={-6} duration={240}>
          <WashiTape width={92} />
        </IntroStampIn>
      </div>
      {linesOf(card).map((line, index) => (
        <IntroSlideUp key={index} delay={1440 + 40 * index} offset={8} duration={280}>
          {line}
        </IntroSlideUp>
      ))}
      <IntroStampIn class={css.socials} delay={1560} angle={6} duration={260}>
        <CardSocialRow card={card} size={36} align="center" />
      </IntroStampIn>
      <IntroStampIn class={css.follow} delay={1596} angle={0} duration={260}>
        <FollowButton card={card} />
      </IntroStampIn>
      <IntroStampIn class={css.stickers} delay={1632} angle={6} duration={260}>
        <JournalLinkStickers {...props} />
      </IntroStampIn>
      <PageFooter {...props} />
    </ScrollColumn>
  );
}

function linesOf(card: CardView) {
  const { theme } = card;
  const write = (colour: string, size: number, weight: number, lineHeight?: number) =>
    cardFontTextStyle(colour, size, { fonts: handwritingFonts, weight, lineHeight });
  const lines = [
    <h2 style={write('#3B2B1A', 28, 700)}>{card.displayName}</h2>,
    card.headline && <p style={write('#B4532C', 16, 600)}>{card.headline}</p>,
    card.headerBio && (
      <p class={css.lower} style={write(theme.textColour, 14, 400, 1.7)}>
        {card.headerBio}
      </p>
    ),
    <div class={css.lower}>
      <CardPillList texts={card.headerTags} theme={theme} align="center" colour="transparent" />
    </div>,
    <p style={write(theme.fadedColour, 13, 400)}>@{cardOwnerUsername(card)}</p>,
  ];
  // An empty headline or bio leaves a string here instead of an element. It must go before the
  // caller counts the lines, or it would get an empty entrance and use up a delay step. The tags'
  // wrapper is an element even without tags, so it stays.
  return lines.filter((line) => typeof line === 'object');
}
