/*
 * Raw replies go through `readCalendar` and are then sorted by day, filtered by layer, merged, or
 * turned into the chips of a month cell. Three of the four tests look at single days, which they
 * get from `on`; the merging test compares two whole replies instead. The expected values pin down
 * the edge cases: clamped spans, missing fields, repeated ids and cancelled orders.
 */
import { expect, test } from 'vitest';
import type { JsonObject } from '../../values/json.ts';
import { entriesByDay, mergeCalendarReplies, nothingOnDay, withLayers } from './calendar-entries.ts';
import { readLayers } from './calendar-layers.ts';
import { readCalendar } from './calendar-reply.ts';
import { monthChipsForDay } from './month-chips.ts';

/**
 * The first test has an event that begins on 30 April, one day before this range, so that its span
 * has to be clamped.
 */
const may = { start: '2026-05-01', end: '2026-05-10' };
/**
 * The sorted map has no key for a day without entries, hence the fallback to the shared empty day.
 */
const on = (reply: JsonObject, day: string) =>
  entriesByDay(readCalendar(reply), may).get(day) ?? nothingOnDay;

test('what lasts several days stands on each, also when it began before the range', () => {
  const reply = {
    events: [
      { event_id: 1, start_date: '2026-04-30', end_date: '2026-05-02' },
      { event_id: 2, start_date: '2026-05-03', end_date: '2026-05-01' },
    ],
    schedule: [{ id: 'a', date: '2026-05-02', end_date: '' }],
  };
  const days = ['2026-05-01', '2026-05-02', '2026-05-03'].map((day) => on(reply, day));
  // Event 1 is cut to 1 and 2 May. Event 2 ends before it starts and stands on no day, not even on
  // 3 May. The schedule entry with an empty end date still stands on its own day.
  expect(days.map(({ events, schedule }) => [events.length, schedule.length])).toEqual([
    [1, 0],
    [1, 1],
    [0, 0],
  ]);
});

test('a layer hides its kinds: plans go with the shoots, convention orders with the events', () => {
  const day = on(
    {
      bookings: [
        { booking_id: 1, date: '2026-05-01', kind: 'convention' },
        { booking_id: 2, date: '2026-05-01', kind: 'shoot', event_id: 9 },
        { booking_id: 3, date: '2026-05-01', event_id: null },
      ],
      plans: [{ plan_id: 1, date: '2026-05-01' }],
      holidays: { '2026-05-01': { kind: 'off', name: '劳动节' } },
    },
    '2026-05-01',
  );
  // Takes the layer choice as the stored text, so that reading it is tested along with the filter.
  const ids = (stored: string) => {
    const shown = withLayers(day, readLayers(stored));
    return [shown.bookings.map(({ id }) => id), shown.plans.length, !!shown.holiday];
  };
  expect(ids('no JSON')).toEqual([[1, 2, 3], 1, true]);
  // The kind decides here, not the event id: order 2 names event 9 but is a shoot, so it stays
  // when the events are hidden.
  expect(ids('{"events":false}')).toEqual([[2, 3], 1, true]);
  expect(ids('{"bookings":false,"holidays":false}')).toEqual([[1], 0, false]);
});

test('of an entry in two replies the newer one stands in the old place', () => {
  const old = {
    bookings: [{ booking_id: 1, costume: 'old' }, { booking_id: 2 }],
    dues: [{ date: 'd', group: 'a' }],
    holidays: { x: { name: '旧' } },
  };
  const added = {
    bookings: [{ booking_id: 1, costume: 'new' }],
    dues: [{ date: 'd', group: 'b' }],
    holidays: { y: {} },
  };
  const merged = mergeCalendarReplies(readCalendar(old), readCalendar(added));
  // Order 1 has the new costume yet still comes before order 2. The two dues share a date but not
  // a group, so both remain.
  expect(merged.bookings).toMatchObject([{ id: 1, costume: 'new' }, { id: 2 }]);
  expect(merged.dues).toHaveLength(2);
  expect([...merged.holidays.keys()]).toEqual(['x', 'y']);
});

test("a cell of the month counts an event's orders in the event, and leaves out the cancelled", () => {
  // `more` is spread last, so a test case can override any of the defaults.
  const order = (booking_id: number, more: JsonObject = {}) => ({
    booking_id,
    date: '2026-05-02',
    kind: 'convention',
    event_id: 7,
    ...more,
  });
  const day = on(
    {
      events: [{ event_id: 7, title: '五一漫展', start_date: '2026-05-02', end_date: '2026-05-03' }],
      bookings: [
        order(1),
        order(2, { status: 8 }),
        order(3, { event_id: 8, start_time: '09:00' }),
        order(4, { kind: 'shoot', event_id: null, character_text: '小乔' }),
      ],
      dues: [{ date: '2026-05-02', group: 'x' }],
      schedule: [{ id: 1, date: '2026-05-02', end_date: '2026-05-03', time: '14:00', title: '嘉宾' }],
    },
    '2026-05-02',
  );
  // Order 1 is the one counted in event 7, as order 2 is cancelled. Order 3 belongs to event 8,
  // which is not on this day, and so gets a chip of its own. The entry that runs until 3 May shows
  // no 14:00 and stands before the order at 09:00.
  expect(monthChipsForDay(day).map(({ text }) => text)).toEqual([
    '五一漫展 · 1 单',
    '交片截止 0',
    '嘉宾',
    '09:00 漫展',
    '小乔',
  ]);
});
