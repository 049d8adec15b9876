import { randomBytes } from 'node:crypto';
import { isCalendarView } from '../../src/bookings/calendar/calendar-views.ts';
import { daysBetween } from '../../src/values/days.ts';
import { datedAppearances } from '../cards/appearances.ts';
import type { SavedCard } from '../cards/saved-card.ts';
import { serviceAddress } from '../core/address.ts';
import {
  badRequest,
  get,
  type Json,
  openGet,
  post,
  put,
  RawReply,
  type Route,
  remove,
} from '../core/area.ts';
import { readDay, readFlag, readWhole } from '../core/read-fields.ts';
import { textOf } from '../core/values.ts';
import { calendarFile } from './calendar-file.ts';
import { type Due, duesBetween } from './dues.ts';
import { compareOrders } from './events.ts';
import { holidaysBetween } from './holidays.ts';
import type { Ledger, Ledgers } from './ledger.ts';
import type { LedgerData } from './ledger-records.ts';
import { shootReminderHour } from './reminders.ts';
import { describeTodo } from './todos.ts';

/**
 * The first order stands for the group when the event is looked up; without an event the id is
 * null and the title empty. `count` is the number of orders, so two orders for the same character
 * give a count of 2 and one name.
 */
function describeDue(ledger: Ledger, { date, group, orders }: Due): Json {
  const event = ledger.events.find(orders[0]?.event_id);
  const characters = orders.map((order) => order.character_text).filter((name) => name !== '');
  return {
    date,
    group,
    count: orders.length,
    event_id: event?.event_id ?? null,
    event_title: event?.title ?? '',
    booking_ids: orders.map((order) => order.booking_id),
    characters: [...new Set(characters)],
  };
}

/** The activity schedule on the user's card. */
const appearancesOn = (card: SavedCard) =>
  datedAppearances(card).map(({ id, block, item, day, lastDay, begins }) => ({
    id,
    date: begins.day,
    end_date: lastDay === day ? begins.day : lastDay,
    time: begins.time || textOf(item.time),
    title: textOf(item.event),
    live: block.config.kind === 'live',
    venue: textOf(item.venue),
    role: textOf(item.role),
  }));

/**
 * The distance between the two days, not their number: 400 days apart still passes, which makes
 * 401 days with both ends.
 */
const mostDays = 400;

function describeCalendar(ledger: Ledger, start: string, end: string): Json {
  const { data } = ledger;
  // Both ends belong to the range, and an entry without a day is never within it. Things that last
  // several days are tested for overlap instead, so an event from 1 to 3 May still shows in a
  // range that begins on 3 May.
  const isWithin = (day: string | null) => day !== null && day >= start && day <= end;
  return {
    bookings: data.orders
      .filter((order) => isWithin(order.date))
      .sort(compareOrders)
      .map((order) => ledger.describeOrder(order)),
    dues: duesBetween(ledger, start, end).map((due) => describeDue(ledger, due)),
    schedule: appearancesOn(ledger.card).filter((one) => one.date <= end && one.end_date >= start),
    events: data.events.filter((event) => event.start_date <= end && event.end_date >= start),
    todos: data.todos
      .filter((todo) => !todo.done && isWithin(todo.due_at?.slice(0, 10) ?? null))
      .sort((a, b) => (a.due_at ?? '').localeCompare(b.due_at ?? ''))
      .map((todo) => describeTodo(ledger, todo)),
    plans: data.plans
      .filter((plan) => isWithin(plan.date))
      .map((plan) => ({ ...plan, url: `/mini-apps/shoot-plans/${plan.plan_id}` })),
    holidays: holidaysBetween(start, end),
  };
}

const longestNotice = 14;

/**
 * The limits and the hour are added to each answer after the stored settings, so they replace any
 * stored values of the same name.
 */
const describeSettings = ({ calendar }: LedgerData): Json => ({
  settings: { ...calendar, days_min: 0, days_max: longestNotice, shoot_hour: shootReminderHour },
});

export const calendarRoutes = (ledgers: Ledgers): Route[] => {
  // The address is built from the token each time and not stored, so it changes as soon as the
  // token does.
  const describeFeed = ({ feedToken }: LedgerData): Json => ({
    feed: {
      enabled: feedToken !== '',
      url: feedToken === '' ? '' : `${serviceAddress}/feeds/bookings/${feedToken}.ics`,
    },
  });
  const feed = '/api/bookings/calendar/feed';
  const settings = '/api/bookings/calendar/settings';

  return [
    get('/api/bookings/calendar', (call) => {
      // `readDay` takes a field of an object, so the query is turned into one. If a name is given
      // twice, the last value counts.
      const given = Object.fromEntries(call.query);
      const [start, end] = [readDay(given, 'start'), readDay(given, 'end')];
      if (end < start || daysBetween(start, end) > mostDays) throw badRequest('日期范围不正确。');
      return describeCalendar(ledgers.of(call.userId), start, end);
    }),

    get(settings, (call) => describeSettings(ledgers.of(call.userId).data)),

    put(settings, (call) => {
      const { data } = ledgers.of(call.userId);
      // Fields that aren't sent keep their stored value. Only the two settings below are taken
      // over; a `view` in the body is ignored, as it has its own route.
      const given: Json = { ...data.calendar, ...call.body };
      const message = `提醒天数要在 0–${longestNotice} 之间。`;
      data.calendar.deliver_days_before = readWhole(given, 'deliver_days_before', 0, longestNotice, message);
      data.calendar.shoot_reminder = readFlag(given, 'shoot_reminder');
      return describeSettings(data);
    }),

    put('/api/app/v1/bookings/calendar/view', (call) => {
      const { view } = call.body;
      if (!isCalendarView(view)) throw badRequest('不支持这种日历视图。');
      ledgers.of(call.userId).data.calendar.view = view;
      return {};
    }),

    get(feed, (call) => describeFeed(ledgers.of(call.userId).data)),

    post(feed, (call) => {
      const { data } = ledgers.of(call.userId);
      // 24 random bytes make 32 characters that can stand in an address as they are. Asking again
      // replaces the token, and a ledger has only one, so calendars that use the earlier address
      // have to subscribe anew.
      data.feedToken = randomBytes(24).toString('base64url');
      return describeFeed(data);
    }),

    remove(feed, (call) => {
      const { data } = ledgers.of(call.userId);
      data.feedToken = '';
      return describeFeed(data);
    }),

    openGet('/feeds/bookings/:file', (call) => {
      // The ending `.ics` is there for calendar programs and isn't part of the token, so it is cut
      // off before the search.
      const ledger = ledgers.byFeed(call.params.file?.replace(/\.ics$/, '') ?? '');
      if (!ledger)
        return new RawReply(404, { 'content-type': 'text/plain; charset=utf-8' }, '这个订阅链接已失效。');
      // Written afresh for each request, so a subscribed calendar gets the orders as they are when
      // it asks.
      const body = calendarFile(ledger, ledgers.context.now());
      return new RawReply(200, { 'content-type': 'text/calendar; charset=utf-8' }, body);
    }),
  ];
};
