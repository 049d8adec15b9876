import type { CSSProperties } from 'preact';
import { contrastWithWhite, seeThrough } from '../../ui/look/colours.ts';
import { cardFontTextStyle, interTextStyle } from '../../ui/look/text-styles.ts';
import { type CardColours, type CardLook, cardLookOf, handwritingFonts } from './card-look.ts';

interface CardTextOptions {
  readonly lineHeight?: number;
  readonly colour?: string;
  readonly weight?: number;
}

type CardThemeFields = Omit<CardLook, 'colours'> & CardColours;

/** A look in the colours of one card. */
export interface CardTheme extends CardThemeFields {
  /** A text in the theme's font and colour. */
  textStyle(size: number, options?: CardTextOptions): CSSProperties;
}

function cardTheme(fields: CardThemeFields): CardTheme {
  return {
    ...fields,
    textStyle: (size, { lineHeight = 1.6, colour = fields.textColour, weight = 400 } = {}) =>
      fields.isHandwritten
        ? cardFontTextStyle(colour, size, { fonts: handwritingFonts, lineHeight, weight })
        : interTextStyle(size, { lineHeight, colour, weight }),
  };
}

/** A title in the look's own display fonts. */
export const displayTitleStyle = (theme: CardTheme, size: number, letterSpacing?: number): CSSProperties => ({
  ...cardFontTextStyle(theme.textColour, size, {
    fonts: theme.titles.fonts,
    lineHeight: 1.05,
    letterSpacing,
  }),
  // In so low a line a browser sets the letters deeper than their font wants it: a "y" would reach into the next one.
  translate: '0 -0.11em',
});

const night = '#172033';
const daylight = '#F8FAFC';
const white = '#FFFFFF';

/** The card's own settings, which count in looks without colours of their own. */
interface CardSettings {
  readonly isDark: boolean;
  readonly textColour: string | undefined;
  readonly opacity: number;
}

export function themeOf(layoutKey: string, settings: CardSettings): CardTheme {
  const { colours, ...look } = cardLookOf(layoutKey);
  return cardTheme({ ...look, ...(colours ?? chosenColours(look, settings)) });
}

function chosenColours(
  { hasHardShadow }: Pick<CardLook, 'hasHardShadow'>,
  { isDark, textColour = isDark ? daylight : night, opacity }: CardSettings,
): CardColours {
  return {
    textColour,
    fadedColour: seeThrough(textColour, 0.72),
    surfaceColour: white,
    surfaceOpacity: opacity,
    outlineColour: hasHardShadow ? textColour : undefined,
    buttonColour: isDark ? daylight : night,
    buttonTextColour: isDark ? night : white,
  };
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

/** For boxed blocks. Their white ground may be too transparent to count as white. */
export const themeOnSurface = (theme: CardTheme): CardTheme =>
  theme.surfaceOpacity > 0.45 && theme.surfaceColour === white ? themeOnWhite(theme) : theme;
