import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import { ApiError, type JsonObject } from '../../net/api-error.ts';
import { asJsonMap, asJsonMapList, jsonIntOrNull, textOrEmpty } from '../../net/json.ts';
import { dayKeyYmd, isDay } from '../../state/days.ts';
import { FirstSave } from '../../state/first-save.ts';
import { FormDraft } from '../../state/form-draft.ts';
import { mergeChanges } from '../../state/merge-changes.ts';
import { generalFailure } from '../../state/page-state.ts';
import { noteSave, savesEnded } from '../../state/saves-under-way.ts';
import { handleMiniAppApiError, recoverInForm } from '../../state/screen-recovery.ts';
import { type ErrorRecovery, ScreenState } from '../../state/screen-state.ts';
import { onLedgerChanged, tellLedgerChanged } from '../common/ledger-news.ts';
import { loadAgainLater } from '../common/load-again.ts';
import { sendChange } from '../common/send-change.ts';
import type { LedgerScope } from '../frame/ledger-page-state.ts';
import { EventsApi } from './events-api.ts';

/** The event to edit, or the day on which a new one begins. */
export interface EventRoute {
  readonly eventId?: number;
  readonly date?: string;
}

interface EventRecord {
  readonly kind: number;
  readonly title: string;
  readonly city: string;
  readonly venue: string;
  readonly start_date: string;
  readonly end_date: string;
  readonly note: string;
}

function recordOf(event: JsonObject, today: string): EventRecord {
  const start = textOrEmpty(event.start_date) || today;
  return {
    kind: jsonIntOrNull(event.kind) ?? 1,
    title: textOrEmpty(event.title).trim(),
    city: textOrEmpty(event.city).trim(),
    venue: textOrEmpty(event.venue).trim(),
    start_date: start,
    end_date: textOrEmpty(event.end_date) || start,
    note: textOrEmpty(event.note),
  };
}

/** One event while it is written. What is not saved waits as a draft. */
export class EventEditorState extends ScreenState {
  readonly eventId: number | undefined;
  /** The texts are written by their inputs. */
  readonly title = signal('');
  readonly city = signal('');
  readonly venue = signal('');
  readonly note = signal('');
  readonly #kind = signal(1);
  readonly kind: ReadonlySignal<number> = this.#kind;
  readonly #startDate = signal('');
  readonly startDate: ReadonlySignal<string> = this.#startDate;
  readonly #endDate = signal('');
  readonly endDate: ReadonlySignal<string> = this.#endDate;
  readonly #isReady = signal(false);
  readonly isReady: ReadonlySignal<boolean> = this.#isReady;
  readonly #loadError = signal('');
  readonly loadError: ReadonlySignal<string> = this.#loadError;
  readonly #app: LedgerScope;
  readonly #api: EventsApi;
  readonly #recover: ErrorRecovery;
  readonly #firstSave: FirstSave<JsonObject>;
  readonly #draft: FormDraft;
  /** The event as it was last loaded. */
  #shown: EventRecord | undefined;
  /** Something changed while a request was under way, or by it. */
  #hasMissedNews = false;

  /** What the service takes, always in this order: drafts are compared as text. */
  readonly record = computed<EventRecord>(() => ({
    kind: this.#kind.value,
    title: this.title.value.trim(),
    city: this.city.value.trim(),
    venue: this.venue.value.trim(),
    start_date: this.#startDate.value,
    end_date: this.#endDate.value || this.#startDate.value,
    note: this.note.value,
  }));

