import type { JsonObject } from '../../net/api-error.ts';
import { jsonIntOrNull, textOrEmpty } from '../../net/json.ts';
import { isConventionEntry } from '../frame/entry-routes.ts';
import { bookingColour, type CalendarDayEntries, isCancelled } from './calendar-entries.ts';
import { layerColours } from './calendar-layers.ts';

export interface MonthChip {
  readonly text: string;
  readonly colour: string;
  readonly testId?: string;
}

const withTime = (time: unknown, text: unknown) =>
  [textOrEmpty(time), textOrEmpty(text)].filter(Boolean).join(' ');

/** What a cell of the month says about its day. An event speaks for its orders. */
export function monthChipsForDay(entries: CalendarDayEntries): readonly MonthChip[] {
  const eventIds = new Set(entries.events.map(eventIdOf));
  const isInEvent = (booking: JsonObject) => isConventionEntry(booking) && eventIds.has(eventIdOf(booking));
  const bookings = entries.bookings.filter((booking) => !isCancelled(booking));

  const eventChip = (event: JsonObject): MonthChip => {
    const id = eventIdOf(event);
    const count = bookings.filter(
      (booking) => isConventionEntry(booking) && eventIdOf(booking) === id,
    ).length;
    return {
      text: textOrEmpty(event.title) + (count > 0 ? ` · ${count} 单` : ''),
      colour: layerColours.events,
      testId: `cal-month-span-${textOrEmpty(event.event_id)}`,
    };
  };
  return [
    ...entries.events.map(eventChip),
    ...entries.dues.map((due) => ({
      text: `交片截止 ${jsonIntOrNull(due.count) ?? 0}`,
      colour: layerColours.dues,
    })),
    ...entries.todos.map((todo) => ({ text: withTime(todo.time, todo.title), colour: layerColours.todos })),
    ...entries.schedule.map((item) => ({
      text: withTime(item.date === item.end_date ? item.time : '', item.title),
      colour: layerColours.schedule,
    })),
    ...entries.plans.map((plan) => ({
      text: withTime(plan.start, plan.title),
      colour: layerColours.bookings,
      testId: `cal-plan-chip-${textOrEmpty(plan.plan_id)}`,
    })),
    ...bookings
      .filter((booking) => !isInEvent(booking))
      .map((booking) => ({
        text: withTime(booking.start_time, nameOf(booking)),
        colour: bookingColour(booking),
        testId: `cal-month-booking-${textOrEmpty(booking.booking_id)}`,
      })),
  ];
}

const eventIdOf = (entry: JsonObject) => jsonIntOrNull(entry.event_id);

const nameOf = (booking: JsonObject) =>
  textOrEmpty(booking.client_cn) ||
  textOrEmpty(booking.character_text) ||
  (isConventionEntry(booking) ? '漫展' : '正片');
