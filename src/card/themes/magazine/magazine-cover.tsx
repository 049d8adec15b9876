/*
 * Stacks the cover from a photo, its shades and the texts, and lets them enter on one shared
 * timeline. The paper lifts from 700 to 1500 while the photo settles until 1700; the phrases are
 * wiped in from 1450 on, and the bio, the buttons and the contents fade in together from 1500. The
 * same photo link goes to the masthead, whose letters show that picture during the entrance.
 */
import { cardFontTextStyle, interTextStyle } from '../../../ui/look/text-styles.ts';
import { MediaImageView } from '../../../ui/pictures/images.tsx';
import { padTwoDigits } from '../../../values/days.ts';
import { CardSocialRow, FollowButton } from '../../blocks/card-header-parts.tsx';
import { useIntroLength } from '../../intro/intro-clock.tsx';
import { Entrance } from '../../intro/intro-entrances.tsx';
import type { CardView } from '../../model/card-view.ts';
import { cardOwnerAvatarUrl } from '../../model/read-card.ts';
import { highlightWipe, lateFade, veilFade, zoom } from './cover-motions.ts';
import { contentsOf, highlightsOf } from './cover-texts.ts';
import css from './magazine-cover.module.css';
import { Masthead } from './masthead.tsx';
import { VerticalTitleText } from './vertical-title-text.tsx';

const white = '#FFFFFF';

/** The owner as a magazine's cover: a photo over the whole page, and all texts on it. */
export function MagazineCover({ card }: { readonly card: CardView }) {
  // The fallback also applies when the first cover image is an empty string. If the avatar's link
  // is empty too, no image is drawn and the rest of the cover stays as it is.
  const photo = card.coverImages[0] || cardOwnerAvatarUrl(card);
  // An undefined length means that no entrance is running. The paper is then left out of the tree
  // altogether, so it cannot lie over a cover that is shown at rest.
  const isEntering = useIntroLength() !== undefined;
  const bioStyle = cardFontTextStyle(white, 17, { fonts: ['noto_serif_sc'], weight: 700, lineHeight: 1.15 });
  return (
    <div class={css.cover}>
      <Entrance class={css.photo} motion={zoom}>
        {photo && <MediaImageView link={photo} width="100%" height="100%" placeholder={<i />} priority />}
      </Entrance>
      <div class={css.shade} />
      {card.headerBio && <div class={css.sideShade} />}
      {isEntering && (
        <Entrance class={css.layer} motion={veilFade}>
          <div class={css.paper} data-testid="card-intro-paper" />
        </Entrance>
      )}
      <Masthead card={card} photo={photo} />
      {card.headerBio && (
        <Entrance class={css.bio} motion={lateFade}>
          <VerticalTitleText text={card.headerBio} style={bioStyle} />
        </Entrance>
      )}
      <div class={css.lower}>
        <Highlights headline={card.headline} />
        <Entrance class={css.actions} motion={lateFade}>
          <FollowButton card={card} />
          <CardSocialRow card={card} size={30} align="center" />
        </Entrance>
      </div>
      <Contents card={card} />
    </div>
  );
}

/**
 * Each phrase is its own entrance, and its index shifts the wipe by 90: the first runs from 1450
 * to 1830, the second from 1540 to 1920, the third from 1630 to 2010. An empty headline gives no
 * phrases and leaves the container empty.
 */
function Highlights({ headline }: { headline: string }) {
  const style = cardFontTextStyle('#24212A', 34, { fonts: ['noto_serif_sc'], lineHeight: 1.16 });
  return (
    <div class={css.highlights}>
      {highlightsOf(headline).map((phrase, line) => (
        <Entrance key={line} class={css.highlight} motion={highlightWipe(line)}>
          <p style={style}>{phrase}</p>
        </Entrance>
      ))}
    </div>
  );
}

function Contents({ card }: { card: CardView }) {
  const entries = contentsOf(card);
  // A card with a single page, or with nothing but continuations after the first, has no entries,
  // so the list is left out.
  if (entries.length === 0) return null;
  const numberStyle = cardFontTextStyle(white, 22, { fonts: ['playfair'], weight: 700 });
  const titleStyle = interTextStyle(12, { weight: 800, colour: white });
  // Numbers come from the pages' own indexes and not from their order in this list, so they can
  // skip: 02 may be followed by 04 where page 3 only continues page 2.
  return (
    <Entrance class={css.contents} motion={lateFade}>
      <ol class={css.entries}>
        {entries.map(({ number, title }, index) => (
          <li key={index} class={css.entry}>
            <p style={numberStyle}>{padTwoDigits(number)}</p>
            <p class={css.entryTitle} style={titleStyle}>
              {title}
            </p>
          </li>
        ))}
      </ol>
    </Entrance>
  );
}
