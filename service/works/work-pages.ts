import { createHash } from 'node:crypto';
import { badRequest } from '../core/area.ts';
import { wholeOf } from '../core/read-fields.ts';
import type { Work } from './work.ts';

/** A work and its place in a list; the smaller one comes first. */
export type Placed = readonly [place: number, work: Work];

/** A list in its order: clients read it page by page, or go through it from one work to the next. */
export interface WorkList {
  /** Lists with the same name are the same list. */
  readonly name: string;
  /** Likes and views after `askedAt` don't change the order. */
  readonly place: (askedAt: number) => Placed[];
}

export interface WorkPage {
  readonly works: readonly Work[];
  /** The whole list. */
  readonly all: readonly Work[];
  /** The cursor of the next page; empty at the end of the list. */
  readonly nextCursor: string;
}

const usualSize = 24;
const largestSize = 60;

/** Works with equal rank are sorted by their ids, so that the order is always the same. */
const byPlace = (
  [a, one]: readonly [number, Pick<Work, 'id'>],
  [b, other]: readonly [number, Pick<Work, 'id'>],
) => a - b || (one.id < other.id ? 1 : one.id > other.id ? -1 : 0);

const inPlace = (list: WorkList, askedAt: number): Placed[] => list.place(askedAt).sort(byPlace);

export const worksOf = (list: WorkList, askedAt: number): Work[] =>
  inPlace(list, askedAt).map(([, work]) => work);

/**
 * One page of a list. Its cursor names the last work's place, not a number of works: what comes or goes
 * meanwhile moves nothing. The order is that of the moment at which the first page was asked for.
 */
export function pageOf(query: URLSearchParams, list: WorkList, moment: number): WorkPage {
  const mark = createHash('sha256').update(list.name).digest('base64url').slice(0, 8);
  const cursor = readCursor(query.get('cursor'), mark);
  const askedAt = cursor?.askedAt ?? moment;
  const placed = inPlace(list, askedAt);
  const rest = cursor ? placed.filter((one) => byPlace(one, [cursor.place, cursor]) > 0) : placed;
  const size = Math.min(Math.max(wholeOf(query.get('limit')) ?? usualSize, 1), largestSize);
  const page = rest.slice(0, size);
  const last = page.at(-1);
  return {
    works: page.map(([, work]) => work),
    all: placed.map(([, work]) => work),
    nextCursor: last && rest.length > size ? [mark, askedAt, last[0], last[1].id].join('~') : '',
  };
}

function readCursor(text: string | null, list: string) {
  if (!text) return undefined;
  const [owner, askedAt, place, id = ''] = text.split('~');
  if (owner !== list) throw badRequest('这个列表已经变化，请重新加载。', 'cursor_invalid');
  return { askedAt: Number(askedAt), place: Number(place), id };
}
