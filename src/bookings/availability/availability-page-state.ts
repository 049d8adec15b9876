import { computed, type ReadonlySignal, signal } from '@preact/signals';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { addDays, isDay } from '../../values/days.ts';
import { parseCount } from '../../values/typed-count.ts';
import { LedgerPageState, type LedgerScope } from '../frame/ledger-page-state.ts';
import {
  type AutoFillChange,
  type Availability,
  AvailabilityApi,
  readAvailability,
} from './availability-api.ts';
import { DaySelection } from './day-selection.ts';

/** For how many days after today marks can be set, when the service does not say. */
const usualWindow = 179;

const nothingKnown = readAvailability({});

/** The days that the user publishes, the settings for automatic marks, and sharing. */
export class AvailabilityPageState extends LedgerPageState<Availability> {
  readonly selection: DaySelection;
  /** Written by its input. */
  readonly fullAt = signal('');
  readonly #api: AvailabilityApi;
  readonly #shareMonths = signal(1);
  /** How many months from now are shared. */
  readonly shareMonths: ReadonlySignal<number> = this.#shareMonths;
  #loadedFullAt = '';

  /** The service's reply, or defaults until there is one. */
  readonly known = computed(() => this.reply.value ?? nothingKnown);
  /** The days that can be marked. */
  readonly range = computed(() => {
    const { start: first, end } = this.known.value.range;
    const start = first || this.today;
    return { start, end: isDay(end) ? end : addDays(isDay(start) ? start : this.today, usualWindow) };
  });

  constructor(app: LedgerScope) {
    super(app);
    this.#api = new AvailabilityApi(app.api);
    this.selection = new DaySelection(this.#api, () => this.today);
    this.include(this.selection);
  }

  protected fetch(signal: AbortSignal): Promise<Availability> {
    return this.#api.fetchAvailability(this.today, signal);
  }

  /** A number that is being typed stays when the page loads again. */
  protected override accept({ days, fullAt }: Availability): void {
    if (this.fullAt.value === this.#loadedFullAt) this.fullAt.value = fullAt;
    this.#loadedFullAt = fullAt;
    this.selection.follow(days);
  }

  /** Adds the day to the selection, or takes it out; after a long press, all days between. */
  tapDay(day: string): void {
    const { days, range } = this.known.value;
    this.selection.tapDay(day, { ...this.range.value, end: range.end }, days.get(day)?.mark);
  }

  setAutoFill(isOn: boolean): Promise<boolean> {
    return this.#saveSettings({ auto: isOn });
  }

  /** Gives the error message for a number that is out of range. */
  saveFullAt(): string | undefined {
    const typed = parseCount(this.fullAt.value) ?? 0;
    const most = this.known.value.limits.fullAt;
    if (typed < 1 || typed > most) {
      this.showError(`请填 1–${most} 的整数`, this.fullAt);
      return this.errorText.value;
    }
    void this.#saveSettings({ full_at: typed });
    return undefined;
  }

  #saveSettings(settings: AutoFillChange): Promise<boolean> {
    return this.change(async () => {
      await this.#api.saveAvailabilitySettings(settings, this.today);
      return '已保存';
    });
  }

  setShareMonths(months: number): void {
    this.#shareMonths.value = months;
  }

  /** The parameters for the picture of the open days. */
  get shareParams(): Readonly<Record<string, string>> {
    return { months: String(this.#shareMonths.value), today: this.today };
  }

  /** The open days as a text; empty when there are none, or the request failed. */
  async fetchShareText(): Promise<string> {
    let text = '';
    await this.act(async () => {
      text = await this.#api.fetchAvailabilityShareText(this.#shareMonths.value, this.today);
      if (!text && this.isShown) showSnackMessage('这段时间没有空档。');
    });
    return this.isShown ? text : '';
  }
}
