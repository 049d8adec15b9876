/*
 * Draws the head of a scrolling card from top to bottom: avatar, text lines, social row, follow
 * button. `linesOf` picks the lines for which the card has something to say, and only then are
 * their delays worked out. Everything below the avatar comes in through a `HeaderLine`, the last
 * two with delays of their own that don't depend on the number of lines.
 */
import { CardAvatar, CardPillList, CardSocialRow, FollowButton } from '../blocks/card-header-parts.tsx';
import type { CardView } from '../model/card-view.ts';
import { avatarSizeOf, IntroAvatarPop } from './avatar-entrances.tsx';
import css from './card-header.module.css';
import { CardBio, CardHandle, CardNameLine, HeaderLine, HeaderText } from './card-header-lines.tsx';
import { staggeredDelays } from './staggered-delays.ts';

/** Whose card it is and how to reach them: the head of every card that scrolls but the portfolio. */
export function CardHeaderView({ card }: { card: CardView }) {
  // Also the name of a class in the stylesheet, so a further value would need a class there.
  const align = card.isHeaderLeftAligned ? 'start' : 'center';
  const lines = linesOf(card, align);
  // One delay for each line, matched by index: a card with just name, handle and bio asks for
  // three.
  const delays = staggeredDelays(lines.length, 780, 300, 60);
  const [socials, follow] = staggeredDelays(2, 960, 240, 45);
  return (
    <header class={`${css.header} ${css[align]}`}>
      <IntroAvatarPop>
        <CardAvatar card={card} size={avatarSizeOf(card)} isFramed />
      </IntroAvatarPop>
      <div class={css.lines}>
        {lines.map(({ gap, view }, index) => (
          <HeaderLine key={index} gap={gap} delay={delays[index]!}>
            {view}
          </HeaderLine>
        ))}
      </div>
      <HeaderLine delay={socials!}>
        <CardSocialRow card={card} size={36} align={align} />
      </HeaderLine>
      <HeaderLine delay={follow!}>
        <FollowButton card={card} />
      </HeaderLine>
    </header>
  );
}

/**
 * Order here is order on the card. Pills take the place of the headline: it shows only when there
 * are none.
 */
function linesOf(card: CardView, align: 'start' | 'center') {
  const { headline, headerTags: tags, headlinePills: pills, ownerRegions: regions, theme } = card;
  const lines = [
    { view: <CardNameLine card={card} /> },
    { view: <CardHandle card={card} size={13} /> },
    regions && {
      view: (
        <HeaderText card={card} size={12}>
          活动城市：{regions}
        </HeaderText>
      ),
    },
    pills.length > 0 && { gap: 10, view: <CardPillList texts={pills} theme={theme} align={align} /> },
    pills.length === 0 &&
      headline && {
        gap: 8,
        view: (
          <HeaderText card={card} size={14} weight={700}>
            {headline}
          </HeaderText>
        ),
      },
    card.headerBio && { gap: 10, view: <CardBio card={card} /> },
    tags.length > 0 && {
      gap: 10,
      view: <CardPillList texts={tags} theme={theme} align={align} colour="transparent" />,
    },
  ];
  // A line whose condition fails leaves a value such as `false` in the array; only the objects are
  // lines.
  return lines.filter((line) => typeof line === 'object');
}
