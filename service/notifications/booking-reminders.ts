import { addDays } from '../../src/state/days.ts';
import { shootReminderHour } from '../bookings/calendar.ts';
import { duesBetween } from '../bookings/dues.ts';
import type { Ledger } from '../bookings/ledger.ts';
import { type Order, orderStatus } from '../bookings/ledger-records.ts';
import { chinaDay } from '../core/read-fields.ts';
import { clockOf } from '../core/times.ts';
import type { Notice } from './notices.ts';

const deliveryReminderHour = 9;
/** How long what was not done is still brought to mind. */
const keptDays = 30;
const mostNames = 3;

function namesOf(orders: readonly Order[]): string {
  const names = orders.map((order) => order.character_text || order.client_cn || '未命名的单子');
  return names.slice(0, mostNames).join('、') + (names.length > mostNames ? '等' : '');
}

/** What the ledger has reminded its owner of, as the calendar's settings ask: shoots and deliveries, day by day. */
export function bookingReminders(ledger: Ledger, now: Date): Notice[] {
  const { deliver_days_before, shoot_reminder } = ledger.data.calendar;
  const today = chinaDay(now);
  const first = addDays(today, -keptDays);
  const last = addDays(today, Math.max(deliver_days_before, 1));
  const booked = ledger.data.orders.filter(({ status }) => shoot_reminder && status === orderStatus.booked);
  const dues = duesBetween(ledger, first, last);

  const reminders: Notice[] = [];
  for (let day = first; day <= last; day = addDays(day, 1)) {
    const remind = (title: string, deed: string, orders: readonly Order[], sentOn: string, hour: number) => {
      const createdAt = Date.parse(`${sentOn}T${clockOf(hour * 60)}:00+08:00`);
      if (orders.length === 0 || createdAt > now.getTime()) return;
      const date = `${Number(day.slice(5, 7))}月${Number(day.slice(8))}日`;
      const body = `${date}${deed} ${orders.length} 单：${namesOf(orders)}`;
      const link = `/mini-apps/bookings/calendar?date=${day}&view=day`;
      reminders.push({ kind: 'booking_reminder', createdAt, title, body, link });
    };
    const shoots = booked.filter(({ date }) => date === day);
    const due = dues.filter(({ date }) => date === day).flatMap(({ orders }) => orders);
    remind('拍摄提醒', '拍摄', shoots, addDays(day, -1), shootReminderHour);
    remind('交片提醒', '前交', due, addDays(day, -deliver_days_before), deliveryReminderHour);
  }
  return reminders;
}
