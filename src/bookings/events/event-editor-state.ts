import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import type { AppDependencies } from '../../platform/dependencies.ts';
import { isTorn, mergeChanges, pick } from '../../state/merge-changes.ts';
import type { ListedRecord } from '../../state/saving/first-save.ts';
import { dayKeyYmd, isDay } from '../../values/days.ts';
import type { JsonObject } from '../../values/json.ts';
import { RecordEditorState } from '../common/record-editor-state.ts';
import { changedElsewhere, type RecordFormat } from '../common/record-format.ts';
import type { LedgerScope } from '../frame/ledger-page-state.ts';
import { type EventRecord, readEventRecord } from './event-record.ts';
import { EventsApi } from './events-api.ts';

/** The event to edit, or the day on which a new one begins. */
export interface EventRoute {
  readonly eventId?: number;
  readonly date?: string;
}

/** One event while it is written. */
export class EventEditorState extends RecordEditorState<EventRecord> {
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
  readonly #api: EventsApi;
  readonly #route: EventRoute;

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

  constructor(app: LedgerScope, route: EventRoute) {
    const { eventId } = route;
    const draft = { kind: 'booking-event', id: eventId ?? 'new' };
    const format = eventFormat(app.deps.clock);
    super(app, { kind: 'event', idKey: 'event_id', id: eventId, draft, format });
    this.#route = route;
    this.#api = new EventsApi(app.api);
    // Any change takes the last error away: it may no longer be true.
    this.register(this.record.subscribe(() => this.showError('')));
  }

  get eventId(): number | undefined {
    return this.id;
  }

  protected get fields(): EventRecord {
    return this.record.value;
  }

  protected fill(event: EventRecord): void {
    // The record is trimmed: filling in an equal one would delete a space that was just typed.
    if (JSON.stringify(event) === JSON.stringify(this.record.peek())) return;
    batch(() => {
      this.#kind.value = event.kind;
      this.title.value = event.title;
      this.city.value = event.city;
      this.venue.value = event.venue;
      this.note.value = event.note;
      this.#startDate.value = event.start_date;
      this.#endDate.value = event.end_date;
    });
  }

  protected get idOfNewDraft(): string {
    return 'new';
  }

  protected async fetchShown(id: number | undefined, signal: AbortSignal): Promise<JsonObject> {
    const { date = '' } = this.#route;
    const begun: Partial<EventRecord> = { start_date: isDay(date) ? date : '' };
    return id === undefined ? begun : this.fetchRecord(id, signal);
  }

  protected fetchRecord(id: number, signal?: AbortSignal): Promise<JsonObject> {
    return this.#api.fetchEventRecord(id, this.today, signal);
  }

  protected listRecords(): Promise<readonly ListedRecord[]> {
    return this.#api.fetchEventRecords(this.today);
  }

  protected saveRecord(id: number | undefined, body: JsonObject): Promise<JsonObject | undefined> {
    return this.#api.saveEvent(id, body);
  }

  protected deleteRecord(id: number): Promise<unknown> {
    return this.#api.deleteEvent(id);
  }

  protected findFault({ title }: EventRecord): readonly [message: string, field: unknown] | undefined {
    return title ? undefined : ['请填写标题。', this.title];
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
    return (await this.saveForm()) ? (this.eventId ?? 0) : undefined;
  }

  /** The event's orders stay, without an event. True when the event was deleted. */
  deleteEvent(): Promise<boolean> {
    return this.deleteForm();
  }
}

const dayKeys = ['start_date', 'end_date'] as const;

function eventFormat(clock: AppDependencies['clock']): RecordFormat<EventRecord> {
  const write = (event: EventRecord): JsonObject => ({ ...event });
  const merge = (typed: EventRecord, shown: EventRecord, now: EventRecord): EventRecord =>
    mergeChanges(typed, shown, now, [dayKeys]);
  return {
    read: (event) => readEventRecord(event, dayKeyYmd(clock.now())),
    write,
    bodyOf: write,
    nameOf: ({ title }) => title,
    merge,
    join(typed, shown, now) {
      const fields = merge(typed, shown, now);
      if (!isTorn(typed, shown, now, dayKeys)) return { fields };
      const doubt = changedElsewhere(['日期'], 'start_date');
      return { fields: { ...fields, ...pick(now, dayKeys) }, doubt, torn: dayKeys };
    },
  };
}
