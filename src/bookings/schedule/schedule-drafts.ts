import { type ReadonlySignal, signal } from '@preact/signals';
import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMap } from '../../net/json.ts';
import { isRefused } from '../../state/first-save.ts';
import { slotsAreValid } from './clock-slots.ts';
import type { ScheduleApi, ScheduleDraft } from './schedule-api.ts';

const pauseMs = 600;
const firstRetryMs = 5_000;
const longestRetryMs = 60_000;

export type SaveState = '' | 'saving' | 'saved' | 'failed';

/**
 * Saves the drafts of one event: one at a time, of each day the newest. What could not be saved is tried
 * again, also when the sheet has closed, and comes back when the day is opened meanwhile. Slots that overlap
 * wait here until they are put right.
 */
export class ScheduleDrafts {
  readonly #api: ScheduleApi;
  readonly #eventId: number;
  readonly #isSignedIn: () => boolean;
  readonly #unsaved = new Map<string, ScheduleDraft>();
  readonly #state = signal<SaveState>('');
  readonly state: ReadonlySignal<SaveState> = this.#state;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #isSending = false;
  #retryMs = firstRetryMs;

  constructor(api: ScheduleApi, eventId: number, isSignedIn: () => boolean) {
    this.#api = api;
    this.#eventId = eventId;
    this.#isSignedIn = isSignedIn;
  }

  /** The draft of a day: the one that still waits here, else the service's. */
  async load(date: string, closed: AbortSignal): Promise<JsonObject> {
    const waiting = this.#unsaved.get(date);
    if (waiting) return { ...waiting, saved: true };
    const reply = await this.#api.fetchAutoScheduleDraft(this.#eventId, date, closed);
    return asJsonMap(reply.draft);
  }

  saveSoon(draft: ScheduleDraft): void {
    this.#unsaved.set(draft.date, draft);
    this.#state.value = 'saving';
    this.#retryMs = firstRetryMs;
    this.#sendIn(pauseMs);
  }

  get #next(): ScheduleDraft | undefined {
    return [...this.#unsaved.values()].find((draft) => slotsAreValid(draft.slots));
  }

  #sendIn(ms: number): void {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => void this.flush(), ms);
  }

  /** Sends at once what waits. */
  async flush(): Promise<void> {
    clearTimeout(this.#timer);
    if (this.#isSending || !this.#next || !this.#isSignedIn()) return;
    this.#isSending = true;
    this.#state.value = 'saving';
    try {
      for (let next = this.#next; next; next = this.#next) {
        await this.#api.saveAutoScheduleDraft(this.#eventId, next);
        // A newer one of the same day has its own turn.
        if (this.#unsaved.get(next.date) === next) this.#unsaved.delete(next.date);
      }
      this.#state.value = 'saved';
    } catch (error) {
      this.#state.value = 'failed';
      // What the service refuses it would refuse again.
      if (!isRefused(error)) this.#sendIn(this.#retryMs);
      this.#retryMs = Math.min(this.#retryMs * 2, longestRetryMs);
    } finally {
      this.#isSending = false;
    }
  }
}
