import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { lastPlaceKey } from '../../state/draft-store.ts';
import { generalFailure } from '../../state/page-state.ts';
import { handleMiniAppApiError } from '../../state/screen-recovery.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { WallClock } from '../../state/wall-clock.ts';
import { addDays } from '../../values/days.ts';
import { asJsonMap, decodeJson, textOrEmpty } from '../../values/json.ts';
import { type CalendarDay, minuteOfDay, pickNearestEntry } from './calendar-day.ts';
import { readCalendarDate, readCalendarWhere, readMinute } from './calendar-where.ts';
import { type CalendarWhere, PhotoCalendarApi } from './photo-calendar-api.ts';

interface ShownDay {
  readonly day: CalendarDay;
  /** The date of `day`: the user may have gone on to another one. */
  readonly date: string;
}

const sixInTheEvening = 1080;
const noon = 720;
/** Errors that the user can resolve by signing in, accepting an agreement or adding a phone number. */
const recoverable = new Set([401, 403, 428]);

/** The light of one day at one place. The loaded day stays visible until the next one has loaded. */
export class PhotoCalendarState extends ScreenState {
  readonly #app: Pick<AppScope, 'deps' | 'isGuest' | 'handleApiErrorWithRecovery'>;
  readonly #api: PhotoCalendarApi;
  readonly #clock: WallClock;
  readonly today: ReadonlySignal<string>;
  readonly #where = signal<CalendarWhere | undefined>(undefined);
  readonly #date = signal('');
  /** The day that the user wants to see. */
  readonly date: ReadonlySignal<string> = this.#date;
  readonly #shown = signal<ShownDay | undefined>(undefined);
  readonly day = computed(() => this.#shown.value?.day);
  /** The date of the day that is still shown, while the wanted one has not loaded. */
  readonly otherDate = computed(() => {
    const date = this.#shown.value?.date;
    return date === this.#date.value ? undefined : date;
  });
  readonly #isLoading = signal(false);
  readonly isLoading: ReadonlySignal<boolean> = this.#isLoading;
  readonly #loadError = signal('');
  readonly loadError: ReadonlySignal<string> = this.#loadError;
  #isOpen = false;
  readonly #isReady = signal(false);
  /** The user has to choose a place before there is anything to show. */
  readonly needsPlace = computed(() => this.#isReady.value && !this.#where.value && !this.#shown.value);
  readonly #minute = signal<number | undefined>(undefined);
  readonly minute = computed(() => this.#minute.value ?? noon);
  /** The position of sun and moon at the chosen minute, from the nearest sample. */
  readonly sample = computed(() => pickNearestEntry(this.day.value?.curve ?? [], this.minute.value));

  /** `opened`: the place, date and time in the link that opened the calendar. */
  constructor(
    app: Pick<AppScope, 'api' | 'deps' | 'isGuest' | 'handleApiErrorWithRecovery'>,
    opened: URLSearchParams,
  ) {
    super();
    this.#app = app;
    this.#api = new PhotoCalendarApi(app.api);
    this.#clock = new WallClock(app.deps);
    this.register(() => this.#clock.stop());
    this.today = this.#clock.today;
    this.#where.value = readCalendarWhere(opened);
    this.#date.value = readCalendarDate(opened.get('date')) ?? this.today.peek();
    this.#minute.value = readMinute(opened.get('time'));
    this.register(this.#clock.leadOn(this.date, (today) => this.#followToday(today)));
  }

  #followToday(today: string): void {
    this.#date.value = today;
    if (this.#isOpen) void this.loadDay();
  }

  /** Loads the day when the calendar is first seen. */
  async open(): Promise<void> {
    if (this.#isOpen) return;
    this.#isOpen = true;
    await this.loadDay();
  }

  /** Finds a place when neither the link nor the user has named one. */
  async #findPlace(): Promise<void> {
    if (this.#isReady.peek() || this.#isLoading.peek()) return;
    this.#begin();
    let found: CalendarWhere | undefined;
    let failure = '';
    try {
      found = (await this.#lastPlace()) ?? (await this.#defaultPlace());
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
      // A temporary failure is shown. After any other the user is asked for a place.
      if (error.mayPass) failure = error.message;
    }
    // The user may have chosen a place meanwhile.
    if (!this.isShown || this.#where.peek()) return;
    batch(() => {
      this.#isLoading.value = false;
      this.#loadError.value = failure;
      this.#isReady.value = !failure;
      this.#where.value = found;
    });
    if (found) await this.loadDay();
  }

  #begin(): void {
    batch(() => {
      this.#isLoading.value = true;
      this.#loadError.value = '';
    });
  }

  /** The place that was shown last on this phone. Not for guests, who may sign in as somebody else. */
  async #lastPlace(): Promise<CalendarWhere | undefined> {
    if (this.#app.isGuest.peek()) return undefined;
    const text = await this.#app.deps.secureStorage.read(lastPlaceKey).catch(() => undefined);
    const where = Object.entries(asJsonMap(asJsonMap(decodeJson(text ?? '')).where));
    return readCalendarWhere(new URLSearchParams(where.map(([key, value]) => [key, textOrEmpty(value)])));
  }

  #defaultPlace(): Promise<CalendarWhere | undefined> {
    return this.newest('default place', (signal) => this.#api.fetchDefaultLocation(signal));
  }

  async loadDay(): Promise<void> {
    const where = this.#where.peek();
    const date = this.#date.peek();
    if (!where) return this.#findPlace();
    this.#begin();
    try {
      const day = await this.newest('day', (signal) => this.#api.fetchDay(where, date, signal));
      if (day) this.#show(day, date, where);
    } catch (error) {
      batch(() => {
        this.#isLoading.value = false;
        this.#loadError.value = error instanceof ApiError ? error.message : generalFailure;
      });
      if (!(error instanceof ApiError)) throw error;
      if (recoverable.has(error.status)) await handleMiniAppApiError(this.#app)(error);
    }
  }

  #show(day: CalendarDay, date: string, where: CalendarWhere): void {
    batch(() => {
      this.#shown.value = { day, date };
      this.#isLoading.value = false;
      this.#minute.value ??= date === this.today.peek() ? this.#clock.minute.peek() : beforeSunset(day);
    });
    const { deps, isGuest } = this.#app;
    if (isGuest.peek()) return;
    void deps.secureStorage.write(lastPlaceKey, JSON.stringify({ where })).catch(() => {});
  }

  async showDate(date: string): Promise<void> {
    this.#date.value = date;
    await this.loadDay();
  }

  shiftDay(days: number): Promise<void> {
    return this.showDate(addDays(this.#date.peek(), days));
  }

  async showPlace(where: CalendarWhere): Promise<void> {
    this.#where.value = where;
    await this.loadDay();
  }

  showMinute(minute: number): void {
    this.#minute.value = Math.round(minute);
  }
}

function beforeSunset(day: CalendarDay): number {
  const sunset = day.sunPoint('sunset');
  return (sunset ? minuteOfDay(sunset) : sixInTheEvening) - 30;
}
