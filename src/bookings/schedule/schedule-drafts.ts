import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMap } from '../../net/json.ts';
import { SaveQueue } from '../../state/save-queue.ts';
import { slotsAreValid } from './clock-slots.ts';
import type { ScheduleApi, ScheduleDraft } from './schedule-api.ts';

/** The drafts of one event, one for each day. Slots that overlap wait here until they are put right. */
export class ScheduleDrafts {
  readonly #api: ScheduleApi;
  readonly #eventId: number;
  readonly #queue: SaveQueue<string, ScheduleDraft>;

  constructor(api: ScheduleApi, eventId: number, isSignedIn: () => boolean) {
    this.#api = api;
    this.#eventId = eventId;
    this.#queue = new SaveQueue({
      save: (_date, draft) => api.saveAutoScheduleDraft(eventId, draft),
      isFit: (draft) => slotsAreValid(draft.slots),
      isSignedIn,
    });
  }

  get state() {
    return this.#queue.state;
  }

  /** The draft of a day: the one that still waits here, else the service's. */
  async load(date: string, closed: AbortSignal): Promise<JsonObject> {
    const waiting = this.#queue.waiting(date);
    if (waiting) return { ...waiting, saved: true };
    const reply = await this.#api.fetchAutoScheduleDraft(this.#eventId, date, closed);
    return asJsonMap(reply.draft);
  }

  saveSoon(draft: ScheduleDraft): void {
    this.#queue.saveSoon(draft.date, draft);
  }

  flush(): Promise<void> {
    return this.#queue.flush();
  }
}
