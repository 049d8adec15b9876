import { jsonIntOrNull, textOrEmpty } from './json.ts';

// Money is counted in whole cents.

/** A typed amount in yuan: 0 when empty, `undefined` when invalid. Chinese keyboards also write full-width digits. */
export function parseAmountToCents(text: string): number | undefined {
  const typed = text.trim().replace(/[０-９．]/g, (sign) => sign.normalize('NFKC'));
  if (!typed) return 0;
  const match = /^\+?(\d*)(?:\.(\d*))?$/.exec(typed);
  if (!match || !(match[1] || match[2])) return undefined;
  // Rounded by its digits: multiplied by 100, 1.005 would become 100.49999….
  const decimals = (match[2] ?? '').padEnd(3, '0');
  const cents = Number(match[1] || 0) * 100 + Number(decimals.slice(0, 2)) + (decimals[2]! >= '5' ? 1 : 0);
  return Number.isSafeInteger(cents) ? cents : undefined;
}

/** "123" or "123.45". */
export function formatCentsAsYuan(cents: unknown): string {
  const value = jsonIntOrNull(cents) ?? 0;
  return value % 100 === 0 ? String(value / 100) : (value / 100).toFixed(2);
}

/** Cents from the service as the text of an input: empty for 0. An unreadable value stays as it is. */
export function typedAmountOf(value: unknown): string {
  const cents = jsonIntOrNull(value);
  if (cents === undefined) return textOrEmpty(value);
  return cents < 1 ? '' : formatCentsAsYuan(cents);
}
