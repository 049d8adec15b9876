import type { Json } from '../core/area.ts';
import { wholeOf } from '../core/read-fields.ts';

const rowsPerPage = 20;

/** The newest records first, from the cursor on: the id of the last one that the caller has. */
export function pageOf(records: readonly { readonly id: number }[], query: URLSearchParams): Json {
  const before = wholeOf(query.get('before')) ?? Infinity;
  const older = records.filter(({ id }) => id < before).toReversed();
  const items = older.slice(0, rowsPerPage);
  return { items, ...(older.length > items.length && { next_cursor: items.at(-1)?.id }) };
}
