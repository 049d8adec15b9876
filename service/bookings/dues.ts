import { orderStatus } from '../../src/bookings/common/ledger-codes.ts';
import { isLive } from './events.ts';
import { deliveryDay, type Ledger } from './ledger.ts';
import type { Order } from './ledger-records.ts';

/** Orders whose pictures are due on one day: those of an event together, each other order alone. */
export interface Due {
  readonly date: string;
  readonly group: string;
  readonly orders: Order[];
}

/** The day on which an order's pictures are due; empty for delivered and cancelled orders. */
export const dueDay = (order: Order): string =>
  isLive(order) && order.status !== orderStatus.delivered ? deliveryDay(order) : '';

export function duesBetween(ledger: Ledger, start: string, end: string): Due[] {
  const dues = new Map<string, Due>();
  for (const order of ledger.data.orders) {
    const date = dueDay(order);
    if (date === '' || date < start || date > end) continue;
    const group = order.event_id === null ? `order-${order.booking_id}` : `event-${order.event_id}`;
    const due = dues.get(`${date} ${group}`) ?? { date, group, orders: [] };
    due.orders.push(order);
    dues.set(`${date} ${group}`, due);
  }
  return [...dues.values()].sort((a, b) => (a.date < b.date ? -1 : 1));
}
