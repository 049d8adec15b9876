import { type Signal, signal } from '@preact/signals';
import { perUser } from '../../state/per-session.ts';

const rememberedEventDayFilters = perUser(() => new Map<number, Signal<string>>());

/** The day last chosen on an event's page: "all", "none" for the orders without one, or the day itself. */
export function dayFilterOf(
  app: Parameters<typeof rememberedEventDayFilters>[0],
  eventId: number,
): Signal<string> {
  const filters = rememberedEventDayFilters(app);
  const filter = filters.get(eventId) ?? signal('all');
  filters.set(eventId, filter);
  return filter;
}
