import { batch, computed, effect, type ReadonlySignal, signal } from '@preact/signals';
import { ApiError, type JsonObject } from '../../net/api-error.ts';
import { asJsonMap, asJsonMapList, jsonIntOrNull, textOrEmpty } from '../../net/json.ts';
import { dayKeyYmd, isDay } from '../../state/days.ts';
import { MiniAppDraftStore } from '../../state/draft-store.ts';
import { FirstSave } from '../../state/first-save.ts';
import { type ErrorRecovery, ScreenState } from '../../state/screen-state.ts';
import { handleMiniAppApiError } from '../common/api-errors.ts';
import { onLedgerChanged, tellLedgerChanged } from '../common/ledger-news.ts';
import { loadAgainLater } from '../common/load-again.ts';
import { noteSave, savesEnded } from '../common/saves-under-way.ts';
import { sendChange } from '../common/send-change.ts';
import { generalFailure, type LedgerScope } from '../frame/ledger-page-state.ts';
import { EventsApi } from './events-api.ts';

/** The event to edit, or the day on which a new one begins. */
export interface EventRoute {
  readonly eventId?: number;
  readonly date?: string;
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
  readonly #offeredDraft = signal<JsonObject | undefined>(undefined);
  readonly #app: LedgerScope;
  readonly #api: EventsApi;
  readonly #recover: ErrorRecovery;
  readonly #drafts: MiniAppDraftStore;
  readonly #firstSave: FirstSave;
  /** The form's text as it was loaded. */
  #snapshot = '';
  /** Saved or deleted: this form has no draft any more. */
  #isOver = false;

  /** What the service takes, always in this order: drafts are compared as text. */
  readonly record = computed(() => ({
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
    this.#drafts = this.#draftsOf(eventId ?? 'new');
    this.register(() => this.#drafts.close());
    this.#firstSave = new FirstSave({
      find: (sent) => this.#findEvent(sent),
      save: (id, body) => this.#api.saveEvent(id, body),
      onSending: () => {
        this.#drafts.saveSoon(this.#draft);
        void this.#drafts.flush();
      },
    });
    this.#fill({ start_date: isDay(date) ? date : '' });
    this.register(
      effect(() => {
        this.record.value;
        this.#keepDraft();
      }),
    );
    this.register(onLedgerChanged(() => void this.#forgetSavedDraft(), this));
  }

  get offersDraft(): boolean {
    return this.#offeredDraft.value !== undefined;
  }

  #draftsOf(id: number | string): MiniAppDraftStore {
    return new MiniAppDraftStore(this.#app.deps, 'booking-event', id);
  }

  get #today(): string {
    return dayKeyYmd(this.#app.deps.clock.now());
  }

  get #text(): string {
    return JSON.stringify(this.record.value);
  }

  get #draft(): JsonObject {
    const { unanswered } = this.#firstSave;
    return unanswered ? { ...this.record.value, unanswered } : this.record.value;
  }

  #fill(event: JsonObject): void {
    const start = textOrEmpty(event.start_date) || this.#today;
    batch(() => {
      this.#kind.value = jsonIntOrNull(event.kind) ?? 1;
      this.title.value = textOrEmpty(event.title);
      this.city.value = textOrEmpty(event.city);
      this.venue.value = textOrEmpty(event.venue);
      this.note.value = textOrEmpty(event.note);
      this.#startDate.value = start;
      this.#endDate.value = textOrEmpty(event.end_date) || start;
    });
  }

