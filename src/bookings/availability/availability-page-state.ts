import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMap, asJsonMapList, jsonIntOrNull, textOrEmpty } from '../../net/json.ts';
import { addDays, isDay } from '../../state/days.ts';
import { parseCount } from '../../state/typed-count.ts';
import { LedgerPageState, type LedgerScope } from '../frame/ledger-page-state.ts';
import { AvailabilityApi } from './availability-api.ts';
import { DaySelection } from './day-selection.ts';

/** How far the window reaches when the service does not say. */
const usualWindow = 179;

/** The days that the user publishes, with what fills and shares them. */
export class AvailabilityPageState extends LedgerPageState<JsonObject> {
  readonly selection: DaySelection;
  /** Written by its input. */
  readonly fullAt = signal('');
  readonly #api: AvailabilityApi;
  readonly #shareMonths = signal(1);
  /** How many months from now are shared. */
  readonly shareMonths: ReadonlySignal<number> = this.#shareMonths;
  #loadedFullAt = '';

  readonly daysByKey = computed(
    (): ReadonlyMap<string, JsonObject> =>
      new Map(asJsonMapList(this.reply.value?.days).map((record) => [textOrEmpty(record.day), record])),
  );
  readonly counts = computed(() => asJsonMap(this.reply.value?.counts));
  readonly limits = computed(() => asJsonMap(this.reply.value?.limits));
  /** The days that can be marked. */
  readonly range = computed(() => {
    const { start, end } = asJsonMap(this.reply.value?.range);
    const first = textOrEmpty(start) || this.today;
    const last = textOrEmpty(end);
    return {
      start: first,
      end: isDay(last) ? last : addDays(isDay(first) ? first : this.today, usualWindow),
    };
  });
  readonly isAutoFillOn = computed(() => asJsonMap(this.reply.value?.settings).auto === true);
  readonly fullAtMax = computed(() => jsonIntOrNull(this.limits.value.full_at_max) ?? 50);

  constructor(app: LedgerScope) {
    super(app);
    this.#api = new AvailabilityApi(app.api);
    this.selection = new DaySelection(this.#api, () => this.today);
    this.register(() => this.selection.close());
  }

  protected fetch(signal: AbortSignal): Promise<JsonObject> {
    return this.#api.fetchAvailability(this.today, signal);
  }

  /** What is being typed outlives a load. */
  protected override accept(reply: JsonObject): void {
    const fullAt = textOrEmpty(asJsonMap(reply.settings).full_at);
    if (this.fullAt.value === this.#loadedFullAt) this.fullAt.value = fullAt;
    this.#loadedFullAt = fullAt;
    this.selection.follow(this.daysByKey.peek());
  }

  /** Adds the day to the selection, or takes it out; after a long press, all days between. */
  tapDay(day: string): void {
    const { end } = asJsonMap(this.reply.value?.range);
    const range = { start: this.range.value.start, end: textOrEmpty(end) };
    this.selection.tapDay(day, range, this.daysByKey.value.get(day));
  }

  setAutoFill(isOn: boolean): Promise<boolean> {
    return this.#saveSettings({ auto: isOn });
  }

  /** Gives the words for a number that cannot be taken. */
  saveFullAt(): string | undefined {
    const typed = parseCount(this.fullAt.value) ?? 0;
    const most = this.fullAtMax.value;
    if (typed < 1 || typed > most) {
      this.showError(`请填 1–${most} 的整数`, this.fullAt);
      return this.errorText.value;
    }
    void this.#saveSettings({ full_at: typed });
    return undefined;
  }

  #saveSettings(settings: JsonObject): Promise<boolean> {
    return this.change(async () => {
      await this.#api.saveAvailabilitySettings(settings, this.today);
      return '已保存';
    });
  }

  setShareMonths(months: number): void {
    this.#shareMonths.value = months;
  }

  /** What the picture of the open days is drawn from. */
  get shareParams(): Readonly<Record<string, string>> {
    return { months: String(this.#shareMonths.value), today: this.today };
  }

  /** Hands over the text of the open days, which may be empty. */
  async fetchShareText(use: (text: string) => Promise<void>): Promise<void> {
    await this.act(async () => {
      const text = await this.#api.fetchAvailabilityShareText(this.#shareMonths.value, this.today);
      if (this.isShown) await use(text);
    });
  }
}
