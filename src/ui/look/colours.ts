const ink = '#24212a';
/** The token --night, for the phone's own bar. */
export const night = '#16121c';

/** The trimmed colour, if it is "#RRGGBB" or "#RRGGBBAA"; `undefined` for any other text. */
export function parseHexColor(text: string): string | undefined {
  const colour = text.trim();
  return /^#([0-9a-f]{6})([0-9a-f]{2})?$/i.test(colour) ? colour : undefined;
}

/** The bytes for red, green and blue of a text with six digits; black for any other. An alpha is not read. */
export function hexToRgb(text: string): readonly [red: number, green: number, blue: number] {
  const digits = text.replaceAll('#', '');
  const value = /^[0-9a-f]{6}$/i.test(digits) ? Number.parseInt(digits, 16) : 0;
  return [value >> 16, (value >> 8) & 255, value & 255];
}

/** The same as a CSS colour. */
export const opaqueColour = (text: string): string => `rgb(${hexToRgb(text).join(' ')})`;

/** A tag's colour: six digits, with or without "#"; ink for any other text. */
export function parseHexColorOrInk(text: string): string {
  const digits = text.trim().replace('#', '');
  return /^[0-9a-f]{6}$/i.test(digits) ? `#${digits.toLowerCase()}` : ink;
}

/** The colour with an opacity of `share`, from 0 to 1. */
export const seeThrough = (colour: string, share: number): string =>
  `color-mix(in srgb, ${colour} ${share * 100}%, transparent)`;

/** The contrast of "#RRGGBB" or "#RRGGBBAA" to white, from 1 to 21. */
export function contrastWithWhite(colour: string): number {
  const [red = 0, green = 0, blue = 0, alpha = 1] = (colour.match(/[0-9a-f]{2}/gi) ?? []).map(
    (digits) => Number.parseInt(digits, 16) / 255,
  );
  const light = (channel: number) => {
    const shown = channel * alpha + 1 - alpha;
    return shown <= 0.03928 ? shown / 12.92 : ((shown + 0.055) / 1.055) ** 2.4;
  };
  return 1.05 / (0.2126 * light(red) + 0.7152 * light(green) + 0.0722 * light(blue) + 0.05);
}

/** Text in a tag's colour on a light ground: 15 % darker. */
export function darkenColour(colour: string): string {
  return `color-mix(in srgb, ${colour} 85%, black)`;
}
