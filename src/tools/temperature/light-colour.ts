import { type Rgb, toChannel } from '../../images/pixels/rgb.ts';

/** The colour of a light, by the usual curves for a glowing body. */
export function kelvinToRgb(kelvin: number): Rgb {
  const known = Number.isFinite(kelvin) && kelvin !== 0 ? kelvin : 6500;
  const t = Math.min(40_000, Math.max(1000, known)) / 100;
  const red = t <= 66 ? 255 : 329.698727446 * (t - 60) ** -0.1332047592;
  const green =
    t <= 66 ? 99.4708025861 * Math.log(t) - 161.1195681661 : 288.1221695283 * (t - 60) ** -0.0755148492;
  const blue = t >= 66 ? 255 : t <= 19 ? 0 : 138.5177312231 * Math.log(t - 10) - 305.0447927307;
  return [toChannel(red), toChannel(green), toChannel(blue)];
}

/** The colour behind a filter of that strength: above 0 it is green, below 0 magenta. */
export function applyCcTint([red, green, blue]: Rgb, cc: number): Rgb {
  const share = 10 ** (-Math.abs(cc) / 100);
  const sides = cc > 0 ? share : 1;
  const tinted = [red * sides, cc < 0 ? green * share : green, blue * sides] as const;
  const brightest = Math.max(...tinted) || 1;
  const fill = (channel: number) => toChannel((channel * 255) / brightest);
  return [fill(tinted[0]), fill(tinted[1]), fill(tinted[2])];
}
