/*
 * Draws a link as a pressable box with a tile, a title, a subtitle and, in the default shape, a
 * sign at the end. The theme and display_mode choose between three shapes, and a tap goes to
 * tapCardLink in each of them. isWaiting tells whether a locked contact is still to be revealed,
 * and both the sign and the subtitle depend on it.
 */
import { useAppScope } from '../../app-scope.ts';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { type IconCommands, icons, PathIcon } from '../../ui/look/icons.tsx';
import { interTextStyle } from '../../ui/look/text-styles.ts';
import { textOrEmpty } from '../../values/json.ts';
import type { CardBlock } from '../model/card-block.ts';
import { type CardTheme, themeOnLinks } from '../model/card-theme.ts';
import type { CardView } from '../model/card-view.ts';
import type { CardBlockProps } from './block-parts.tsx';
import { copiesText, tapCardLink } from './card-taps.ts';
import { CardLinkTile, linkLabel } from './link-tile.tsx';
import css from './links.module.css';

const openOutside: IconCommands = [
  'p:M14 4h6v6M20 4l-9 9',
  'p:M18 14v5a1 1 0 0 1-1 1H5a1 1 0 0 1-1-1V7a1 1 0 0 1 1-1h5',
];

/** A link on the card: it opens an address, or gives a contact to copy. */
export function LinkBlock({ card, block, isEdited }: CardBlockProps) {
  const app = useAppScope();
  if (card.isWithheld(block)) return null;
  const isPlain = card.theme.links === 'plain';
  // A plain theme overrules the owner's choice of a tile.
  const isTile = !isPlain && block.configText('display_mode') === 'tile';
  // For the texts and the sign inside a box. A plain link has no box and is drawn with the card's
  // own theme.
  const theme = themeOnLinks(card.theme);
  const shape = isPlain ? css.plain : isTile ? css.tileCard : css.card;
  // The sign is a word while a contact waits to be revealed. After that it is a drag handle in the
  // editor, and elsewhere it shows whether a tap copies or opens.
  return (
    <Pressable
      class={`${css.link} ${shape}`}
      style={isPlain ? { borderColor: card.theme.textColour } : boxOf(card.theme)}
      testId={`card-link-${block.id}`}
      onTap={() => tapCardLink(app, card, block)}
    >
      <CardLinkTile link={block} size={isPlain ? 30 : isTile ? 32 : 34} />
      <LinkTexts card={card} link={block} theme={isPlain ? card.theme : theme} />
      {!isPlain && !isTile && (
        <span class={css.sign} style={{ color: theme.fadedColour }}>
          {isWaiting(card, block) ? (
            <span style={interTextStyle(13, { weight: 800 })}>显示</span>
          ) : (
            <PathIcon size={16} commands={isEdited ? icons.dragHandle : signOf(block)} />
          )}
        </span>
      )}
    </Pressable>
  );
}

const signOf = (link: CardBlock) => (copiesText(link) ? icons.copy : openOutside);

/** Its contact has not been asked for yet. */
const isWaiting = (card: CardView, link: CardBlock) => link.isLocked && !card.unlockedContactFor(link);

/**
 * Without an outline colour there is no border. A hard shadow makes the border 2px instead of
 * 1.5px and takes the outline's colour, or that of the text when there is none.
 */
function boxOf({ cornerRadius, hasHardShadow, outlineColour, textColour }: CardTheme) {
  return {
    borderRadius: `${cornerRadius}px`,
    border: outlineColour && `${hasHardShadow ? 2 : 1.5}px solid ${outlineColour}`,
    boxShadow: hasHardShadow ? `3px 4px ${outlineColour ?? textColour}` : '0 4px 10px rgb(20 16 42 / 8%)',
  };
}

/**
 * The shape is read from the theme passed in, so a plain link must come with a theme whose links
 * are 'plain'. Such a link uses interTextStyle in place of the theme's own text style, and its
 * lines go without the clamped class.
 */
function LinkTexts({ card, link, theme }: { card: CardView; link: CardBlock; theme: CardTheme }) {
  const subtitle = subtitleOf(card, link);
  const isPlain = theme.links === 'plain';
  const { textColour: colour, fadedColour } = theme;
  const titleStyle = isPlain
    ? interTextStyle(14, { weight: 800, colour })
    : theme.textStyle(15, { weight: 800, lineHeight: 1.3 });
  const subtitleStyle = isPlain
    ? interTextStyle(11, { colour: fadedColour })
    : theme.textStyle(11, { lineHeight: 1.3, colour: fadedColour });
  return (
    <span class={css.texts}>
      <span
        class={isPlain ? undefined : css.clamped}
        style={titleStyle}
        data-testid={`card-link-title-${link.id}`}
      >
        {linkLabel(link)}
      </span>
      {subtitle && (
        <span class={isPlain ? undefined : css.clamped} style={subtitleStyle}>
          {subtitle}
        </span>
      )}
    </span>
  );
}

function subtitleOf(card: CardView, link: CardBlock): string {
  // Has to come first, because a waiting link is locked too and would otherwise get the empty
  // subtitle of a contact that isn't there yet.
  if (isWaiting(card, link)) return '显示联系方式';
  // Once unlocked, only the contact's own sub is shown. The texts of the config are not used for a
  // locked link, even when sub is empty.
  if (link.isLocked) return textOrEmpty(card.unlockedContactFor(link)?.sub);
  const texts = ['description', 'resolved_account', 'copy_value'].map((key) => link.configText(key));
  // The first text that isn't empty, in the order of the keys: with no description, the
  // resolved_account goes before the copy_value. An empty result makes LinkTexts leave the line
  // out.
  return texts.find((text) => text !== '') ?? '';
}
