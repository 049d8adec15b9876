/*
 * Works out on which days a user can be booked, and lets the user set it. Marks set by hand are
 * stored by day, while marks from the number of orders are worked out at each reading and follow
 * the orders without being saved. `openDaysOf` joins both kinds, for the overview as well as for
 * the text to share. Days are texts with the year first, so comparing them as text puts them in
 * order of time.
 */
import { dayStates } from '../../src/bookings/availability/day-states.ts';
import { dayState } from '../../src/bookings/common/ledger-codes.ts';
import { addDays, addMonths, daysBetween, formatMonthDayWeekday, isDay } from '../../src/values/days.ts';
import { badRequest, get, type Json, put, type Route } from '../core/area.ts';
import { readFlag, readTrimmed, readWhole, todayOf, wholeOf } from '../core/read-fields.ts';
import { isLive } from './events.ts';
import type { Ledger, Ledgers } from './ledger.ts';
import type { DayMark } from './ledger-records.ts';

/** How far ahead days can be set, today included. */
const editableDays = 180;
const fullAtMax = 50;

export interface OpenDay extends DayMark {
  readonly day: string;
  /** False for a mark that comes from the number of the day's orders. */
  readonly manual: boolean;
}

/**
 * Orders without a date count for no day, and a day without live orders has no entry rather than a
 * zero.
 */
function countsByDay({ data }: Ledger): Map<string, number> {
  const counts = new Map<string, number>();
  for (const { date } of data.orders.filter(isLive)) {
    if (date !== null) counts.set(date, (counts.get(date) ?? 0) + 1);
  }
  return counts;
}

/** The days with a mark, set by hand or from the orders. The creator card shows the same ones. */
export function openDaysOf(ledger: Ledger, start: string, end: string): OpenDay[] {
  const { dayMarks, autoDays } = ledger.data;
  const days = new Map<string, OpenDay>();
  // With `full_at` at 3, two orders make a day `few` and the third makes it `full`. Days without
  // orders get no mark this way.
  if (autoDays.auto) {
    for (const [day, count] of countsByDay(ledger)) {
      const state = count >= autoDays.full_at ? dayState.full : dayState.few;
      days.set(day, { day, state, manual: false, city: '', slot_note: '' });
    }
  }
  // Has to follow the marks from orders: setting the same key again replaces them, so a mark made
  // by hand wins whatever the count. It also applies while `auto` is off.
  for (const [day, mark] of Object.entries(dayMarks)) days.set(day, { day, ...mark, manual: true });
  return [...days.values()]
    .filter(({ day }) => day >= start && day <= end)
    .sort((a, b) => (a.day < b.day ? -1 : 1));
}

function describeAvailability(ledger: Ledger, today: string): Json {
  const { events, dayMarks, autoDays } = ledger.data;
  // Today is the first of the 180 days, so the last lies 179 days ahead, the same limit that
  // `setDays` keeps.
  const end = addDays(today, editableDays - 1);
  // Cities of marked days come first, then those of events from the end of their list. The set
  // keeps the first mention of each, so this order decides which eight are offered.
  const cities = [...Object.values(dayMarks), ...events.toReversed()].map(({ city }) => city);
  return {
    range: { start: today, end },
    days: openDaysOf(ledger, today, end),
    counts: Object.fromEntries([...countsByDay(ledger)].filter(([day]) => day >= today && day <= end)),
    cities: [...new Set(cities)].filter((city) => city !== '').slice(0, 8),
    limits: { full_at_max: fullAtMax, city: 20, note: 20 },
    settings: autoDays,
    card: { visibility: ledger.card.page.visibility },
    notice: '',
  };
}

/**
 * All days and fields are checked before the first mark is written, so one bad day refuses the
 * whole request. State 0 removes the mark, after which the day shows what its orders give, if
 * `auto` is on.
 */
function setDays({ data }: Ledger, body: Json, today: string): void {
  const days = Array.isArray(body.days) ? body.days.map(String) : [];
  if (days.length === 0 || !days.every(isDay)) throw badRequest('请先选择日期。');
  const isEditable = (day: string) => day >= today && daysBetween(today, day) < editableDays;
  if (!days.every(isEditable)) throw badRequest(`只能设置今天起 ${editableDays} 天以内的日期。`);
  const state = wholeOf(body.state);
  if (state !== 0 && !(state !== undefined && dayStates.has(state))) throw badRequest('请选择一种状态。');
  const city = readTrimmed(body, 'city', '城市', 20);
  const slot_note = readTrimmed(body, 'slot_note', '备注', 20);
  for (const day of days) {
    if (state === 0) delete data.dayMarks[day];
    else data.dayMarks[day] = { state, city, slot_note };
  }
}

/** The last day of a share that begins today: a month from 14 November on ends on 13 December. */
export function lastSharedDay(today: string, months: number): string {
  // This is the first day of the month in which the share ends. From 31 January the 30 days wanted
  // are cut to the length of February; from 1 November none are left, and the result falls back to
  // 30 November.
  const lastMonth = addMonths(today, months);
  const daysIn = Math.min(Number(today.slice(8)) - 1, daysBetween(lastMonth, addMonths(lastMonth, 1)));
  return addDays(lastMonth, daysIn - 1);
}

/**
 * Without a parameter one month is shared. Text that is no number becomes `NaN`, which isn't in
 * the list and is refused.
 */
export function monthsToShare(text: string | null): number {
  const months = Number(text ?? '1');
  if (![1, 2, 3].includes(months)) throw badRequest('只能分享 1–3 个月的空档。');
  return months;
}

function shareText(ledger: Ledger, today: string, months: number, cardAddress: string): string {
  const days = openDaysOf(ledger, today, lastSharedDay(today, months));
  const open = days.filter(({ state }) => state === dayState.free || state === dayState.few);
  // Without an open day the text is empty, not a heading and an address with nothing between them.
  if (open.length === 0) return '';
  const lines = open.map(({ day, state, city, slot_note }) =>
    [formatMonthDayWeekday(day), dayStates.get(state)?.label, city, slot_note]
      .filter((part) => part !== '')
      .join(' · '),
  );
  return ['近期空档', ...lines, `联系方式见我的卡片：${cardAddress}`].join('\n');
}

export const availabilityRoutes = (ledgers: Ledgers): Route[] => [
  get('/api/availability', (call) =>
    describeAvailability(ledgers.of(call.userId), todayOf(call, ledgers.context.now())),
  ),

  put('/api/availability/days', (call) => {
    setDays(ledgers.of(call.userId), call.body, todayOf(call, ledgers.context.now()));
    return {};
  }),

  put('/api/availability/settings', (call) => {
    const { data } = ledgers.of(call.userId);
    // What is sent lies over what is stored, so a request can change one setting and keep the
    // other. The pair is replaced only once both have been read.
    const given: Json = { ...data.autoDays, ...call.body };
    const full_at = readWhole(given, 'full_at', 1, fullAtMax, `请填 1–${fullAtMax} 的整数。`);
    data.autoDays = { auto: readFlag(given, 'auto'), full_at };
    return {};
  }),

  get('/api/app/v1/availability/share-text', (call) => {
    const today = todayOf(call, ledgers.context.now());
    const months = monthsToShare(call.query.get('months'));
    const address = ledgers.cardAddress(call.userId);
    return { text: shareText(ledgers.of(call.userId), today, months, address) };
  }),
];
