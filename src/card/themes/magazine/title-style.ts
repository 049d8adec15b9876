/*
 * Keeps the title's fonts, size and style together, so that the plain name and its knockout copy
 * match in shape.
 */
import type { CSSProperties } from 'preact';
import { cardFontTextStyle } from '../../../ui/look/text-styles.ts';

export const titleFonts = ['playfair', 'noto_serif_sc'] as const;
export const titleSize = 72;

/** How the cover writes the magazine's name. */
export const titleStyle = (colour: string): CSSProperties =>
  cardFontTextStyle(colour, titleSize, { fonts: titleFonts, letterSpacing: -2, lineHeight: 1.4 });
