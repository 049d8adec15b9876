import { perUser } from '../../state/per-session.ts';
import type { CalendarApi } from './calendar-api.ts';
import type { CalendarView } from './calendar-views.ts';

/** Saves the chosen view on the service. It outlives the page, as saving may take longer. */
export class ViewPreference {
  #unsaved: CalendarView | undefined;
  #saving: Promise<void> = Promise.resolve();

  /** A choice that is not saved yet: it counts more than the one that the service has stored. */
  get unsaved(): CalendarView | undefined {
    return this.#unsaved;
  }

  /** Sends one request at a time, and of several choices in a row only the last. */
  save(api: CalendarApi, view: CalendarView): Promise<void> {
    this.#unsaved = view;
    this.#saving = this.#saving.then(async () => {
      if (this.#unsaved !== view) return;
      try {
        await api.saveCalendarView(view);
        if (this.#unsaved === view) this.#unsaved = undefined;
      } catch {
        // The choice stays `unsaved`; the phone has stored it too.
      }
    });
    return this.#saving;
  }
}

export const viewPreferenceOf = perUser(() => new ViewPreference());
