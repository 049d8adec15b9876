/*
 * Draws the blocks that divide a card: empty space, headings, and lines or rows of symbols. They
 * take their settings from the block and fall back to the theme or a fixed value where a setting
 * is missing or unusable. None of them reads the range or reacts to taps.
 */
import { parseHexColor, seeThrough } from '../../ui/look/colours.ts';
import { cardFontTextStyle } from '../../ui/look/text-styles.ts';
import { jsonDoubleOrNull } from '../../values/json.ts';
import { type CardTheme, displayTitleStyle } from '../model/card-theme.ts';
import type { CardBlockProps } from './block-parts.tsx';
import css from './blocks.module.css';

export function SpacerBlock({ block }: CardBlockProps) {
  // Without a usable number the space is 32 pixels high. A height of 0 is kept, and a negative one
  // becomes 0, as CSS would reject it.
  return <div style={{ height: `${Math.max(jsonDoubleOrNull(block.config.height) ?? 32, 0)}px` }} />;
}

/**
 * A theme with fonts for titles gets the display style with its letter spacing; any other uses its
 * ordinary text style in the same size.
 */
function titleStyle(theme: CardTheme) {
  const { size, fonts, letterSpacing } = theme.titles;
  if (!fonts) return theme.textStyle(size, { weight: 800, lineHeight: 1.25 });
  return displayTitleStyle(theme, size, letterSpacing);
}

/**
 * Follows the same choice as titleStyle, so that title and subtitle change their look together.
 */
const subtitleStyle = (theme: CardTheme) =>
  theme.titles.fonts
    ? cardFontTextStyle(theme.fadedColour, 11, { fonts: ['playfair'], weight: 600, letterSpacing: 3 })
    : theme.textStyle(12, { lineHeight: 1.4, colour: theme.fadedColour });

/** The heading of what follows on the card. */
export function SectionTitle({ card: { theme }, block }: CardBlockProps) {
  const isTitle = block.type === 'section_title';
  // Without a setting, "section_title" stands left and "section" in the centre. Any value other
  // than "left" centres the heading.
  const isLeft = (block.configText('align') || (isTitle ? 'left' : 'center')) === 'left';
  const subtitle = block.configText('subtitle');
  // The decorations are joined to the title without spaces between. The line beside it needs a
  // "section_title" that stands left, and is left out only when `divider` is exactly false; a
  // missing setting keeps it.
  return (
    <div class={`${css.section} ${isLeft ? css.left : ''}`}>
      <div class={css.sectionRow}>
        <h2 style={titleStyle(theme)}>
          {['deco_left', 'title', 'deco_right'].map((key) => block.configText(key)).join('')}
        </h2>
        {isTitle && isLeft && block.config.divider !== false && (
          <span class={css.sectionLine} style={{ background: seeThrough(theme.textColour, 0.22) }} />
        )}
      </div>
      {subtitle && <p style={subtitleStyle(theme)}>{subtitle}</p>}
    </div>
  );
}

/**
 * Any other width finds no entry, so no inline width is set and the stylesheet decides.
 */
const lineWidths: Readonly<Record<string, string>> = { '60': '60%', '30': '30%' };

export function DividerBlock({ card: { theme }, block }: CardBlockProps) {
  // A missing or unreadable colour becomes the theme's text colour at 30 percent, for symbols and
  // line alike.
  const colour = parseHexColor(block.configText('color')) ?? seeThrough(theme.textColour, 0.3);
  if (block.configText('line') === 'symbols') {
    return (
      <p class={css.symbols} style={theme.textStyle(14, { colour })}>
        {block.configText('symbols') || '✧'}
      </p>
    );
  }
  return <hr class={css.line} style={{ width: lineWidths[block.configText('width')], background: colour }} />;
}
