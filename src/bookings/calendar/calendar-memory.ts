import type { ReadonlySignal } from '@preact/signals';
import { SessionMemory } from '../frame/session-memory.ts';
import type { CalendarApi } from './calendar-api.ts';
import type { LoadedCalendar } from './calendar-data.ts';
import type { CalendarLayers } from './calendar-layers.ts';
import type { CalendarView } from './calendar-views.ts';

/** Where the user is in the calendar. */
export interface CalendarPlace {
  readonly viewMode: CalendarView;
  /** The day around which the view is built. */
  readonly anchorDay: string;
  readonly selectedDay: string;
  /** The half hour touched last in a time grid, or the empty text. */
  readonly pickedTime: string;
}

/** How far the page and the hours in it are scrolled. */
export interface CalendarScroll {
  page: number;
  /** The hours of one period; those of another begin at their own place. */
  grid?: { readonly key: string; readonly top: number };
}

export interface LeftCalendar {
  readonly place: CalendarPlace;
  readonly layers: CalendarLayers;
  readonly loaded: LoadedCalendar | undefined;
  readonly scroll: CalendarScroll;
}

/** After this long one rather begins with today. */
const keptMs = 30 * 60_000;

/** What the calendar knows beyond its page, which is thrown away whenever something is opened from it. */
export class CalendarMemory {
  #left: (LeftCalendar & { readonly at: number }) | undefined;
  #unsavedView: CalendarView | undefined;
  #saving: Promise<void> = Promise.resolve();

  keep(left: LeftCalendar, now: number): void {
    this.#left = { ...left, at: now };
  }

  /** Where the user left the calendar a moment ago; told once. */
  take(now: number): LeftCalendar | undefined {
    const left = this.#left;
    this.#left = undefined;
    return left && now - left.at < keptMs ? left : undefined;
  }

  /** The view chosen here that the service has not confirmed: it is newer than the service's. */
  get unsavedView(): CalendarView | undefined {
    return this.#unsavedView;
  }

  /** Tells the service the chosen view: one at a time, and of several in a row only the last. */
  saveView(api: CalendarApi, view: CalendarView): Promise<void> {
    this.#unsavedView = view;
    this.#saving = this.#saving.then(async () => {
      if (this.#unsavedView !== view) return;
      try {
        await api.saveCalendarView(view);
        if (this.#unsavedView === view) this.#unsavedView = undefined;
      } catch {
        // The phone has kept the choice, and it stays unsaved.
      }
    });
    return this.#saving;
  }
}

const memory = new SessionMemory<CalendarMemory | undefined>(undefined);

/** One memory for each session: another user begins anew. */
export function calendarMemory(session: ReadonlySignal<number>): CalendarMemory {
  const kept = memory.read(session) ?? new CalendarMemory();
  memory.write(session, kept);
  return kept;
}
