import { orderStatus } from '../../src/bookings/common/ledger-codes.ts';
import { isLive } from './events.ts';
import { deliveryDay, type Ledger } from './ledger.ts';
import type { Order } from './ledger-records.ts';

/** Orders of one event that are due on one day stand together; each other order stands alone. */
export interface Due {
  readonly date: string;
  readonly group: string;
  readonly orders: Order[];
}

/** When an order is to be delivered; empty once nobody waits for it. */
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
