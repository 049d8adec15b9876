/**
 * A typed count: `null` while nothing is typed, and nothing for a text that is no plain whole number. "4-6" or "10天"
 * must not pass for an empty field. Chinese keyboards write wide digits.
 */
export function parseCount(text: string): number | null | undefined {
  const typed = text.trim();
  if (!typed) return null;
  return /^[\d０-９]+$/.test(typed) ? Number(typed.normalize('NFKC')) : undefined;
}

export const notACount = '只能填整数。';
