import { batch, computed, type ReadonlySignal, type Signal, signal } from '@preact/signals';
import type { AppDependencies } from '../../platform/dependencies.ts';
import { calendarLayersKey } from '../../state/draft-store.ts';
import { type ErrorRecovery, ScreenState } from '../../state/screen-state.ts';
import { WallClock } from '../../state/wall-clock.ts';
import { isDay, monthStart, weekday } from '../../values/days.ts';
import type { CalendarApi } from './calendar-api.ts';
import { CalendarData, listWindow } from './calendar-data.ts';
import { type CalendarDayEntries, withLayers } from './calendar-entries.ts';
import { CalendarFeed } from './calendar-feed.ts';
import { type CalendarLayer, type CalendarLayers, readLayers } from './calendar-layers.ts';
import { CalendarReminders } from './calendar-reminders.ts';
import {
  type CalendarView,
  isCalendarView,
  isTimeGrid,
  isWithin,
  monthRangeLabel,
  monthWeeks,
  shiftedDay,
  visibleRange,
} from './calendar-views.ts';
import type { ViewPreference } from './view-preference.ts';

const viewKey = 'mini_calendar_view_v2';
const neighboursAfterMs = 400;
/** Once the entries are loaded, they wait this long for the view that the service has stored. */
const patienceMs = 1000;

interface CalendarPlace {
  readonly viewMode: CalendarView;
  /** The day around which the view is built. */
  readonly anchorDay: string;
  readonly selectedDay: string;
  /** The half hour that was last tapped in a time grid, such as "14:30"; may be empty. */
  readonly pickedTime: string;
}

interface BookingCalendarOptions {
  readonly api: CalendarApi;
  readonly phone: Pick<AppDependencies, 'clock' | 'lifecycle' | 'secureStorage'>;
  readonly preference: ViewPreference;
  readonly recover: ErrorRecovery;
  /** The day and the view that the address asks for. */
  readonly date?: string;
  readonly view?: string;
}

/** The booking calendar: its view, the chosen day, and what is shown there. */
export class BookingCalendarState extends ScreenState {
  readonly #options: BookingCalendarOptions;
  readonly #place: Signal<CalendarPlace>;
  readonly #layers = signal(readLayers(undefined));
  readonly layers: ReadonlySignal<CalendarLayers> = this.#layers;
  readonly #ready = signal(false);
  /** False until it is known which view to begin with. */
  readonly ready: ReadonlySignal<boolean> = this.#ready;
  readonly #monthPanelOpen = signal(false);
  readonly monthPanelOpen: ReadonlySignal<boolean> = this.#monthPanelOpen;
  readonly #panelMonth = signal('');
  /** The first day of the month that the mini month shows. */
  readonly panelMonth: ReadonlySignal<string> = this.#panelMonth;
  readonly #arrivals = signal(0);
  /** Counts up when the user goes to another view or day: the page then starts at its top. */
  readonly arrivals: ReadonlySignal<number> = this.#arrivals;
  readonly #turn = signal<0 | 1 | -1>(0);
  /** The direction of the last swipe, for the animation; 0 for none. */
  readonly turn: ReadonlySignal<0 | 1 | -1> = this.#turn;

  readonly time: WallClock;
  readonly data: CalendarData;
  readonly feed: CalendarFeed;
  readonly reminders: CalendarReminders;

