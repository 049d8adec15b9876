import { followRows, isSameValue } from '../../src/state/merge-rows.ts';
import { addDays } from '../../src/values/days.ts';
import { formatClockMinutes } from '../../src/values/hours.ts';
import { asJsonMapList } from '../../src/values/json.ts';
import type { Json } from '../core/area.ts';
import { besideDay, readDay, readHour } from '../core/said-times.ts';
import { textOf } from '../core/values.ts';
import { isFilledIn, type RowDays, type SavedBlock, type SavedCard, visibleBlocks } from './saved-card.ts';

/** One row of a schedule. */
export interface Appearance {
  /** Unique on the card. */
  readonly id: string;
  /** The row as its owner typed it. A remark beside the day, as in "1月30日（取消）", is moved to the event. */
  readonly item: Json;
  /** Empty when the typed date names no day. */
  readonly day: string;
  readonly lastDay: string;
  /** The start in a calendar, where midnight ("晚12点") belongs to the next day. */
  readonly begins: { readonly day: string; readonly time: string };
}

function readDays({ date, end_date }: Json, today: string): RowDays {
  const first = readDay(textOf(date), today);
  if (first === undefined) return ['', ''];
  // As the last day, "明天" counts from today, "9日" and "3月9日" from the first day.
  const ends = [today, first].flatMap((since) => readDay(textOf(end_date), since) ?? []);
  const last = ends.filter((day) => day > first).sort()[0];
  return [first, last ?? first];
}

/**
 * Finds the days in new or changed rows of a schedule. Unchanged rows keep theirs: read again later, "3月7日"
 * would mean another year.
 */
export function keepDays(block: SavedBlock, rowsBefore: unknown, today: string): void {
  if (block.block_type !== 'schedule') return;
  const before = asJsonMapList(rowsBefore);
  const rows = asJsonMapList(block.config.items);
  const kept = new Map<Json, RowDays | undefined>();
  for (const [index, row] of followRows(before, rows).rows.entries()) {
    const isSame = (key: string) => isSameValue(before[index]![key], row?.value[key]);
    if (row && isSame('date') && isSame('end_date')) kept.set(row.value, block.days?.[index]);
  }
  block.days = rows.map((row) => kept.get(row) ?? readDays(row, today));
}

export const appearancesOf = ({ block_id, config, days = [] }: SavedBlock): Appearance[] =>
  asJsonMapList(config.items)
    .map((item, index) => ({ item, days: days[index] ?? ['', ''] }))
    .filter(({ item }) => isFilledIn(item))
    .map(({ item: typed, days: [day, lastDay] }, index) => {
      const beside = day === '' ? '' : besideDay(textOf(typed.date), day);
      const event = textOf(typed.event).trim();
      const item = beside === '' ? typed : { ...typed, event: event ? `${event}（${beside}）` : beside };
      // With several days, a time would only be right for the first.
      const start = lastDay === day ? readHour(textOf(item.time)) : undefined;
      const later = Math.floor((start ?? 0) / 1440);
      const time = start === undefined ? '' : formatClockMinutes(start - later * 1440);
      return { id: `${block_id}-${index}`, item, day, lastDay, begins: { day: addDays(day, later), time } };
    });

/** All appearances with a date, which visitors can add to a calendar. */
export const datedAppearances = (card: SavedCard) =>
  visibleBlocks(card)
    .filter(({ block_type }) => block_type === 'schedule')
    .flatMap((block) => appearancesOf(block).map((appearance) => ({ ...appearance, block })))
    .filter(({ day }) => day !== '');
