/*
 * Draws the parts that a card's header is put together from: the avatar, the icons of the owner's
 * links, the pills and the follow button. Sizes and alignment come from the caller, while colours
 * and fonts come from the card's theme. Taps are handed to card-taps, so an icon behaves like the
 * same link drawn as a block, except that its message can show the contact. The icons and the
 * follow button read the card's current state whenever they are drawn.
 */
import { useAppScope } from '../../app-scope.ts';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { cardFontTextStyle, interTextStyle } from '../../ui/look/text-styles.ts';
import { MediaImageView } from '../../ui/pictures/images.tsx';
import { asJsonMap, textOrEmpty } from '../../values/json.ts';
import { handwritingFonts } from '../model/card-look.ts';
import { type CardTheme, themeOnWhite } from '../model/card-theme.ts';
import type { CardView } from '../model/card-view.ts';
import { cardOwnerAvatarUrl, cardOwnerInitial } from '../model/read-card.ts';
import css from './card-header-parts.module.css';
import { followCardOwner, tapCardSign } from './card-taps.ts';
import { CardLinkTile, linkLabel } from './link-tile.tsx';

interface CardAvatarProps {
  readonly card: CardView;
  readonly size: number;
  /** Given by the card's look. Without it the avatar has the shape that the owner chose. */
  readonly cornerRadius?: number;
  /** On a white ring with a shadow. */
  readonly isFramed?: boolean;
}

export function CardAvatar({ card, size, cornerRadius, isFramed = false }: CardAvatarProps) {
  // A given radius of 0 counts too, as only a missing one falls back to the owner's shape.
  const radius = cornerRadius ?? radiusOf(textOrEmpty(asJsonMap(card.header.avatar).shape), size);
  const link = cardOwnerAvatarUrl(card);
  // Used in two ways: as the face itself when the owner has no picture, and as the placeholder
  // passed to the picture otherwise. The letter grows with the avatar: at size 80 it is 32 pixels.
  const initial = (
    <span class={css.initial} style={interTextStyle(size * 0.4, { weight: 800, colour: '#5A4F8A' })}>
      {cardOwnerInitial(card)}
    </span>
  );
  return (
    <span
      class={`${css.avatar} ${isFramed ? css.framed : ''}`}
      style={{ borderRadius: `${radius + 3}px` }}
      data-testid="card-avatar"
    >
      <span class={css.face} style={{ width: `${size}px`, height: `${size}px`, borderRadius: `${radius}px` }}>
        {link ? <MediaImageView link={link} width={size} height={size} placeholder={initial} /> : initial}
      </span>
    </span>
  );
}

/**
 * For a size of 100, "square" gives 8, "rounded" 22, and any other text, an empty one included,
 * 50, which is a circle. The 8 doesn't grow with the size.
 */
function radiusOf(shape: string, size: number): number {
  if (shape === 'square') return 8;
  return shape === 'rounded' ? size * 0.22 : size / 2;
}

type Align = 'start' | 'center';

interface CardSocialRowProps {
  readonly card: CardView;
  readonly size: number;
  readonly align: Align;
}

/** The round icons of the owner's links. */
export function CardSocialRow({ card, size, align }: CardSocialRowProps) {
  const app = useAppScope();
  // Contacts that the service keeps back are dropped before the check for an empty row, so a card
  // with no others gets no row at all. A hidden contact that hasn't been asked for yet keeps its
  // icon, since the tap on it is what loads it.
  const links = card.socials.filter((link) => !card.isWithheld(link));
  if (links.length === 0) return null;
  return (
    <div class={css.socials} style={{ justifyContent: align }}>
      {links.map((link, index) => (
        <Pressable
          key={index}
          class={css.social!}
          label={linkLabel(link) || '链接'}
          testId={`card-social-${link.id}`}
          onTap={() => tapCardSign(app, card, link)}
        >
          <CardLinkTile link={link} size={size} />
        </Pressable>
      ))}
    </div>
  );
}

interface CardPillListProps {
  readonly texts: readonly string[];
  readonly theme: CardTheme;
  readonly align: Align;
  /** The colour of the pills; white by default. */
  readonly colour?: string;
}

/** Short texts, each in a pill of its own. */
export function CardPillList({ texts, theme, align, colour }: CardPillListProps) {
  if (texts.length === 0) return null;
  // Without a colour of their own the pills are white, so the text colour has to be one that suits
  // white and not the card's ground.
  const { textColour } = colour ? theme : themeOnWhite(theme);
  const look = { weight: 700, lineHeight: 1.4 };
  const style = theme.isHandwritten
    ? cardFontTextStyle(textColour, 12, { ...look, fonts: handwritingFonts })
    : interTextStyle(12, { ...look, colour: textColour });
  return (
    <ul class={css.pills} style={{ justifyContent: align }}>
      {texts.map((text, index) => (
        <li key={index} class={css.pill} style={{ ...style, background: colour }}>
          {text}
        </li>
      ))}
    </ul>
  );
}

/** The owner sees it too, but can't follow themselves. */
export function FollowButton({ card }: { card: CardView }) {
  const app = useAppScope();
  const { buttonColour, buttonTextColour } = card.theme;
  // Only a literal true shows the button; a missing value hides it.
  if (card.followMap.visible !== true) return null;
  // A state that isn't known yet counts as not following.
  const isFollowing = card.follow.isFollowing.value === true;
  // The two states swap colours: filled while the visitor doesn't follow, outlined once they do.
  // The border keeps the button colour in both.
  const style = {
    ...interTextStyle(14, { weight: 800, colour: isFollowing ? buttonColour : buttonTextColour }),
    borderColor: buttonColour,
    backgroundColor: isFollowing ? undefined : buttonColour,
  };
  // For the owner the tap does nothing, though the button looks the same. The promise can be
  // dropped because followCardOwner reports failures itself.
  const follow = () => {
    if (card.followMap.own !== true) void followCardOwner(app, card);
  };
  return (
    <Pressable class={css.follow!} style={style} testId="card-follow" onTap={follow}>
      {isFollowing ? '已关注' : '关注'}
    </Pressable>
  );
}
