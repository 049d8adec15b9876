/*
 * Checks whether gradients count as dark or light and how dense a veil they get.
 */
import { expect, test } from 'vitest';
import { groundOfGradient } from './grounds.ts';

const light = '#F0E0D0';
const dark = '#101820';
test.each([
  ['dark', [dark, dark], '', true, 0],
  ['light', [light, '#FFFFFF'], '', false, 0],
  ['from light to dark', [light, dark], '', true, 0.5],
  ['mostly light', [light, light, light, dark], '', false, 0.5],
  ['from light to dark under dark texts', [light, dark], '#172033', false, 0.55],
  ['light under dark texts', [light, '#FFFFFF'], '#172033', false, 0],
])('a gradient that is %s is covered as much as texts on it need', (_, colours, text, isDark, veil) => {
  const stops = colours.map((color, index) => ({ color, pos: (index * 100) / (colours.length - 1) }));
  const ground = groundOfGradient({ stops }, text);
  // Veils are compared in steps of 0.05. From light to dark, the grey at the 98% share is 222, so
  // 1 - 115 / 222 = 0.48 becomes 0.5.
  expect([ground.isDark, Math.round(ground.veil * 20) / 20]).toEqual([isDark, veil]);
});
