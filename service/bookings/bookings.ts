/*
 * Joins the routes of the booking area into one list. They all work on the same `Ledgers`, made
 * once for each context, so what one route changes is there for the others. Each route is then
 * passed through `notingReminders`, which is why a new group belongs inside the list, before the
 * `map`.
 */
import type { CreateArea } from '../core/area.ts';
import { autoScheduleRoutes } from './auto-schedule.ts';
import { availabilityRoutes } from './availability.ts';
import { calendarRoutes } from './calendar.ts';
import { eventRoutes } from './events.ts';
import { Ledgers } from './ledger.ts';
import { moneyRoutes } from './money.ts';
import { orderImageRoutes } from './order-images.ts';
import { orderRoutes } from './orders.ts';
import { parseRoutes } from './parse-text.ts';
import { pictureRoutes } from './pictures.ts';
import { planPageRoutes } from './plan-pages.ts';
import { presetRoutes } from './presets.ts';
import { notingReminders } from './reminders.ts';
import { taskRoutes } from './tasks.ts';
import { todoRoutes } from './todos.ts';
import { wholeLedgerRoutes } from './whole-ledger.ts';

/** The booking ledger: events, orders, money, tasks, calendar and open days. */
export const createBookings: CreateArea = (context) => {
  const ledgers = new Ledgers(context);
  return {
    switches: { native_bookings: true },
    // Ledger data is held by `Ledgers` and not by the area, so the question of who has left is
    // simply handed on.
    forget: (hasLeft) => ledgers.forget(hasLeft),
    routes: [
      ...wholeLedgerRoutes(ledgers),
      ...eventRoutes(ledgers),
      ...orderRoutes(ledgers),
      ...orderImageRoutes(ledgers),
      ...parseRoutes(ledgers),
      ...presetRoutes(ledgers),
      ...moneyRoutes(ledgers),
      ...todoRoutes(ledgers),
      ...taskRoutes(ledgers),
      ...calendarRoutes(ledgers),
      ...autoScheduleRoutes(ledgers),
      ...availabilityRoutes(ledgers),
      ...pictureRoutes(ledgers),
      ...planPageRoutes(ledgers),
    ].map(notingReminders(ledgers)),
  };
};
