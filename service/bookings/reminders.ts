import { orderStatus } from '../../src/bookings/common/ledger-codes.ts';
import { addDays } from '../../src/values/days.ts';
import { formatClockMinutes } from '../../src/values/hours.ts';
import type { Route } from '../core/area.ts';
import { nextMoment } from '../core/moments.ts';
import { chinaDay } from '../core/read-fields.ts';
import { dueDay } from './dues.ts';
import type { Ledgers } from './ledger.ts';
import type { LedgerData, Order } from './ledger-records.ts';

/** On the evening before a shoot its photographer is reminded of it. */
export const shootReminderHour = 20;
const deliveryReminderHour = 9;
/** How long what was not done is still brought to mind. */
const keptDays = 30;

/** Orders that their owner was reminded of together. */
export interface Reminder {
  readonly kind: 'shoot' | 'delivery';
  /** Of the shoot or the delivery. */
  readonly day: string;
  /** When it came, in milliseconds. */
  readonly at: number;
  readonly orders: Order[];
}

const hourOn = (day: string, hour: number) => Date.parse(`${day}T${formatClockMinutes(hour * 60)}:00+08:00`);

/** What the orders ask to be reminded of, each with its usual hour. */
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

/** Writes down when each reminder comes: at its hour, or with the save that calls for it later than that. */
function noteReminders(data: LedgerData, now: number): void {
  const today = chinaDay(new Date(now));
  const first = addDays(today, -keptDays);
  const { reminders: noted } = data;
  // Those that have come stay: there is no second one for an order that was ticked by mistake, nor for a later
  // hour that has passed as well.
  const reminders = Object.fromEntries(
    Object.entries(noted ?? {}).filter(([, { day, at }]) => at <= now && day >= first),
  );
  for (const { key, kind, day, hour } of wantedReminders(data, today)) {
    const known = reminders[key]?.day === day ? reminders[key].at : undefined;
    // Nobody is called to a shoot that is over; and where nothing was noted yet, all came at their hours.
    const isLate = noted !== undefined && !(kind === 'shoot' && day < today);
    reminders[key] = { day, at: hour > now ? hour : (known ?? (isLate ? now : hour)) };
  }
  data.reminders = reminders;
}

/** The same route, which also notes the reminders that its saves call for. */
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

/** What the ledger has reminded its owner of by now. Orders of one day stand together, unless one came late. */
export function remindersOf(data: LedgerData, now: Date): Reminder[] {
  const reminders = new Map<string, Reminder>();
  for (const { key, kind, order, day, hour } of wantedReminders(data, chinaDay(now))) {
    if (hour > now.getTime()) continue;
    const at = data.reminders?.[key]?.at ?? hour;
    const place = `${kind} ${day} ${at}`;
    const reminder = reminders.get(place) ?? { kind, day, at, orders: [] };
    reminder.orders.push(order);
    reminders.set(place, reminder);
  }
  return [...reminders.values()];
}
