/*
 * Words the reminders of a ledger as notices for its owner. Which reminders there are, and when
 * they came, is left to `remindersOf`; nothing is stored here.
 */
import type { Ledger } from '../bookings/ledger.ts';
import type { Order } from '../bookings/ledger-records.ts';
import { remindersOf } from '../bookings/reminders.ts';
import type { Notice } from './notices.ts';

const mostNames = 3;

/**
 * An empty character text falls back to the client, then to a fixed wording. Four orders give
 * three names and 等, while the count in the notice stays 4.
 */
function namesOf(orders: readonly Order[]): string {
  const names = orders.map((order) => order.character_text || order.client_cn || '未命名的单子');
  return names.slice(0, mostNames).join('、') + (names.length > mostNames ? '等' : '');
}

const texts = {
  shoot: { title: '拍摄提醒', deed: '拍摄' },
  delivery: { title: '交片提醒', deed: '前交' },
};

/** What the ledger has reminded its owner of, as the calendar's settings ask. */
export const bookingReminders = ({ data }: Ledger, now: Date): Notice[] =>
  remindersOf(data, now).map(({ kind, day, at, orders }) => {
    const { title, deed } = texts[kind];
    // `Number` drops leading zeros: 2026-11-05 becomes 11月5日.
    const date = `${Number(day.slice(5, 7))}月${Number(day.slice(8))}日`;
    return {
      kind: 'booking_reminder',
      createdAt: at,
      title,
      body: `${date}${deed} ${orders.length} 单：${namesOf(orders)}`,
      link: `/mini-apps/bookings/calendar?date=${day}&view=day`,
    };
  });
