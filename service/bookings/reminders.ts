import { orderStatus } from '../../src/bookings/common/ledger-codes.ts';
import { addDays } from '../../src/values/days.ts';
import { formatClockMinutes } from '../../src/values/hours.ts';
import type { Route } from '../core/area.ts';
import { nextMoment } from '../core/moments.ts';
import { chinaDay } from '../core/read-fields.ts';
import { dueDay } from './dues.ts';
import type { Ledgers } from './ledger.ts';
import type { LedgerData, NotedReminder, Order } from './ledger-records.ts';

/** The hour of the reminder on the day before a shoot. */
export const shootReminderHour = 20;
const deliveryReminderHour = 9;
/** For how many days after a shoot or delivery its reminder stays. */
const keptDays = 30;

/** Orders that their owner was reminded of together. */
export interface Reminder {
  readonly kind: 'shoot' | 'delivery';
  /** The day of the shoot or the delivery. */
  readonly day: string;
  /** When it came, in milliseconds. */
  readonly at: number;
  readonly orders: Order[];
}

const hourOn = (day: string, hour: number) => Date.parse(`${day}T${formatClockMinutes(hour * 60)}:00+08:00`);

/** All reminders that the present orders need, each with its usual time. */
function* wantedReminders({ orders, calendar }: LedgerData, today: string) {
  const first = addDays(today, -keptDays);
  for (const order of orders) {
    const { booking_id, status, date } = order;
    if (calendar.shoot_reminder && status === orderStatus.booked && date !== null && date >= first) {
      const hour = hourOn(addDays(date, -1), shootReminderHour);
      yield { key: `shoot-${booking_id}`, kind: 'shoot', order, day: date, hour } as const;
    }
    const day = dueDay(order);
    if (day >= first) {
      const hour = hourOn(addDays(day, -calendar.deliver_days_before), deliveryReminderHour);
      yield { key: `delivery-${booking_id}`, kind: 'delivery', order, day, hour } as const;
    }
  }
}

/**
 * Stores when each reminder appears: at its usual time. If the order is saved later than that, it appears at once, with
 * the others of its day that were late today: it rings for the first of them alone.
 */
function noteReminders(data: LedgerData, now: number): void {
  const today = chinaDay(new Date(now));
  const first = addDays(today, -keptDays);
  const { reminders: noted } = data;
  // Reminders that have appeared are kept, so that none appears twice: not after a tick by mistake, nor when
  // the usual time moves to a later one that has passed too.
  const reminders = Object.fromEntries(
    Object.entries(noted ?? {}).filter(([, { day, at }]) => at <= now && day >= first),
  );
  for (const { key, kind, day, hour } of wantedReminders(data, today)) {
    const isLateToday = ([other, { day: itsDay, at }]: [string, NotedReminder]) =>
      other.startsWith(kind) && itsDay === day && at > hour && chinaDay(new Date(at)) === today;
    const known = reminders[key]?.day === day ? reminders[key].at : undefined;
    // In a ledger of an earlier version all count from their usual time.
    if (hour > now || !noted) reminders[key] = { day, at: hour };
    else if (known !== undefined) continue;
    // Who enters a shoot on its day, or afterwards, knows of it.
    else if (kind === 'shoot' && day <= today) delete reminders[key];
    else reminders[key] = { day, at: Object.entries(reminders).find(isLateToday)?.[1].at ?? now };
  }
  data.reminders = reminders;
}

/** The same route, which also stores the reminders that its changes lead to. */
export const notingReminders =
  (ledgers: Ledgers) =>
  (route: Route): Route => {
    if (route.method === 'GET') return route;
    const handler: Route['handler'] = async (call) => {
      const { data } = ledgers.of(call.userId);
      if (!data.reminders) noteReminders(data, nextMoment(ledgers.context));
      const reply = await route.handler(call);
      noteReminders(data, nextMoment(ledgers.context));
      return reply;
    };
    return { ...route, handler };
  };

/** The reminders that have appeared by now. Orders of one day share a reminder, except with those saved late. */
export function remindersOf(data: LedgerData, now: Date): Reminder[] {
  const reminders = new Map<string, Reminder>();
  for (const { key, kind, order, day, hour } of wantedReminders(data, chinaDay(now))) {
    const at = data.reminders ? data.reminders[key]?.at : hour;
    if (hour > now.getTime() || at === undefined) continue;
    const place = `${kind} ${day} ${at}`;
    const reminder = reminders.get(place) ?? { kind, day, at, orders: [] };
    reminder.orders.push(order);
    reminders.set(place, reminder);
  }
  return [...reminders.values()];
}
