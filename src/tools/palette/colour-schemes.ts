/*
 * Builds sets of matching colours by turning the hue of a base colour while saturation and
 * lightness stay as they are. A colour is taken apart into hue, saturation and lightness, gets the
 * degrees of a scheme added, and is put together again as channels. The base goes into its sets
 * unconverted, so rounding cannot change it.
 */
import { type Rgb, toChannel } from '../../images/pixels/rgb.ts';

/**
 * Hue is in degrees and may leave 0 to 360 after a turn; the other two run from 0 to 1.
 */
type Hsl = readonly [hue: number, saturation: number, lightness: number];

function rgbToHsl(colour: Rgb): Hsl {
  const [red, green, blue] = colour.map((channel) => channel / 255) as unknown as Rgb;
  const most = Math.max(red, green, blue);
  const least = Math.min(red, green, blue);
  const lightness = (most + least) / 2;
  const range = most - least;
  // A grey has no hue, and dividing by a `range` of 0 below would give `NaN`.
  if (range === 0) return [0, 0, lightness];
  const saturation = range / (lightness > 0.5 ? 2 - most - least : most + least);
  const sixth =
    most === red
      ? (green - blue) / range + (green < blue ? 6 : 0)
      : most === green
        ? (blue - red) / range + 2
        : (red - green) / range + 4;
  return [sixth * 60, saturation, lightness];
}

function hslToRgb([hue, saturation, lightness]: Hsl): Rgb {
  const q = lightness < 0.5 ? lightness * (1 + saturation) : lightness + saturation - lightness * saturation;
  const p = 2 * lightness - q;
  // `%` keeps the sign in JavaScript, hence the second round: -30 stays -30, plus 360 is 330, and
  // the result is 330 / 360 of a turn.
  const turned = (((hue % 360) + 360) % 360) / 360;
  const channel = (turn: number) => {
    // Not `%`: its rounding errors would turn some halves the wrong way.
    const sum = turned + turn;
    const x = sum < 0 ? sum + 1 : sum > 1 ? sum - 1 : sum;
    if (x < 1 / 6) return toChannel((p + (q - p) * 6 * x) * 255);
    if (x < 1 / 2) return toChannel(q * 255);
    return toChannel((x < 2 / 3 ? p + (q - p) * (2 / 3 - x) * 6 : p) * 255);
  };
  return [channel(1 / 3), channel(0), channel(-1 / 3)];
}

function rotateHue(colour: Rgb, degrees: number): Rgb {
  const [hue, saturation, lightness] = rgbToHsl(colour);
  return hslToRgb([hue + degrees, saturation, lightness]);
}

const schemes = [
  ['近邻色', [-30, 30]],
  ['互补色', [180]],
  ['三角色', [120, 240]],
] as const;

/** Sets of colours that go with this one; each set begins with it. */
export const colourSchemes = (base: Rgb) =>
  schemes.map(([title, turns]) => ({
    title,
    colours: [base, ...turns.map((degrees) => rotateHue(base, degrees))],
  }));
