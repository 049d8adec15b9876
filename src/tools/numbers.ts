import { roundHalfUp } from '../images/pixels/pixel-rect.ts';
import { jsonDoubleOrNull } from '../values/json.ts';

/**
 * A number as people type it; nothing for any other text. Chinese keyboards write wide digits, several kinds of
 * minus, and "。" where the point is meant.
 */
export function typedNumber(text: string): number | undefined {
  const plain = text.normalize('NFKC').replace(/[−–—]/, '-').replace('。', '.');
  const number = jsonDoubleOrNull(plain);
  return Number.isFinite(number) ? number : undefined;
}

/** The number with at most `decimals` decimals, halves rounded up; a dash for `NaN`. */
export function formatDecimal(decimals: number, value: number): string {
  const factor = 10 ** decimals;
  return Number.isFinite(value) ? String(roundHalfUp(value * factor) / factor) : '—';
}
