/*
 * Draws the head of a portfolio card: a cover with the avatar on it, then the owner's name,
 * handle, texts, tags, links and follow button. All of it comes from the one `card`, and each line
 * below the cover sits in a `HeaderLine` that takes its gap and the delay of its entrance.
 */
import { MediaImageView } from '../../ui/pictures/images.tsx';
import { CardAvatar, CardPillList, CardSocialRow, FollowButton } from '../blocks/card-header-parts.tsx';
import type { CardView } from '../model/card-view.ts';
import { IntroAvatarPop } from './avatar-entrances.tsx';
import css from './card-header.module.css';
import { CardBio, CardHandle, CardNameLine, HeaderLine, HeaderText } from './card-header-lines.tsx';

/** The head of a portfolio: up to three pictures, and the owner below them. */
export function PortfolioHeaderView({ card }: { card: CardView }) {
  // Headline and bio can be empty, and then their whole line is left out, so that no gap remains.
  const { headline, headerBio, theme } = card;
  // With five cover images the first three are shown. The delays are fixed numbers for each line
  // and aren't counted up: without a headline at 900, the bio still comes at 960.
  return (
    <header>
      <div class={css.cover}>
        {card.coverImages.slice(0, 3).map((link, index) => (
          <MediaImageView key={index} link={link} width="100%" height="100%" priority />
        ))}
        <div class={css.onCover}>
          <IntroAvatarPop>
            <CardAvatar card={card} size={72} cornerRadius={14} isFramed />
          </IntroAvatarPop>
        </div>
      </div>
      <div class={css.belowCover}>
        <HeaderLine delay={780}>
          <CardNameLine card={card} />
        </HeaderLine>
        <HeaderLine gap={4} delay={840}>
          <CardHandle card={card} size={12} />
        </HeaderLine>
        {headline && (
          <HeaderLine gap={8} delay={900}>
            <HeaderText card={card} size={14} weight={800}>
              {headline}
            </HeaderText>
          </HeaderLine>
        )}
        {headerBio && (
          <HeaderLine gap={8} delay={960}>
            <CardBio card={card} />
          </HeaderLine>
        )}
        <HeaderLine gap={10} delay={1020}>
          <CardPillList texts={card.headerTags} theme={theme} align="start" />
        </HeaderLine>
        <HeaderLine gap={10} delay={1005}>
          <CardSocialRow card={card} size={36} align="start" />
        </HeaderLine>
        <HeaderLine gap={10} delay={1050}>
          <FollowButton card={card} />
        </HeaderLine>
      </div>
    </header>
  );
}
