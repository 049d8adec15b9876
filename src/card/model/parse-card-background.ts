/*
 * Turns a CSS background into a list of layers: solid colours, linear gradients and dots. The text
 * is cut at its outer commas, and each piece is tried as a colour, then as a linear gradient, then
 * as dots. A piece that fits none is dropped, and the rest keep their order.
 */
import { hexColorText } from '../../images/pixels/rgb.ts';
import type { CardBackgroundLayer } from './card-background.ts';

// Templates describe their background as CSS. The app doesn't trust it: it is parsed into colours and
// numbers, and never used as CSS itself. What can't be parsed gives no layer.

/** The pieces between the commas that stand in no parentheses. */
export function splitTopLevelCommas(text: string): string[] {
  const pieces = [''];
  let depth = 0;
  for (const sign of text) {
    if (sign === '(') depth++;
    if (sign === ')') depth--;
    // The commas in `rgba(0, 0, 0, 0.5)` are met at depth 1 and stay in the piece.
    if (sign === ',' && depth === 0) pieces.push('');
    else pieces[pieces.length - 1] += sign;
  }
  return pieces.map((piece) => piece.trim()).filter((piece) => piece !== '');
}

/** What stands in the call's parentheses and after them. */
export function readCssFunction(
  text: string,
  name: string,
): readonly [inside: string, rest: string] | undefined {
  if (!text.startsWith(`${name}(`)) return undefined;
  let depth = 0;
  // Starts on the call's own opening parenthesis, so depth is 1 from the first step and the `)`
  // met at depth 1 is the one that closes the call.
  for (let place = name.length; place < text.length; place++) {
    if (text[place] === '(') depth++;
    if (text[place] !== ')') continue;
    if (depth === 1) return [text.slice(name.length + 1, place), text.slice(place + 1).trim()];
    depth--;
  }
  return undefined;
}

/**
 * The patterns that cut out numbers also let "1.2.3" through. It is refused here, as is an empty
 * text, which `Number` would turn into 0.
 */
const decimal = (text: string): number | undefined =>
  /^-?(\d+\.?\d*|\.\d+)$/.test(text) ? Number(text) : undefined;

export function cssColorToHex(text: string): string | undefined {
  const colour = text.trim();
  if (/^#[0-9A-Fa-f]{6}$/.test(colour)) return colour.toUpperCase();
  if (colour === 'transparent') return '#00000000';
  const parts = /^rgba\(\s*(\d+)\s*,\s*(\d+)\s*,\s*(\d+)\s*,\s*([0-9.]+)\s*\)$/.exec(colour);
  const alpha = decimal(parts?.[4] ?? '');
  if (!parts || alpha === undefined) return undefined;
  return hexColorText([...parts.slice(1, 4).map(Number), alpha * 255]);
}

export const parseCardBackground = (text: string): CardBackgroundLayer[] =>
  splitTopLevelCommas(text)
    .map(readLayer)
    .filter((layer) => layer !== undefined);

function readLayer(piece: string): CardBackgroundLayer | undefined {
  const words = piece.replace(/\s+(fixed|scroll)$/, '');
  const color = cssColorToHex(words);
  if (color) return { type: 'solid', color };
  const gradient = readCssFunction(words, 'linear-gradient');
  if (gradient) return readLinear(gradient[0]);
  const dots = readCssFunction(words, 'radial-gradient');
  return dots && readDots(...dots);
}

function readLinear(inside: string): CardBackgroundLayer | undefined {
  const words = splitTopLevelCommas(inside);
  const hasAngle = /^-?\d+(\.\d+)?deg$/.test(words[0] ?? '');
  // `shift` takes the angle out of the list, so that index and length below count stops alone.
  // Without an angle a CSS gradient runs downwards, which is 180.
  const angle = hasAngle ? Number(words.shift()!.slice(0, -3)) : 180;
  const stops: { color: string; pos: number }[] = [];
  for (const [index, word] of words.entries()) {
    const [, colour = '', written] =
      /^(#[0-9A-Fa-f]{6}|rgba\([^)]*\)|transparent)(?:\s+(-?[0-9.]+)%)?$/.exec(word) ?? [];
    const color = cssColorToHex(colour);
    // Three stops lie at 0, 50 and 100. A single one is set to 0, as the division would be by 0.
    const usual = words.length === 1 ? 0 : (index * 100) / (words.length - 1);
    const pos = written === undefined ? usual : decimal(written);
    // One unreadable stop gives up the whole gradient, since leaving it out would change the
    // picture.
    if (!color || pos === undefined) return undefined;
    stops.push({ color, pos });
  }
  const [first] = stops;
  if (!first) return undefined;
  if (stops.every(({ color }) => color === first.color)) return { type: 'solid', color: first.color };
  return { type: 'linear', angle, stops };
}

function readDots(inside: string, rest: string): CardBackgroundLayer | undefined {
  const [, colour, size] =
    /^(#[0-9A-Fa-f]{6})\s+([0-9.]+)px/.exec(splitTopLevelCommas(inside)[0] ?? '') ?? [];
  const radius = decimal(size ?? '');
  // The spacing is the first length after the slash: 18 for `0 0 / 18px 18px`, and 16 when none is
  // found.
  const spacing = decimal(/\/\s*([0-9.]+)px/.exec(rest)?.[1] ?? '16');
  if (!colour || radius === undefined || spacing === undefined) return undefined;
  return { type: 'dots', color: colour.toUpperCase(), radius, spacing };
}
