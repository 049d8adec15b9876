import type { CSSProperties } from 'preact';
import { contrastWithWhite, seeThrough } from '../../ui/look/colours.ts';
import { cardFontTextStyle, interTextStyle } from '../../ui/look/text-styles.ts';

interface CardThemeFields {
  readonly key: string;
  readonly textColour: string;
  /** For what stands back. */
  readonly fadedColour: string;
  /** The ground of boxed blocks, and how much of it is seen: 0 to 1. */
  readonly surfaceColour: string;
  readonly surfaceOpacity: number;
  readonly outlineColour?: string;
  /** A sharp shadow in the outline's colour in place of the soft one. */
  readonly hasHardShadow: boolean;
  readonly cornerRadius: number;
  readonly isHandwritten: boolean;
  /** Titles are set in the look's own display fonts. */
  readonly hasThemedTitles: boolean;
  readonly buttonColour: string;
  readonly buttonTextColour: string;
}

interface CardTextOptions {
  readonly lineHeight?: number;
  readonly colour?: string;
  readonly weight?: number;
}

/** How a card's texts and blocks look. */
export interface CardTheme extends CardThemeFields {
  /** A text in the theme's font and colour. */
  textStyle(size: number, options?: CardTextOptions): CSSProperties;
}

export const handwritingFonts = ['lxgw_wenkai', 'klee_one'] as const;

function cardTheme(fields: CardThemeFields): CardTheme {
  return {
    ...fields,
    textStyle: (size, { lineHeight = 1.6, colour = fields.textColour, weight = 400 } = {}) =>
      fields.isHandwritten
        ? cardFontTextStyle(colour, size, { fonts: handwritingFonts, lineHeight, weight })
        : interTextStyle(size, { lineHeight, colour, weight }),
  };
}

const titleFonts: Readonly<Record<string, readonly string[]>> = {
  ticket: ['noto_serif_sc'],
  magazine: ['playfair', 'noto_serif_sc'],
};

/** A title in the look's own display fonts. */
export const displayTitleStyle = (theme: CardTheme, size: number, letterSpacing?: number): CSSProperties => ({
  ...cardFontTextStyle(theme.textColour, size, {
    fonts: titleFonts[theme.key],
    lineHeight: 1.05,
    letterSpacing,
  }),
  // In so low a line a browser sets the letters deeper than their font wants it: a "y" would reach into the next one.
  translate: '0 -0.11em',
});

const plain = {
  surfaceColour: '#FFFFFF',
  hasHardShadow: false,
  isHandwritten: false,
  hasThemedTitles: false,
};

/** These looks have their own colours, whatever the card says. */
const fixedThemes = new Map(
  [
    cardTheme({
      ...plain,
      key: 'ticket',
      textColour: '#2B1F66',
      fadedColour: '#5A4F8A',
      surfaceOpacity: 1,
      outlineColour: '#2B1F66',
      cornerRadius: 10,
      hasThemedTitles: true,
      buttonColour: '#2B1F66',
      buttonTextColour: '#F4F0FF',
    }),
    cardTheme({
      ...plain,
      key: 'journal',
      textColour: '#4A3B28',
      fadedColour: '#7A6A55',
      surfaceOpacity: 0.78,
      cornerRadius: 14,
      isHandwritten: true,
      buttonColour: '#3B2B1A',
      buttonTextColour: '#FFFBF2',
    }),
    cardTheme({
      ...plain,
      key: 'magazine',
      textColour: '#24212A',
      fadedColour: '#8B8994',
      surfaceOpacity: 0,
      cornerRadius: 0,
      hasThemedTitles: true,
      buttonColour: '#FFFFFF',
      buttonTextColour: '#24212A',
    }),
    cardTheme({
      ...plain,
      key: 'polaroid',
      textColour: '#3B2F22',
      fadedColour: '#6B5B48',
      surfaceColour: '#FFE883',
      surfaceOpacity: 1,
      cornerRadius: 12,
      isHandwritten: true,
      buttonColour: '#3B2F22',
      buttonTextColour: '#FFFBF2',
    }),
  ].map((theme) => [theme.key, theme]),
);

const night = '#172033';
const daylight = '#F8FAFC';

/** How the card's own settings change the looks that let them. */
interface CardColours {
  readonly isDark: boolean;
  readonly textColour: string | undefined;
  readonly opacity: number;
}

export function themeOf(layoutKey: string, { isDark, textColour, opacity }: CardColours): CardTheme {
  const fixed = fixedThemes.get(layoutKey);
  if (fixed) return fixed;
  const text = textColour ?? (isDark ? daylight : night);
  const isPortfolio = layoutKey === 'portfolio';
  return cardTheme({
    ...plain,
    key: layoutKey,
    textColour: text,
    fadedColour: seeThrough(text, 0.72),
    surfaceOpacity: opacity,
    outlineColour: isPortfolio ? undefined : text,
    hasHardShadow: !isPortfolio,
    cornerRadius: isPortfolio ? 14 : 16,
    buttonColour: isDark ? daylight : night,
    buttonTextColour: isDark ? night : '#FFFFFF',
  });
}

/**
 * The same look for what stands on white, where a dark card's light texts can't be read. A colour that the owner
 * chose stays as long as it can be made out.
 */
export function themeOnWhite(theme: CardTheme, leastContrast = 3): CardTheme {
  if (contrastWithWhite(theme.textColour) >= leastContrast) return theme;
  return cardTheme({ ...theme, textColour: night, fadedColour: seeThrough(night, 0.72) });
}

export const themeOnLinks = (theme: CardTheme): CardTheme => themeOnWhite(theme, 4.5);

/** For boxed blocks. Their ground may let so much through that it is no white any more. */
export const themeOnSurface = (theme: CardTheme): CardTheme =>
  theme.surfaceOpacity > 0.45 && theme.surfaceColour === plain.surfaceColour ? themeOnWhite(theme) : theme;
