/*
 * Draws the cover for the cover role, and for other pages an article: a running head with the
 * owner's name and the page number, then heading, rule, parts and footer in one scrolling column.
 * Head and rule take their colour from the card's theme, whereas the cover sets its own.
 */
import { cardFontTextStyle } from '../../../ui/look/text-styles.ts';
import { padTwoDigits } from '../../../values/days.ts';
import { type CardPageProps, isCoverRole } from '../frame/card-page-props.ts';
import { PageFooter } from '../frame/page-footer.tsx';
import { PageHeading } from '../frame/page-heading.tsx';
import { partViews } from '../frame/page-parts.tsx';
import { ScrollColumn } from '../frame/scroll-column.tsx';
import { MagazineCover } from './magazine-cover.tsx';
import css from './magazine-page.module.css';
import { titleFonts } from './title-style.ts';

/** A magazine about the owner: its cover, and an article on each page. */
export function MagazinePage(props: CardPageProps) {
  const { card, number } = props;
  // The cover gets the card alone: its texts come from the card as a whole and not from the page's
  // parts.
  if (isCoverRole(props)) return <MagazineCover card={card} />;
  const { textColour } = card.theme;
  // The running head shares its fonts with the cover's title, so a change to `titleFonts` alters
  // both.
  const headStyle = cardFontTextStyle(textColour, 13, { fonts: titleFonts, weight: 700 });
  return (
    <div class={css.paper}>
      <ScrollColumn class={css.article}>
        <div class={css.head} style={{ ...headStyle, borderColor: textColour }}>
          <span class={css.name}>{card.displayName}</span>
          <span class={css.number}>{padTwoDigits(number)}</span>
        </div>
        <PageHeading {...props} size={56} />
        <div class={css.rule} style={{ background: textColour }} />
        {partViews(props)}
        <PageFooter {...props} />
      </ScrollColumn>
    </div>
  );
}
