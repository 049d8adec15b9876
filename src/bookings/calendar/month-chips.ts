/*
 * Turns the entries of one day into a flat list of coloured chips for a month cell. Cancelled
 * bookings drop out first, then each event's chip counts its orders, and the remaining bookings
 * get chips of their own.
 */
import { joinWords } from '../common/join-parts.ts';
import { isCancelled, type ListedOrder, shootKind } from '../common/listed-order.ts';
import { dueTime } from '../common/listed-todo.ts';
import { bookingColour, type CalendarDayEntries, dueText } from './calendar-entries.ts';
import { layerColours } from './calendar-layers.ts';

export interface MonthChip {
  readonly text: string;
  readonly colour: string;
  readonly testId?: string;
}

/** The entries of a day in a cell of the month. An event's orders are counted in its chip. */
export function monthChipsForDay(entries: CalendarDayEntries): readonly MonthChip[] {
  const eventIds = new Set(entries.events.map(({ id }) => id));
  const bookings = entries.bookings.filter((booking) => !isCancelled(booking));
  // With three orders of event 7, one of them cancelled, the event's chip ends in "2 单" and none
  // of the three has its own chip. An order whose event is not among this day's events keeps its
  // chip.
  const ordersOf = (id: number) =>
    bookings.filter(({ isOfEvent, eventId }) => isOfEvent && eventId === id).length;
  // The order is a ranking, because a full cell cuts the list at its end: events stay longest,
  // single bookings go first.
  return [
    ...entries.events.map(({ id, title }) => ({
      text: title + (ordersOf(id) > 0 ? ` · ${ordersOf(id)} 单` : ''),
      colour: layerColours.events,
      testId: `cal-month-span-${id}`,
    })),
    ...entries.dues.map((due) => ({ text: dueText(due), colour: layerColours.dues })),
    ...entries.todos.map((todo) => ({
      text: joinWords(dueTime(todo), todo.title),
      colour: layerColours.todos,
    })),
    ...entries.schedule.map(({ date, endDate, time, title }) => ({
      text: joinWords(date === endDate ? time : '', title),
      colour: layerColours.schedule,
    })),
    ...entries.plans.map(({ id, startTime, title }) => ({
      text: joinWords(startTime, title),
      colour: layerColours.bookings,
      testId: `cal-plan-chip-${id}`,
    })),
    ...bookings
      .filter(({ isOfEvent, eventId }) => !(isOfEvent && eventIds.has(eventId ?? 0)))
      .map((booking) => ({
        text: joinWords(booking.startTime, nameOf(booking)),
        colour: bookingColour(booking),
        testId: `cal-month-booking-${booking.id}`,
      })),
  ];
}

/**
 * `||` also passes over an empty string, which `??` would show as a blank name.
 */
const nameOf = (booking: ListedOrder) => booking.clientCn || booking.character || shootKind(booking);