  constructor(app: LedgerScope, { eventId, date = '' }: EventRoute) {
    super();
    this.eventId = eventId;
    this.#app = app;
    this.#api = new EventsApi(app.api);
    this.#recover = handleMiniAppApiError(app);
    this.#firstSave = new FirstSave({
      client: app.api,
      kind: 'event',
      findEqual: (body) => this.#findEqualEvents(body),
      add: (body) => this.#api.saveEvent(undefined, body),
      change: (id, body) => this.#api.saveEvent(id, body),
      idOf: (event) => jsonIntOrNull(event.event_id),
    });
    this.#fill({ start_date: isDay(date) ? date : '' });
    this.#draft = new FormDraft({
      deps: app.deps,
      kind: 'booking-event',
      id: eventId ?? 'new',
      write: () => ({ ...this.record.value }),
      read: (draft) => this.#fill(draft),
      firstSave: this.#firstSave,
    });
    this.register(() => this.#draft.close());
    // What was wrong may be right now.
    this.register(this.record.subscribe(() => this.showError('')));
    this.register(onLedgerChanged(() => void this.#hearNews(), this));
  }

  get offersDraft(): boolean {
    return this.#draft.isOffered.value;
  }

  get #today(): string {
    return dayKeyYmd(this.#app.deps.clock.now());
  }

  #fill(event: JsonObject): void {
    const record = recordOf(event, this.#today);
    batch(() => {
      this.#kind.value = record.kind;
      this.title.value = record.title;
      this.city.value = record.city;
      this.venue.value = record.venue;
      this.note.value = record.note;
      this.#startDate.value = record.start_date;
      this.#endDate.value = record.end_date;
    });
  }

  async load(): Promise<void> {
    const { eventId } = this;
    try {
      await savesEnded(this.#app.api, 'event', [eventId]);
      let version: string | undefined;
      if (eventId !== undefined) {
        const reply = await this.newest('event', (signal) =>
          this.#api.fetchEvent(eventId, this.#today, signal),
        );
        if (!reply) return;
        const event = asJsonMap(reply.event);
        version = textOrEmpty(event.updated_at);
        this.#show(recordOf(event, this.#today));
      }
      const draft = await this.#draft.stored(version);
      if (!this.isShown) return;
      this.#shown ??= this.record.value;
      this.#draft.begin({ ...this.#shown }, draft);
      this.#isReady.value = true;
    } catch (error) {
      const isFirst = this.#loadError.value === '';
      this.#loadError.value = error instanceof ApiError ? error.message : generalFailure;
      if (!(error instanceof ApiError)) throw error;
      loadAgainLater(error, () => void this.load(), this.closed);
      if (isFirst) await this.#recover(error);
    }
  }

  /** Shows the event around what was typed since it was shown last. */
  #show(event: EventRecord): void {
    const typed = this.record.value;
    const merged = mergeChanges(typed, this.#shown ?? typed, event);
    // The record is trimmed: written back without need it would take a space from someone typing.
    if (JSON.stringify(merged) !== JSON.stringify(typed)) this.#fill({ ...merged });
    this.#shown = event;
  }

  /** Something was saved elsewhere, or by this form without an answer. */
  async #hearNews(): Promise<void> {
    this.#hasMissedNews = this.busy.value;
    if (!this.#isReady.value || this.#hasMissedNews) return;
    await (this.eventId === undefined ? this.#draft.followSaves() : this.load());
  }

  restoreDraft(): void {
    this.#draft.restore();
  }

  discardDraft(): void {
    this.#draft.discard();
  }

  /** An event never ends before it starts. */
  setStartDate(day: string): void {
    batch(() => {
      this.#startDate.value = day;
      if (this.#endDate.value < day) this.#endDate.value = day;
    });
  }

  setEndDate(day: string): void {
    this.#endDate.value = day;
  }

  /** Gives the event's id once the service has it and the form may close. */
  async save(): Promise<number | undefined> {
    if (this.busy.value) return undefined;
    const typed = this.record.value;
    if (!typed.title) {
      this.showError('请填写标题。', this.title);
      return undefined;
    }
    // A load under way would change what the typed words are compared with.
    void this.newest('event', async () => undefined);
    let id = this.eventId;
    const saving = this.run(async () => {
      const event = await sendChange(this, () => this.#send(typed));
      id ??= jsonIntOrNull(event.event_id) ?? 0;
      // What was typed since waits as a draft of what the service has now.
      await this.#draft.settle({ ...typed }, id, textOrEmpty(event.updated_at));
      tellLedgerChanged(this);
    }, this.#tell);
    noteSave(this.#app.api, 'event', this.eventId, saving);
    const isSaved = await saving;
    // Its answer was lost: what is typed from now on is kept for the event as it has become.
    if (!isSaved && this.#hasMissedNews && this.isShown) void this.#hearNews();
    return isSaved ? id : undefined;
  }

  async #send(typed: EventRecord): Promise<JsonObject> {
    const { eventId } = this;
    if (eventId === undefined) return this.#firstSave.send({ ...typed });
    // Another phone may have changed it since it was shown here.
    const { event } = await this.#api.fetchEvent(eventId, this.#today);
    const now = recordOf(asJsonMap(event), this.#today);
    return this.#firstSave.change(eventId, { ...mergeChanges(typed, this.#shown ?? now, now) });
  }

  readonly #tell: ErrorRecovery = (error) => {
    // The draft says whether the event may have arrived.
    this.#draft.keep();
    return recoverInForm(this, this.#recover)(error);
  };

  async #findEqualEvents(body: JsonObject): Promise<number[]> {
    const { events } = await this.#api.fetchBookingsHome(this.#today);
    const isEqual = (event: JsonObject) => Object.entries(body).every(([key, value]) => event[key] === value);
    return asJsonMapList(events)
      .filter(isEqual)
      .flatMap((event) => jsonIntOrNull(event.event_id) ?? []);
  }

  /** Its orders stay, without an event. True when it is gone. */
  async deleteEvent(): Promise<boolean> {
    const { eventId } = this;
    if (eventId === undefined) return false;
    return this.run(
      async () => {
        await sendChange(this, () => this.#api.deleteEvent(eventId));
        await this.#draft.end();
        tellLedgerChanged(this);
      },
      recoverInForm(this, this.#recover),
    );
  }
}
