import { type ReadonlySignal, signal } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';
import { ScreenState } from '../../state/screen-state.ts';
import type { JsonObject } from '../../values/json.ts';
import type { CalendarWhere, PhotoCalendarApi } from './photo-calendar-api.ts';

const dayForm = /^\d{4}-\d{2}-\d{2}$/;

/** The light of one day at one place; nothing while one of them is unknown, or when the request fails. */
export class SunSummaryCardState extends ScreenState {
  readonly #api: PhotoCalendarApi;
  readonly #reply = signal<JsonObject | undefined>(undefined);
  readonly reply: ReadonlySignal<JsonObject | undefined> = this.#reply;

  constructor(api: PhotoCalendarApi) {
    super();
    this.#api = api;
  }

  async load(where: CalendarWhere, date: string): Promise<void> {
    const isKnown = Object.keys(where).length > 0 && dayForm.test(date);
    // A summary that another page has loaded shows at once.
    const there = isKnown && this.#api.knownSummary(where, date);
    if (there) this.#reply.value = there;
    try {
      const reply = await this.newest('summary', async (signal) =>
        isKnown ? await this.#api.fetchSummary(where, date, signal) : null,
      );
      if (reply !== undefined) this.#reply.value = reply ?? undefined;
    } catch (error) {
      this.#reply.value = undefined;
      if (!(error instanceof ApiError)) throw error;
    }
  }
}
