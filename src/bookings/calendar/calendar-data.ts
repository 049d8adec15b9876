import { computed, type ReadonlySignal, signal } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';
import { generalFailure } from '../../state/page-state.ts';
import { type ErrorRecovery, ScreenState } from '../../state/screen-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { addDays, clampDay } from '../../values/days.ts';
import { onLedgerChanged } from '../common/ledger-news.ts';
import { loadAgainLater } from '../common/load-again.ts';
import type { CalendarApi } from './calendar-api.ts';
import {
  type CalendarDayEntries,
  entriesByDay,
  mergeCalendarReplies,
  nothingOnDay,
} from './calendar-entries.ts';
import type { CalendarReply } from './calendar-reply.ts';
import type { DayRange } from './calendar-views.ts';

/** A range of days with its entries. */
interface LoadedCalendar {
  readonly range: DayRange;
  readonly reply: CalendarReply;
}

type FailureAnswer = (error: unknown) => Promise<void>;

/** The list begins with this many days, and grows by as many. No request asks for more. */
const windowDays = 62;
const mostKnown = 12;

export const listWindow = (start: string): DayRange => ({ start, end: addDays(start, windowDays - 1) });

/** The entries that the calendar shows. Only the newest load counts, whichever view has started it. */
export class CalendarData extends ScreenState {
  readonly #api: CalendarApi;
  readonly #recover: ErrorRecovery;
  readonly #loaded = signal<LoadedCalendar | undefined>(undefined);
  readonly loaded: ReadonlySignal<LoadedCalendar | undefined> = this.#loaded;
  #wanted: DayRange | undefined;
  /** Ranges that were loaded before: they show at once when the user turns back, and load again meanwhile. */
  readonly #known = new Map<string, LoadedCalendar>();
  readonly #days = computed(() => {
    const loaded = this.#loaded.value;
    return loaded && entriesByDay(loaded.reply, loaded.range);
  });

  constructor(api: CalendarApi, recover: ErrorRecovery) {
    super();
    this.#api = api;
    this.#recover = recover;
    this.register(onLedgerChanged(() => void this.#follow()));
  }

  entriesOn(day: string): CalendarDayEntries {
    return this.#days.value?.get(day) ?? nothingOnDay;
  }

  /** Loads these days. Until then it shows them as they were loaded last; if `isQuiet`, also after a failure. */
  show(range: DayRange, isQuiet = false): Promise<void> {
    this.#wanted = range;
    const shown = this.#loaded.value;
    if (!shown || keyOf(shown.range) !== keyOf(range)) this.#loaded.value = this.#known.get(keyOf(range));
    return isQuiet ? this.#follow() : this.#refresh();
  }

  /** Preloads days that the user may turn to next. */
  async prepare(range: DayRange): Promise<void> {
    if (this.#known.has(keyOf(range))) return;
    try {
      const loaded = { range, reply: await this.#fetch(range, this.closed) };
      this.#remember(loaded);
      const isAwaited = this.#wanted && keyOf(this.#wanted) === keyOf(range) && !this.#loaded.value;
      if (isAwaited) this.#loaded.value = loaded;
    } catch {
      // Ignored: when the user turns there, `show` loads again and tells a failure.
    }
  }

  #remember(loaded: LoadedCalendar): void {
    const key = keyOf(loaded.range);
    this.#known.delete(key);
    this.#known.set(key, loaded);
    const [oldest] = this.#known.keys();
    if (this.#known.size > mostKnown) this.#known.delete(oldest!);
  }

  /** The user is back: another phone may have changed the calendar. */
  comeBack(leftAt: number): Promise<void> | undefined {
    return this.#loaded.peek() && !this.hasJustBegun('calendar', leftAt) ? this.#follow() : undefined;
  }

  /** Loads again without being asked. A failure is retried without a message. */
  #follow(): Promise<void> {
    return this.#refresh(async (error) => {
      if (this.#loaded.value && error instanceof ApiError)
        loadAgainLater(error, () => void this.#follow(), this.closed);
      else await this.#tell(error);
    });
  }

  /** Loads the shown days again, in requests of at most `windowDays`. */
  async #refresh(onFailure?: FailureAnswer): Promise<void> {
    const range = this.#wanted;
    if (!range) return;
    const request = async (signal: AbortSignal) => {
      const windows: DayRange[] = [];
      for (let { start } = range; start <= range.end; start = addDays(start, windowDays)) {
        windows.push({ start, end: clampDay(listWindow(start).end, range.start, range.end) });
      }
      const replies = await Promise.all(windows.map((window) => this.#fetch(window, signal)));
      return replies.reduce((old, added) => mergeCalendarReplies(old, added));
    };
    await this.#load(range, request, onFailure);
  }

  /** Adds days to the list, before its first or after its last. */
  async extend(direction: 'past' | 'future'): Promise<void> {
    const shown = this.#loaded.value;
    if (!shown) return;
    const { start, end } = shown.range;
    const added = listWindow(direction === 'past' ? addDays(start, -windowDays) : addDays(end, 1));
    const range = direction === 'past' ? { start: added.start, end } : { start, end: added.end };
    // A change of the ledger during the request loads the whole new range.
    this.#wanted = range;
    await this.#load(
      range,
      async (signal) => mergeCalendarReplies(shown.reply, await this.#fetch(added, signal)),
      (error) => {
        this.#wanted = shown.range;
        return this.#tell(error);
      },
    );
  }

  #fetch({ start, end }: DayRange, signal: AbortSignal): Promise<CalendarReply> {
    return this.#api.fetchCalendar(start, end, signal);
  }

  async #load(
    range: DayRange,
    request: (signal: AbortSignal) => Promise<CalendarReply>,
    onFailure: FailureAnswer = (error) => this.#tell(error),
  ): Promise<void> {
    this.showError('');
    try {
      const reply = await this.newest('calendar', request);
      if (!reply) return;
      const loaded = { range, reply };
      this.#remember(loaded);
      this.#loaded.value = loaded;
    } catch (error) {
      await onFailure(error);
    }
  }

  /** Shows the error in place of the entries; where there are some, as a passing message. */
  async #tell(error: unknown): Promise<void> {
    const isExpected = error instanceof ApiError;
    const message = isExpected ? error.message : generalFailure;
    const isInSight = this.#loaded.value !== undefined;
    if (!isInSight) this.showError(message);
    const isCaredFor = isExpected && (await this.#recover(error));
    if (isInSight && !isCaredFor && this.isShown) showSnackMessage(message);
    if (!isExpected) throw error;
  }
}

const keyOf = ({ start, end }: DayRange) => `${start}|${end}`;