  async load(): Promise<void> {
    const { eventId } = this;
    try {
      await savesEnded(this.#app.api, 'event', [eventId]);
      if (eventId !== undefined) {
        const reply = await this.newest('event', (signal) =>
          this.#api.fetchEvent(eventId, this.#today, signal),
        );
        if (!reply) return;
        const event = asJsonMap(reply.event);
        this.#drafts.version = textOrEmpty(event.updated_at);
        this.#fill(event);
      }
      this.#snapshot = this.#text;
      const draft = await this.#drafts.load();
      if (!this.isShown) return;
      if (draft && this.#textOfDraft(draft) !== this.#snapshot) this.#offeredDraft.value = draft;
      this.#isReady.value = true;
    } catch (error) {
      const isFirst = this.#loadError.value === '';
      this.#loadError.value = error instanceof ApiError ? error.message : generalFailure;
      if (!(error instanceof ApiError)) throw error;
      loadAgainLater(error, () => void this.load(), this.closed);
      if (isFirst) await this.#recover(error);
    }
  }

  #textOfDraft({ unanswered: _, ...record }: JsonObject): string {
    return JSON.stringify(record);
  }

  restoreDraft(): void {
    const draft = this.#offeredDraft.value;
    if (!draft) return;
    this.#firstSave.restore(draft.unanswered);
    this.#offeredDraft.value = undefined;
    this.#fill(draft);
  }

  discardDraft(): void {
    this.#offeredDraft.value = undefined;
    this.#keepDraft();
  }

  /** Runs at each change. A draft that is still on offer gives way only to newer words. */
  #keepDraft(): void {
    if (!this.#isReady.peek() || this.#isOver) return;
    // What was wrong may be right now.
    this.showError('');
    const draft = this.#text === this.#snapshot ? this.#offeredDraft.peek() : this.#draft;
    if (draft) this.#drafts.saveSoon(draft);
    else void this.#drafts.clear();
  }

  /** The form that stood here before may have been left while its save was under way. */
  async #forgetSavedDraft(): Promise<void> {
    if (this.#offeredDraft.value && !(await this.#drafts.load())) this.#offeredDraft.value = undefined;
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
    const sent = this.#text;
    const body = this.record.value;
    if (!body.title) {
      this.showError('请填写标题。');
      return undefined;
    }
    let id = this.eventId ?? 0;
    const saving = this.run(async () => {
      const reply = await sendChange(this, () =>
        this.eventId === undefined ? this.#firstSave.send(body) : this.#api.saveEvent(this.eventId, body),
      );
      const event = asJsonMap(reply.event);
      id = jsonIntOrNull(event.event_id) ?? id;
      await this.#settle(id, event, sent);
    }, this.#tell);
    noteSave(this.#app.api, 'event', this.eventId, saving);
    return (await saving) ? id : undefined;
  }

  /** What was typed since the event was sent waits as a draft of what the service has now. */
  async #settle(id: number, event: JsonObject, sent: string): Promise<void> {
    this.#isOver = true;
    await this.#drafts.clear();
    if (this.#text !== sent) {
      const rest = this.#draftsOf(id);
      rest.version = textOrEmpty(event.updated_at);
      rest.saveSoon(this.record.value);
      rest.close();
    }
    tellLedgerChanged(this);
  }

  /** The message shows in the form whatever else the error asks for. */
  readonly #tell: ErrorRecovery = async (error) => {
    this.#keepDraft();
    if (error.status !== 400) await this.#recover(error);
    return false;
  };

  /** An event that was sent without an answer, when it has arrived; the newest of equal ones. */
  async #findEvent(sent: JsonObject): Promise<number | undefined> {
    const { events } = await this.#api.fetchBookingsHome(this.#today);
    const isSent = (event: JsonObject) => Object.entries(sent).every(([key, value]) => event[key] === value);
    const ids = asJsonMapList(events)
      .filter(isSent)
      .map((event) => jsonIntOrNull(event.event_id) ?? 0);
    return ids.length > 0 ? Math.max(...ids) : undefined;
  }

  /** Its orders stay, without an event. True when it is gone. */
  async deleteEvent(): Promise<boolean> {
    const { eventId } = this;
    if (eventId === undefined) return false;
    return this.run(async () => {
      await sendChange(this, () => this.#api.deleteEvent(eventId));
      this.#isOver = true;
      await this.#drafts.clear();
      tellLedgerChanged(this);
    });
  }
}
