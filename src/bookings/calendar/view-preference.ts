import type { ReadonlySignal } from '@preact/signals';
import { SessionMemory } from '../../state/session-memory.ts';
import type { CalendarApi } from './calendar-api.ts';
import type { CalendarView } from './calendar-views.ts';

/** Tells the service which view the user chose. It outlives the page, for a choice may not have arrived. */
export class ViewPreference {
  #unsaved: CalendarView | undefined;
  #saving: Promise<void> = Promise.resolve();

  /** The choice that the service has not confirmed: it is newer than the service's. */
  get unsaved(): CalendarView | undefined {
    return this.#unsaved;
  }

  /** One request at a time, and of several choices in a row only the last. */
  save(api: CalendarApi, view: CalendarView): Promise<void> {
    this.#unsaved = view;
    this.#saving = this.#saving.then(async () => {
      if (this.#unsaved !== view) return;
      try {
        await api.saveCalendarView(view);
        if (this.#unsaved === view) this.#unsaved = undefined;
      } catch {
        // The phone has kept the choice, and it stays unsaved.
      }
    });
    return this.#saving;
  }
}

const kept = new SessionMemory<ViewPreference | undefined>(undefined);

export function viewPreference(session: ReadonlySignal<number>): ViewPreference {
  const preference = kept.read(session) ?? new ViewPreference();
  kept.write(session, preference);
  return preference;
}
