import { saveChanges } from '../../state/save-changes.ts';
import { SaveQueue } from '../../state/save-queue.ts';
import { slotsAreValid } from './clock-slots.ts';
import { type DayPlan, draftOf, isSamePlan, planOf } from './day-plan.ts';
import type { ScheduleApi } from './schedule-api.ts';
import type { KeptDraft, ScheduleDraft } from './schedule-records.ts';

const nothingPlanned = planOf({ slots: [], choices: {} });

/** The drafts of one event, one for each day. Slots that overlap wait here until they are put right. */
export class ScheduleDrafts {
  readonly #api: ScheduleApi;
  readonly #eventId: number;
  readonly #queue: SaveQueue<string, ScheduleDraft>;
  /** Each day as it was before the changes that wait. */
  readonly #shown = new Map<string, DayPlan>();
  #saving: Promise<void> = Promise.resolve();

  constructor(api: ScheduleApi, eventId: number, isSignedIn: () => boolean) {
    this.#api = api;
    this.#eventId = eventId;
    this.#queue = new SaveQueue({
      save: (_date, draft) => {
        this.#saving = this.#save(draft);
        return this.#saving;
      },
      isFit: (draft) => slotsAreValid(draft.slots),
      isSignedIn,
    });
  }

  get state() {
    return this.#queue.state;
  }

  /** The draft of a day: the one that still waits here, else the service's. */
  async load(date: string, closed: AbortSignal): Promise<KeptDraft> {
    const waiting = this.#queue.waiting(date);
    return waiting ? { ...waiting, isSaved: true } : this.#fetch(date, closed);
  }

  /** The day is on the screen like this: what is changed counts from there. */
  show(draft: ScheduleDraft): void {
    if (!this.#queue.waiting(draft.date)) this.#shown.set(draft.date, planOf(draft));
  }

  /** Sends what waits, and gives the day as another phone has left it since, if one has. */
  async follow(date: string, closed: AbortSignal): Promise<KeptDraft | undefined> {
    await this.#queue.flush();
    await this.#saving.catch(() => {});
    const shown = this.#shown.get(date);
    const draft = await this.#fetch(date, closed);
    // What was changed here meanwhile is newer.
    if (this.#queue.waiting(date) || this.#shown.get(date) !== shown) return undefined;
    const isNews = draft.isSaved && shown !== undefined && !isSamePlan(planOf(draft), shown);
    return isNews ? draft : undefined;
  }

  #fetch(date: string, closed?: AbortSignal): Promise<KeptDraft> {
    return this.#api.fetchAutoScheduleDraft(this.#eventId, date, closed);
  }

  async #save(draft: ScheduleDraft): Promise<void> {
    const typed = planOf(draft);
    await saveChanges({
      client: this.#api.client,
      typed,
      shown: this.#shown.get(draft.date) ?? nothingPlanned,
      read: async () => {
        const now = await this.#fetch(draft.date);
        return now.isSaved ? planOf(now) : undefined;
      },
      write: (plan) => this.#api.saveAutoScheduleDraft(this.#eventId, draftOf(plan, draft)),
    });
    this.#shown.set(draft.date, typed);
  }

  saveSoon(draft: ScheduleDraft): void {
    this.#queue.saveSoon(draft.date, draft);
  }

  flush(): Promise<void> {
    return this.#queue.flush();
  }
}
