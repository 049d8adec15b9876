/*
 * Checks the palette search on small made-up pictures, and the schemes on a pure red and a grey.
 * Pictures are described as areas, turned into raw bytes, and the found colours are compared as
 * hex texts, order included.
 */
import { expect, test } from 'vitest';
import { hexColorText, type Rgb } from '../../images/pixels/rgb.ts';
import { colourSchemes } from './colour-schemes.ts';
import { extractPalette } from './extract-palette.ts';

type Area = readonly [count: number, ...rgba: number[]];
const coloursOf = (...areas: Area[]) =>
  extractPalette(
    new Uint8ClampedArray(
      areas.flatMap(([count, ...rgba]) => Array.from({ length: count }, () => rgba).flat()),
    ),
  ).map(hexColorText);

// Equal areas keep the order of the cuts, because the sort is stable: blue pixels have the lower
// red value, so their half comes first. The two greys differ by 1 + 1 + 0 = 2, less than 3, and
// the first one found gives its colour to both.
test.each<[string, Area[], string[]]>([
  ['one colour', [[9, 18, 171, 255, 255]], ['#12ABFF']],
  [
    'the larger area first',
    [
      [9, 255, 0, 0, 255],
      [4, 0, 0, 255, 255],
    ],
    ['#FF0000', '#0000FF'],
  ],
  [
    'equal areas',
    [
      [4, 255, 0, 0, 255],
      [4, 0, 0, 255, 255],
    ],
    ['#0000FF', '#FF0000'],
  ],
  [
    'colours that nobody can tell apart',
    [
      [4, 90, 90, 90, 255],
      [5, 91, 91, 90, 255],
    ],
    ['#5A5A5A'],
  ],
  [
    'half transparent',
    [
      [4, 255, 0, 0, 127],
      [2, 0, 255, 0, 128],
    ],
    ['#00FF00'],
  ],
  ['nothing to be seen', [[4, 255, 0, 0, 0]], []],
])('%s', (_, areas, colours) => {
  expect(coloursOf(...areas)).toEqual(colours);
});

test('many shades come down to five, each the middle of its own', () => {
  // The groups hold 300, 297, 294, 291 and 288 pixels, which fixes their order.
  const shades = [10, 70, 130, 190, 250].flatMap((green, place) =>
    [-2, 0, 2].map((more): Area => [100 - place, 0, green + more, 0, 255]),
  );
  expect(coloursOf(...shades)).toEqual(['#000A00', '#004600', '#008200', '#00BE00', '#00FA00']);
});

test('schemes turn the hue alone', () => {
  const schemes = (colour: Rgb) => colourSchemes(colour).map(({ colours }) => colours.map(hexColorText));
  expect(schemes([255, 0, 0])).toEqual([
    ['#FF0000', '#FF0080', '#FF8000'],
    ['#FF0000', '#00FFFF'],
    ['#FF0000', '#00FF00', '#0000FF'],
  ]);
  // Saturation 0 makes the hue meaningless, so a turned grey is the same grey.
  expect(new Set(schemes([119, 119, 119]).flat())).toEqual(new Set(['#777777']));
});
