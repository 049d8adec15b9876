const ink = '#24212a';

/** The colour "#RRGGBB" or "#RRGGBBAA" as CSS takes it; nothing for any other text. */
export function parseHexColor(text: string): string | undefined {
  const colour = text.trim();
  return /^#([0-9a-f]{6})([0-9a-f]{2})?$/i.test(colour) ? colour : undefined;
}

/** A tag's colour: six digits, with or without "#"; ink for any other text. */
export function parseHexColorOrInk(text: string): string {
  const digits = text.trim().replace('#', '');
  return /^[0-9a-f]{6}$/i.test(digits) ? `#${digits.toLowerCase()}` : ink;
}

/** Text in a tag's colour on a light ground: 15 % darker. */
export function darkenColour(colour: string): string {
  return `color-mix(in srgb, ${colour} 85%, black)`;
}
