/*
 * Builds the content of the owner's page as a hanging scene of photos, with a note, social icons,
 * a follow button and the card's blocks below it. The blocks take two paths: links are filtered
 * out here and left to LinkPrints, which gets the same props, while the rest are drawn in their
 * own order at the end. The note, icons and button enter one after another, at delays 1700, 1820
 * and 1860.
 */
import { cardFontTextStyle, interTextStyle } from '../../../ui/look/text-styles.ts';
import { CardBlockView } from '../../blocks/card-block-view.tsx';
import { CardPillList, CardSocialRow, FollowButton } from '../../blocks/card-header-parts.tsx';
import { IntroStampIn } from '../../intro/intro-entrances.tsx';
import type { CardView } from '../../model/card-view.ts';
import { cardOwnerUsername } from '../../model/read-card.ts';
import type { CardPageProps } from '../frame/card-page-props.ts';
import { partsOf } from '../frame/page-parts.tsx';
import { HangingLine } from './hanging-line.tsx';
import { LinkPrints } from './link-prints.tsx';
import { MainPrint } from './main-print.tsx';
import { noteFonts, PolaroidFrame, PrintedPhoto } from './polaroid-frame.tsx';
import css from './polaroid-owner.module.css';

/** The owner between two of their works, all on one string, with a note below. */
export function PolaroidOwner(props: Pick<CardPageProps, 'card' | 'page'>) {
  const { card } = props;
  // One block may be spread over several parts, told apart by `from`. That is why the key below
  // joins the id with `from`, a missing one counting as 0: the id alone could occur twice.
  const blocks = partsOf(props).filter(({ block }) => block.type !== 'link');
  return (
    <>
      <div class={css.scene}>
        <HangingLine class={css.line!} height={70} />
        <SidePrints card={card} />
        <MainPrint card={card} />
      </div>
      <IntroStampIn class={css.note} delay={1700} angle={-7} duration={300}>
        <Note card={card} />
      </IntroStampIn>
      <IntroStampIn class={css.socials} delay={1820} angle={7} duration={260}>
        <CardSocialRow card={card} size={32} align="center" />
      </IntroStampIn>
      <IntroStampIn class={css.follow} delay={1860} angle={0} duration={260}>
        <FollowButton card={card} />
      </IntroStampIn>
      <LinkPrints {...props} />
      {blocks.map(({ block, id, from, to }) => (
        <div key={`${id}-${from ?? 0}`} class={css.block}>
          <CardBlockView card={card} block={block} from={from} to={to} />
        </div>
      ))}
    </>
  );
}

function SidePrints({ card }: { card: CardView }) {
  // The two lists are never mixed. A single work is enough to keep the covers out, even if a place
  // stays empty; with both lists empty no side print is drawn.
  const photos = card.polaroidWorks.length > 0 ? card.polaroidWorks : card.coverImages;
  return photos.slice(0, 2).map((photo, index) => (
    <div key={index} class={css.side}>
      <PolaroidFrame
        tilt={index === 0 ? -6 : 7}
        width={90}
        photo={<PrintedPhoto link={photo} />}
        caption=""
      />
    </div>
  ));
}

/**
 * An empty headline or bio leaves no paragraph behind, but the row of tags and the username are
 * drawn in any case.
 */
function Note({ card }: { card: CardView }) {
  const ink = '#2B2622';
  const headlineStyle = cardFontTextStyle(ink, 16, { fonts: noteFonts, weight: 700 });
  const bioStyle = cardFontTextStyle(ink, 14, { fonts: noteFonts, weight: 400, lineHeight: 1.55 });
  return (
    <div class={css.paper}>
      {card.headline && <p style={headlineStyle}>{card.headline}</p>}
      {card.headerBio && (
        <p class={css.bio} style={bioStyle}>
          {card.headerBio}
        </p>
      )}
      <div class={css.tags}>
        <CardPillList texts={card.headerTags} theme={card.theme} align="start" colour="transparent" />
      </div>
      <p style={interTextStyle(12, { colour: ink })}>@{cardOwnerUsername(card)}</p>
    </div>
  );
}
