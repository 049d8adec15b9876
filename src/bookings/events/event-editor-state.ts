/*
 * Holds one event's fields while the form is open and tells the base editor how events are read,
 * fetched, listed, saved, deleted and joined with changes made elsewhere. The text as typed sits
 * in one signal, and a trimmed view of it is what the base class gets as the fields. Input goes
 * through change, values from the base class come in through fill, and both write that one signal.
 */
import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { AppDependencies } from '../../platform/dependencies.ts';
import { isTorn, mergeChanges, pick } from '../../state/merge-changes.ts';
import { isSameValue } from '../../state/merge-rows.ts';
import { changedElsewhere } from '../../state/saving/edit.ts';
import { dayKeyYmd, formatMonthDayWeekday, isDay } from '../../values/days.ts';
import type { JsonObject } from '../../values/json.ts';
import { RecordEditorState, type RecordFormat } from '../common/record-editor-state.ts';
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
  readonly #typed = signal(readEventRecord({}, ''));
  readonly typed: ReadonlySignal<EventRecord> = this.#typed;
  readonly record = computed(() => withoutSpaces(this.#typed.value));
  readonly #api: EventsApi;
  readonly #route: EventRoute;

  constructor(app: LedgerScope, route: EventRoute) {
    const { eventId } = route;
    const draft = { kind: 'booking-event', id: eventId ?? 'new' };
    const format = eventFormat(app.deps.clock);
    super(app, { kind: 'event', idKey: 'event_id', id: eventId, draft, format });
    // Private fields exist only once super has returned, so the base constructor must not call
    // overrides such as fetchRecord, which would throw.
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

  /**
   * A field that differs from the trimmed view takes the new value, and the others keep the raw
   * text. With "Expo " typed, an event with title "Expo" and a new city changes the city alone.
   */
  protected fill(event: EventRecord): void {
    const shown = this.record.peek();
    // Texts that stay the same keep a space that was just typed.
    if (!isSameValue(event, shown)) this.#typed.value = mergeChanges(event, shown, this.#typed.peek());
  }

  protected get nameOfNewDraft(): string {
    return 'new';
  }

  /**
   * A new event needs no request: it begins with the route's day, or with an empty one when that
   * text is no day.
   */
  protected async fetchShown(id: number | undefined, signal: AbortSignal): Promise<JsonObject> {
    const { date = '' } = this.#route;
    const begun: Partial<EventRecord> = { start_date: isDay(date) ? date : '' };
    return id === undefined ? begun : this.fetchRecord(id, signal);
  }

  protected fetchRecord(id: number, signal?: AbortSignal): Promise<JsonObject> {
    return this.#api.fetchEventRecord(id, this.today, signal);
  }

  protected fetchList(): Promise<readonly JsonObject[]> {
    return this.#api.fetchEventRecords(this.today);
  }

  protected saveRecord(id: number | undefined, body: JsonObject): Promise<JsonObject | undefined> {
    return this.#api.saveEvent(id, body);
  }

  protected deleteRecord(id: number): Promise<unknown> {
    return this.#api.deleteEvent(id);
  }

  protected findFault({ title }: EventRecord): readonly [message: string, field: unknown] | undefined {
    return title ? undefined : ['请填写标题。', 'title'];
  }

  /** An event never ends before it starts. */
  change<K extends keyof EventRecord>(key: K, value: EventRecord[K]): void {
    const event = { ...this.#typed.value, [key]: value };
    const { start_date, end_date } = event;
    // Days are compared as text, which holds for year-first, zero-padded days. With an end of
    // 2026-05-03, moving the start to 2026-05-05 moves the end there too; an emptied end also
    // becomes the start.
    this.#typed.value = end_date < start_date ? { ...event, end_date: start_date } : event;
  }

  /** Gives the event's id once the service has it and the form may close. */
  async save(): Promise<number | undefined> {
    // Callers must test for undefined, not for a falsy value: 0 means saved without a known id.
    return (await this.saveForm()) ? (this.eventId ?? 0) : undefined;
  }

  /** The event's orders stay, without an event. True when the event was deleted. */
  deleteEvent(): Promise<boolean> {
    return this.deleteForm();
  }
}

const withoutSpaces = (event: EventRecord): EventRecord => ({
  ...event,
  title: event.title.trim(),
  city: event.city.trim(),
  venue: event.venue.trim(),
});

const dayKeys = ['start_date', 'end_date'] as const;

function eventFormat(clock: AppDependencies['clock']): RecordFormat<EventRecord> {
  return {
    read: (event) => readEventRecord(event, dayKeyYmd(clock.now())),
    bodyOf: (event) => ({ ...event }),
    marksOf: ({ title, start_date }) => [title, formatMonthDayWeekday(start_date)],
    // Both days count as one pair, so a start from one side is not joined to an end from the
    // other. When the pair is torn, both days come from now, and the doubt points at the start.
    join(typed, shown, now) {
      const fields = mergeChanges(typed, shown, now, [dayKeys]);
      if (!isTorn(typed, shown, now, dayKeys)) return { fields };
      const doubt = changedElsewhere(['日期'], 'start_date');
      return { fields: { ...fields, ...pick(now, dayKeys) }, doubt, torn: dayKeys };
    },
  };
}
