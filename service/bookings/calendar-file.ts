import { type CalendarEntry, writeCalendar } from '../core/calendar-file.ts';
import { duesBetween } from './dues.ts';
import { isLive } from './events.ts';
import type { Ledger } from './ledger.ts';

/** Shoots and delivery days for a phone's calendar. It names neither clients nor contacts. */
export function calendarFile(ledger: Ledger, now: Date): string {
  const shoots = ledger.data.orders.filter(isLive).flatMap((order): CalendarEntry[] => {
    if (order.date === null) return [];
    const kind = order.event_id === null ? '正片' : '漫展';
    const title = [kind, order.character_text].filter((part) => part !== '').join(' · ');
    const { start_time: start, end_time: end } = order;
    return [{ id: `order-${order.booking_id}`, title, day: order.date, start, end }];
  });
  const dues = duesBetween(ledger, '0000-01-01', '9999-12-31').map(({ date, orders }): CalendarEntry => {
    const title = `交片截止 · ${ledger.events.find(orders[0]?.event_id)?.title ?? '正片'}`;
    // An entry keeps its id when the day moves, so it is named after its first order.
    return { id: `due-${orders[0]?.booking_id}`, title, day: date };
  });
  return writeCalendar('Tavlo 排单表', [...shoots, ...dues], now);
}
