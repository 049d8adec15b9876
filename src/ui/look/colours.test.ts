/*
 * Pins down which texts each colour parser accepts, and what it gives for the others.
 */
import { expect, test } from 'vitest';
import { hexToRgb, parseHexColor, parseHexColorOrInk } from './colours.ts';

test.each([
  ['#FF8800', '#ff8800'],
  [' ff8800 ', '#ff8800'],
  ['##ff8800', '#24212a'],
  ['#ff880', '#24212a'],
  ['red; color: x', '#24212a'],
  ['', '#24212a'],
])('a tag with the colour %j is drawn in %s', (text, colour) => {
  expect(parseHexColorOrInk(text)).toBe(colour);
});

// Here "#" is required, and the case of the digits is kept.
test.each([
  [' #ff8800 ', '#ff8800'],
  ['#FF880080', '#FF880080'],
  ['FF8800', undefined],
  ['#F80', undefined],
  ['#FF88001', undefined],
])('%j reads as %s', (text, colour) => {
  expect(parseHexColor(text)).toBe(colour);
});

// 00, FF and 7f are 0, 255 and 127; three digits count as no colour.
test.each([
  ['#00FF7f', [0, 255, 127]],
  ['#FFF', [0, 0, 0]],
  ['red', [0, 0, 0]],
] as const)('%j has these bytes: %j', (text, bytes) => {
  expect(hexToRgb(text)).toEqual(bytes);
});
