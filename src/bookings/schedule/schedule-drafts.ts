import { MiniAppDraftStore, newFormId, readLeftDrafts, replaceLeftDraft } from '../../state/draft-store.ts';
import type { DraftPhone } from '../../state/form-draft.ts';
import { mergeChanges } from '../../state/merge-changes.ts';
import { saveChanges } from '../../state/saving/save-changes.ts';
import { SaveQueue } from '../../state/saving/save-queue.ts';
import { asJsonMap, isJsonObject, type JsonObject, textOrEmpty } from '../../values/json.ts';
import { slotsAreValid } from './clock-slots.ts';
import { type DayPlan, draftOf, isSamePlan, planOf } from './day-plan.ts';
import type { ScheduleApi } from './schedule-api.ts';
import { type KeptDraft, readDraft, type ScheduleDraft } from './schedule-records.ts';

const storedKind = 'schedule';

const nothingPlanned = (date: string): ScheduleDraft => ({ date, slots: [], choices: {} });

const readStored = (json: JsonObject) => readDraft({ ...json, saved: true }, textOrEmpty(json.date));

interface ScheduleDraftsOptions {
  readonly api: ScheduleApi;
  readonly phone: DraftPhone;
  readonly eventId: number;
  readonly isSignedIn: () => boolean;
}

/**
 * The drafts of one event, one for each day. Changes that are not saved yet are kept on the phone, and sent
 * when the event is opened again. Slots that overlap are not sent until the user has corrected them.
 */
export class ScheduleDrafts {
  readonly #api: ScheduleApi;
  readonly #phone: DraftPhone;
  readonly #eventId: number;
  readonly #queue: SaveQueue<string, ScheduleDraft>;
  /** Each day as it was before the unsaved changes: the base for merging them. */
  readonly #shown = new Map<string, ScheduleDraft>();
  /** Where the unsaved changes of each day are kept on the phone. */
  readonly #stores = new Map<string, MiniAppDraftStore>();
  /** Resolves once changes that an earlier run of the app has left are in the queue. */
  readonly #isReady: Promise<void>;
  #saving: Promise<void> = Promise.resolve();

  constructor({ api, phone, eventId, isSignedIn }: ScheduleDraftsOptions) {
    this.#api = api;
    this.#phone = phone;
    this.#eventId = eventId;
    this.#queue = new SaveQueue({
      save: (_date, draft) => {
        this.#saving = this.#save(draft);
        return this.#saving;
      },
      isFit: (draft) => slotsAreValid(draft.slots),
      isSignedIn,
    });
    this.#isReady = this.#takeUp();
  }

  get state() {
    return this.#queue.state;
  }

  isWaiting(date: string): boolean {
    return this.#queue.waiting(date) !== undefined;
  }

  async #takeUp(): Promise<void> {
    const { secureStorage } = this.#phone;
    const left = await readLeftDrafts(secureStorage, storedKind, this.#eventId);
    for (const one of left.toReversed()) {
      const typed = readStored(one.data);
      const { date } = typed;
      const shown = isJsonObject(one.data.shown) ? readStored(one.data.shown) : nothingPlanned(date);
      // Two windows may each have left changes of the same day: they are merged.
      const other = this.#queue.waiting(date);
      if (!other) this.#shown.set(date, shown);
      this.saveSoon(
        other ? draftOf(mergeChanges(planOf(typed), planOf(shown), planOf(other)), typed) : typed,
      );
      // The old copy is deleted only once the new one is written: the app may end in between, or the phone be
      // full.
      const isWritten = await this.#stores.get(date)?.flush();
      if (isWritten !== false) await replaceLeftDraft(secureStorage, one);
    }
  }

  /** The draft of a day: with unsaved changes the one on the phone, else the service's. */
  async load(date: string, closed: AbortSignal): Promise<KeptDraft> {
    await this.#isReady;
    const waiting = this.#queue.waiting(date);
    return waiting ? { ...waiting, isSaved: true } : this.#fetch(date, closed);
  }

  /** Notes what the screen shows: later changes are merged on this base. */
  show(draft: ScheduleDraft): void {
    if (!this.isWaiting(draft.date)) this.#shown.set(draft.date, draft);
  }

  /**
   * Saves waiting changes, then gives the day if another phone has changed it for these guests. The saved plan also
   * keeps the picks of guests who are cancelled or come on another day.
   */
  async follow(
    date: string,
    guests: ReadonlySet<string>,
    closed: AbortSignal,
  ): Promise<KeptDraft | undefined> {
    await this.#queue.flush();
    await this.#saving.catch(() => {});
    const shown = this.#shown.get(date);
    const draft = await this.#fetch(date, closed);
    // The user has changed the day during the request: the reply is older than that.
    if (this.isWaiting(date) || this.#shown.get(date) !== shown) return undefined;
    const isNews =
      draft.isSaved && shown !== undefined && !isSamePlan(planOf(draft, guests), planOf(shown, guests));
    return isNews ? draft : undefined;
  }

  #fetch(date: string, closed?: AbortSignal): Promise<KeptDraft> {
    return this.#api.fetchAutoScheduleDraft(this.#eventId, date, closed);
  }

  async #save(draft: ScheduleDraft): Promise<void> {
    const { date } = draft;
    await saveChanges<DayPlan, unknown>({
      client: this.#api.client,
      typed: planOf(draft),
      shown: planOf(this.#shown.get(date) ?? nothingPlanned(date)),
      read: async () => {
        const now = await this.#fetch(date);
        return now.isSaved ? planOf(now) : undefined;
      },
      write: (plan) => this.#api.saveAutoScheduleDraft(this.#eventId, draftOf(plan, draft)),
    });
    this.#shown.set(date, draft);
    const newest = this.#queue.waiting(date);
    if (newest && newest !== draft) this.#store(newest);
    else this.#dropStored(date);
  }

  saveSoon(draft: ScheduleDraft): void {
    this.#queue.saveSoon(draft.date, draft);
    this.#store(draft);
  }

  #store(draft: ScheduleDraft): void {
    const { date } = draft;
    const store =
      this.#stores.get(date) ??
      new MiniAppDraftStore(this.#phone, storedKind, newFormId(this.#phone, this.#eventId));
    this.#stores.set(date, store);
    store.saveSoon({ ...draft, shown: asJsonMap(this.#shown.get(date)) });
  }

  #dropStored(date: string): void {
    const store = this.#stores.get(date);
    this.#stores.delete(date);
    void store?.clear();
    store?.close();
  }

  /** Saves waiting changes at once, also those that an earlier run of the app has left. */
  async flush(): Promise<void> {
    await Promise.all([...this.#stores.values()].map((store) => store.flush()));
    await this.#isReady;
    await this.#queue.flush();
  }
}
