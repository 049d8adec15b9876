import { roundHalfUp } from '../images/pixels/pixel-rect.ts';

/** Red, green and blue, whole numbers from 0 to 255. */
export type Rgb = readonly [red: number, green: number, blue: number];

export const toChannel = (value: number): number => roundHalfUp(Math.min(255, Math.max(0, value)));

/** "#RRGGBB". */
export const hexColorText = (colour: Rgb): string =>
  `#${colour.map((value) => toChannel(value).toString(16).padStart(2, '0').toUpperCase()).join('')}`;
