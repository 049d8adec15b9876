/**
 * A typed count: `null` for an empty field, `undefined` for anything but a whole number, such as "4-6" or "10天".
 * Chinese keyboards also write full-width digits.
 */
export function parseCount(text: string): number | null | undefined {
  const typed = text.trim();
  if (!typed) return null;
  return /^[\d０-９]+$/.test(typed) ? Number(typed.normalize('NFKC')) : undefined;
}

export const notACount = '只能填整数。';
