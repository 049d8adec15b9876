/*
 * Checks the layout arithmetic of the hours: columns for clashing entries, lengths for missing
 * ends, event rows, the first scroll position and the time under a touch. The helpers build
 * entries through the real readers of the service's replies, so the tests also rely on how those
 * read times. `lay` fills up a day from `nothingOnDay` and reduces blocks to kind, start, end and
 * column.
 */
import { expect, test } from 'vitest';
import { type LedgerEvent, readLedgerEvent } from '../common/ledger-event.ts';
import { nothingOnDay } from './calendar-entries.ts';
import { readCalendar } from './calendar-reply.ts';
import { eventRows, initialGridOffset, layOutDay, slotTimeForOffset } from './time-blocks.ts';

const day = '2026-05-02';
const booking = (start_time: string, end_time = '') =>
  readCalendar({ bookings: [{ date: day, start_time, end_time }] }).bookings[0]!;
const plan = (start: string, end = '') => readCalendar({ plans: [{ date: day, start, end }] }).plans[0]!;
const item = (time: string) => readCalendar({ schedule: [{ date: day, time, id: time }] }).schedule[0]!;
const lay = (entries: Partial<typeof nothingOnDay>) => {
  const { blocks, columns } = layOutDay({ ...nothingOnDay, ...entries }, day);
  return { columns, blocks: blocks.map(({ kind, start, end, column }) => [kind, start, end, column]) };
};

test('entries at the same time stand side by side; one busy hour narrows the day', () => {
  // The second booking starts at 570, before column 0 is free at 600, and opens column 1. The plan
  // at 660 finds column 0 free again, yet the day keeps 2 columns.
  const bookings = [booking('09:00', '10:00'), booking('09:30', '10:30')];
  expect(lay({ bookings, plans: [plan('11:00', '12:00')] })).toEqual({
    columns: 2,
    blocks: [
      ['booking', 540, 600, 0],
      ['booking', 570, 630, 1],
      ['plan', 660, 720, 0],
    ],
  });
});

test('an entry without a sound end has a length of its own', () => {
  // Five entries give four blocks: "9:30" is not read as a time and drops out. An end of 02:00
  // lies before 22:00, so the minimum of 15 minutes applies and gives 1335.
  const bookings = [booking('10:00'), booking('22:00', '02:00'), booking('9:30'), booking('23:30', '24:00')];
  expect(lay({ bookings, plans: [plan('12:00')] }).blocks.map(([, start, end]) => [start, end])).toEqual([
    [600, 630],
    [720, 780],
    [1320, 1335],
    [1410, 1440],
  ]);
});

test('an own appointment that clashes with an order is not hidden under it', () => {
  // The free item at 15:00 has no column, and such blocks come first in the result. The one at
  // 10:00 shares its hour and gets column 1.
  const schedule = [item('10:00'), item('15:00')];
  expect(lay({ bookings: [booking('10:00', '11:00')], schedule })).toEqual({
    columns: 2,
    blocks: [
      ['schedule', 900, 960, undefined],
      ['booking', 600, 660, 0],
      ['schedule', 600, 660, 1],
    ],
  });
});

test('each event keeps its row over all shown days', () => {
  const first = readLedgerEvent({ event_id: 1 });
  const second = readLedgerEvent({ event_id: 2 });
  const third = readLedgerEvent({ event_id: 3 });
  const events = (...list: LedgerEvent[]) => ['', { ...nothingOnDay, events: list }] as const;
  // The first event is last seen on day 1, so its row 0 is free for the third on day 3. The second
  // holds row 1 throughout.
  const rows = eventRows([events(first), events(first, second), events(second), events(second, third)]);
  expect([first, second, third].map((event) => rows.get(event))).toEqual([0, 1, 0]);
});

test('the hours begin near now, else at the first entry, else at eight', () => {
  const busy = [[day, { ...nothingOnDay, bookings: [booking('13:10')] }]] as const;
  const offsets = [
    initialGridOffset(busy, day, 40),
    initialGridOffset(busy, day, 14 * 60 + 45),
    initialGridOffset(busy, '2026-06-01', 0),
    initialGridOffset([[day, nothingOnDay]], '', 0),
  ];
  // At 0:40 the start would be negative and becomes 0. At 14:45, 90 minutes less is 13:15, cut to
  // 13 hours of 48 pixels, less 8. The booking at 13:10 less 30 minutes gives 12 hours.
  expect(offsets).toEqual([0, 13 * 48 - 8, 12 * 48 - 8, 376]);
});

test('a touch means the half hour it lies in', () => {
  // A half hour is 24 pixels. The bottom edge, 1152, and the negative offset are held within the
  // day.
  expect([0, 23.9, 24, 23 * 48 + 10, 1152, -5].map(slotTimeForOffset)).toEqual([
    ...['00:00', '00:00', '00:30', '23:00', '23:30', '00:00'],
  ]);
});
