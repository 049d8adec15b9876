import { roundHalfUp } from './pixel-rect.ts';

/** Red, green and blue, whole numbers from 0 to 255. */
export type Rgb = readonly [red: number, green: number, blue: number];

export const toChannel = (value: number): number => roundHalfUp(Math.min(255, Math.max(0, value)));

/** "#RRGGBB", or "#RRGGBBAA" where a fourth channel tells how far the colour covers what lies below. */
export const hexColorText = (channels: readonly number[]): string =>
  `#${channels.map((value) => toChannel(value).toString(16).padStart(2, '0').toUpperCase()).join('')}`;
