/*
 * Draws the mark of a link and supplies its label and colour. CardLinkTile sets the size and the
 * ground, and Sign fills it with the first thing available: drawn paths, then an image, then a
 * character of the label. Both look up the icon by the link's platform through iconOf, so they
 * agree on which one it is.
 */
import { firstCharacters } from '../../ui/inputs/characters.ts';
import { parseHexColor } from '../../ui/look/colours.ts';
import { GlyphPainter } from '../../ui/look/icons.tsx';
import { interTextStyle } from '../../ui/look/text-styles.ts';
import { MediaImageView } from '../../ui/pictures/images.tsx';
import type { CardBlock } from '../model/card-block.ts';
import { platformIcons } from '../service/platform-icons.ts';
import css from './links.module.css';

/** What a link is called: by its owner, else by its platform. */
export const linkLabel = (link: CardBlock): string =>
  link.configText('label') || link.configText('platform_label');

/** The owner's colour of a link. */
export const linkAccent = (link: CardBlock): string => parseHexColor(link.configText('accent')) ?? '#64748B';

/** The round icon of a link's platform, or the first character of its label while there is none. */
export function CardLinkTile({ link, size }: { link: CardBlock; size: number }) {
  // An official icon gets no ground behind it. A link without an icon counts as not official, so
  // its character stands on the accent colour.
  const isOfficial = iconOf(link)?.source === 'official';
  return (
    <span
      class={css.tile}
      style={{
        width: `${size}px`,
        height: `${size}px`,
        background: isOfficial ? undefined : linkAccent(link),
      }}
    >
      <Sign link={link} size={size} />
    </span>
  );
}

const iconOf = (link: CardBlock) => platformIcons.icons.value.get(link.configText('platform'));

function Sign({ link, size }: { link: CardBlock; size: number }) {
  const icon = iconOf(link);
  if (icon && icon.paths.length > 0) {
    // An official icon fills the tile, while others leave a margin: in a tile of 36 they are 20px
    // wide.
    const side = `${icon.source === 'official' ? size : (size * 5) / 9}px`;
    return (
      <span
        class={css.glyph}
        style={{ width: side, height: side }}
        data-testid={`card-glyph-${link.configText('platform')}`}
      >
        <GlyphPainter glyph={icon} colour={icon.tint === 'white' ? '#FFFFFF' : undefined} />
      </span>
    );
  }
  // Reached only when the icon has no paths to draw.
  if (icon?.url) return <MediaImageView link={icon.url} width={size} height={size} />;
  // An empty label gives no character, so an arrow takes its place. Readers skip the sign, which
  // would only repeat a piece of the label.
  return (
    <span aria-hidden="true" style={interTextStyle(size * 0.42, { weight: 800, lineHeight: 1 })}>
      {firstCharacters(linkLabel(link), 1) || '↗'}
    </span>
  );
}
