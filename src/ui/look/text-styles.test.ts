/*
 * Pins the edges of the line-height band and follows one card style through the registration of
 * its font.
 */
import { expect, test } from 'vitest';
import { cardFontRegistry, cardFontTextStyle, lineHeightForFontSize } from './text-styles.ts';

// The band round 14 px is open: 13.25 and 14.75 are exactly 0.75 away and fall outside.
test.each([
  [13.25, 1.3],
  [13.3, 1.37],
  [14.7, 1.37],
  [14.75, 1.3],
])('a label of %s px has the line height %s', (size, lineHeight) => {
  expect(lineHeightForFontSize(size)).toBe(lineHeight);
});

test('card text is a serif until its font has been registered', () => {
  // A function, because each call reads the registry anew.
  const style = () => cardFontTextStyle('#000', 12, { fonts: ['playfair', 'noto_serif_sc'], weight: 800 });
  expect(style().fontFamily).toBe('serif, "Noto Serif CJK SC", "Noto Sans CJK SC"');
  expect(style().fontVariationSettings).toBeUndefined();

  cardFontRegistry.register('noto_serif_sc', ['card-noto-1', 'card-noto-2']);
  expect(style().fontFamily).toMatch(/^"card-noto-1", "card-noto-2", serif/);
  // The first font asked for decides, whether or not it has arrived.
  expect(style().fontVariationSettings).toBe('"wght" 800');
});
