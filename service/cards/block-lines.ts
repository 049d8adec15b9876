import type { Json } from '../core/area.ts';
import { textOf } from '../core/values.ts';

export const runsText = (runs: unknown): string =>
  Array.isArray(runs) ? runs.map(({ text }: Json) => textOf(text)).join('') : '';

/** A formatted text without its formats, line by line. */
export const bodyLines = (blocks: readonly Json[]): string[] =>
  blocks.flatMap(({ runs, items }) => (Array.isArray(items) ? items.map(runsText) : [runsText(runs)]));

/** What a shown block says, line by line; nothing for pictures and links. */
export function linesOf({ type, config, text: body }: Json): string[] {
  const { items } = config as Json;
  const entries: Json[] = Array.isArray(items) ? items : [];
  if (type === 'price_list') return entries.map(({ name, price }) => `${textOf(name)}　${textOf(price)}`);
  if (type === 'schedule') return entries.map(({ date, event }) => `${textOf(date)}　${textOf(event)}`);
  if (type === 'faq') return entries.flatMap(({ q, a }) => [textOf(q), textOf(a)]);
  if (type !== 'text') return [];
  const { title, doc } = (body ?? {}) as Json;
  const said = bodyLines((doc ?? []) as Json[]);
  return textOf(title) === '' ? said : [textOf(title), ...said];
}