  readonly viewMode = computed(() => this.#place.value.viewMode);
  readonly anchorDay = computed(() => this.#place.value.anchorDay);
  readonly selectedDay = computed(() => this.#place.value.selectedDay);
  readonly pickedTime = computed(() => this.#place.value.pickedTime);
  readonly visibleRange = computed(() => visibleRange(this.viewMode.value, this.anchorDay.value));

  constructor(options: BookingCalendarOptions) {
    super();
    const { api, phone, date = '' } = options;
    this.#options = options;
    this.time = new WallClock(phone);
    this.data = new CalendarData(api, options.recover);
    this.feed = new CalendarFeed(api);
    this.reminders = new CalendarReminders(api);
    this.register(() => this.time.stop());
    for (const part of [this.data, this.feed, this.reminders]) this.include(part);

    const day = isDay(date) ? date : this.time.today.value;
    this.#place = signal({ viewMode: 'month', anchorDay: day, selectedDay: day, pickedTime: '' });
    this.#panelMonth.value = monthStart(day);
    // After midnight the calendar moves on to the new day: new entries would still get the old one.
    this.register(this.time.leadOn(this.selectedDay, () => this.goToToday({ isQuiet: true })));
  }

  /** The entries of a day, without the layers that are switched off. */
  entriesForDay(day: string): CalendarDayEntries {
    return withLayers(this.data.entriesOn(day), this.#layers.value);
  }

  /** The name of the shown period. */
  readonly headerLabelText = computed(() => {
    const day = this.anchorDay.value;
    switch (this.viewMode.value) {
      case 'list': {
        const start = this.data.loaded.value?.range.start ?? this.time.today.value;
        return monthRangeLabel({ start, end: start });
      }
      case 'month':
        return monthRangeLabel({ start: day, end: day });
      case 'day':
        return monthDayLabel(day);
      default:
        return monthRangeLabel(this.visibleRange.value);
    }
  });

  /**
   * The first load. It requests the entries together with the settings, in the view that the phone has
   * stored. Only if the service has stored another view, the entries are requested again.
   */
  async startUp(): Promise<void> {
    const [storedView, storedLayers] = await Promise.all([
      this.#read(viewKey),
      this.#read(calendarLayersKey),
    ]);
    if (!this.isShown) return;
    if (storedLayers) this.#layers.value = readLayers(storedLayers);
    const ownView = [this.#options.view, this.#options.preference.unsaved].find(isCalendarView);
    const settings = this.#loadSettings();
    if (!this.#ready.value) {
      const viewMode = ownView ?? (isCalendarView(storedView) ? storedView : 'month');
      this.#place.value = { ...this.#place.value, viewMode };
      this.#ready.value = ownView !== undefined;
    }
    const loading = this.reload();
    const serverView = await Promise.race([settings, loading.then(() => pause(patienceMs))]);
    if (!this.isShown) return;
    // Skipped if the user has chosen a view meanwhile: then `#ready` is set.
    if (!this.#ready.value && serverView && serverView !== this.viewMode.value) {
      this.#go({ viewMode: serverView });
      return this.reload();
    }
    this.#ready.value = true;
    return loading;
  }

  #read(key: string): Promise<string | undefined> {
    return this.#options.phone.secureStorage.read(key).catch(() => undefined);
  }

  /** Loads the reminders and the subscription; gives the view that the service has stored. */
  async #loadSettings(): Promise<CalendarView | undefined> {
    const { api } = this.#options;
    const [settings, feed] = await Promise.allSettled([
      api.fetchCalendarSettings(this.closed),
      api.calendarFeedRequest('GET', this.closed),
    ]);
    if (settings.status === 'fulfilled') this.reminders.show(settings.value);
    if (feed.status === 'fulfilled') this.feed.show(feed.value);
    if (settings.status !== 'fulfilled' || feed.status !== 'fulfilled') return undefined;
    return settings.value.view;
  }

  /** The user is back: another phone may have changed what the calendar shows. */
  async comeBack(leftAt = performance.now()): Promise<void> {
    await Promise.all([this.data, this.feed, this.reminders].map((part) => part.comeBack(leftAt)));
  }

  /**
   * Loads the entries for the view again; the list starts again with today. `isQuiet`: nobody asked for it, so that
   * a failure is retried without a message.
   */
  async reload({ isQuiet = false } = {}): Promise<void> {
    const { viewMode, anchorDay, selectedDay } = this.#place.value;
    if (viewMode === 'list') return this.data.show(listWindow(this.time.today.value), isQuiet);
    const range = this.visibleRange.value;
    batch(() => {
      if (!isWithin(selectedDay, viewMode === 'month' ? monthWeeks(anchorDay) : range)) {
        this.selectDay(viewMode === 'month' ? monthStart(anchorDay) : anchorDay);
      }
      this.#panelMonth.value = monthStart(anchorDay);
    });
    await this.data.show(range, isQuiet);
    void this.#prepareNeighbours();
  }

  /** Preloads the periods before and after, for a swipe; later, so that the shown period is drawn first. */
  async #prepareNeighbours(): Promise<void> {
    const range = this.visibleRange.value;
    await pause(neighboursAfterMs);
    if (!this.isShown || this.visibleRange.value !== range || !this.data.loaded.value) return;
    const { viewMode, anchorDay } = this.#place.value;
    for (const direction of [1, -1] as const) {
      void this.data.prepare(visibleRange(viewMode, shiftedDay(viewMode, anchorDay, direction)));
    }
  }

  /** More of the list, before its first or after its last day. */
  loadListWindow(direction: 'past' | 'future'): Promise<void> {
    return this.data.extend(direction);
  }

  setViewMode(viewMode: CalendarView): void {
    this.saveViewPreference(viewMode);
    this.#go({ viewMode, ...(isTimeGrid(viewMode) && { anchorDay: this.selectedDay.value }) });
    void this.reload();
  }

  /** A tap on a day above the hours opens the view of that day. */
  openDay(day: string): void {
    if (this.viewMode.value === 'day') {
      this.selectDay(day);
      return;
    }
    this.saveViewPreference('day');
    this.#go({ viewMode: 'day', anchorDay: day, selectedDay: day });
    void this.reload();
  }

  saveViewPreference(view: CalendarView): void {
    const { api, phone, preference } = this.#options;
    phone.secureStorage.write(viewKey, view).catch(() => {});
    void preference.save(api, view);
  }

  goToToday(how?: { readonly isQuiet: boolean }): void {
    const today = this.time.today.value;
    this.#go({ anchorDay: today, selectedDay: today });
    void this.reload(how);
  }

  /** Goes to a day of the mini month. From the list it opens the day view, without saving that choice. */
  goToDay(day: string): void {
    const viewMode = this.viewMode.value === 'list' ? 'day' : this.viewMode.value;
    this.#go({ viewMode, anchorDay: day, selectedDay: day });
    void this.reload();
  }

  #go(change: Partial<CalendarPlace>): void {
    batch(() => {
      this.#place.value = { ...this.#place.value, ...change };
      this.#monthPanelOpen.value = false;
      this.#ready.value = true;
      this.#arrivals.value++;
      this.#turn.value = 0;
    });
  }

  /** The next period or the one before. In the month view the selected day stays while it is in sight. */
  shiftPeriod(direction: 1 | -1): void {
    const { viewMode, selectedDay } = this.#place.value;
    const anchorDay = shiftedDay(viewMode, this.anchorDay.value, direction);
    batch(() => {
      this.#turn.value = direction;
      this.#place.value = {
        ...this.#place.value,
        anchorDay,
        selectedDay: viewMode === 'month' ? selectedDay : anchorDay,
      };
    });
    void this.reload();
  }

  selectDay(selectedDay: string): void {
    this.#place.value = { ...this.#place.value, selectedDay };
  }

  /** Marks a half hour: a new entry begins there. */
  pickSlot(selectedDay: string, pickedTime: string): void {
    this.#place.value = { ...this.#place.value, selectedDay, pickedTime };
  }

  /** The hour that a new entry begins with; only the time grids show one. */
  get newEntryTime(): string {
    return isTimeGrid(this.viewMode.value) ? this.pickedTime.value : '';
  }

  toggleMonthPanel(): void {
    batch(() => {
      this.#monthPanelOpen.value = !this.#monthPanelOpen.value;
      this.#panelMonth.value = monthStart(this.anchorDay.value);
    });
  }

  showPanelMonth(month: string): void {
    this.#panelMonth.value = month;
  }

  toggleLayer(key: CalendarLayer): void {
    this.#layers.value = { ...this.#layers.value, [key]: !this.#layers.value[key] };
    const stored = JSON.stringify(this.#layers.value);
    this.#options.phone.secureStorage.write(calendarLayersKey, stored).catch(() => {});
  }
}

const pause = (ms: number) => new Promise<undefined>((resolve) => setTimeout(resolve, ms));

/** "5月1日 周五" */
export const monthDayLabel = (day: string): string =>
  `${Number(day.slice(5, 7))}月${Number(day.slice(8))}日 周${'一二三四五六日'[weekday(day) - 1]}`;
