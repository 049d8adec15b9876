import { createHash } from 'node:crypto';
import { badRequest } from '../core/area.ts';
import { wholeOf } from '../core/read-fields.ts';
import type { Work } from './work.ts';

/** A work and its place in a list; the smaller one comes first. */
export type Placed = readonly [place: number, work: Work];

export interface WorkPage {
  readonly works: readonly Work[];
  /** Of the whole list. */
  readonly total: number;
  /** Where the list goes on; empty at its end. */
  readonly nextCursor: string;
}

const usualSize = 24;
const largestSize = 60;

/** Works in the same place stand by their ids, so that every list has one order. */
const byPlace = (
  [a, one]: readonly [number, Pick<Work, 'id'>],
  [b, other]: readonly [number, Pick<Work, 'id'>],
) => a - b || (one.id < other.id ? 1 : one.id > other.id ? -1 : 0);

/**
 * One page of a list. Its cursor names the last work's place, not a number of works: what comes or goes
 * meanwhile moves nothing. `place` is told when the first page was asked for, so that what people do later
 * doesn't change the order. A cursor belongs to the list with that name.
 */
export function pageOf(
  query: URLSearchParams,
  name: string,
  moment: number,
  place: (askedAt: number) => Placed[],
): WorkPage {
  const list = createHash('sha256').update(name).digest('base64url').slice(0, 8);
  const cursor = readCursor(query.get('cursor'), list);
  const askedAt = cursor?.askedAt ?? moment;
  const placed = place(askedAt).sort(byPlace);
  const rest = cursor ? placed.filter((one) => byPlace(one, [cursor.place, cursor]) > 0) : placed;
  const size = Math.min(Math.max(wholeOf(query.get('limit')) ?? usualSize, 1), largestSize);
  const page = rest.slice(0, size);
  const last = page.at(-1);
  return {
    works: page.map(([, work]) => work),
    total: placed.length,
    nextCursor: last && rest.length > size ? [list, askedAt, last[0], last[1].id].join('~') : '',
  };
}

function readCursor(text: string | null, list: string) {
  if (!text) return undefined;
  const [owner, askedAt, place, id = ''] = text.split('~');
  if (owner !== list) throw badRequest('这个列表已经变化，请重新加载。', 'cursor_invalid');
  return { askedAt: Number(askedAt), place: Number(place), id };
}
