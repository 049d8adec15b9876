import { batch, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { LiveSearch } from '../../state/live-search.ts';
import { PageState } from '../../state/page-state.ts';
import { handleMiniAppApiError, recoverInForm } from '../../state/screen-recovery.ts';
import type { AlertChoices, AlertCity, AlertOptions, AlertSubscription } from './photo-alert.ts';
import { PhotoAlertsApi } from './photo-alerts-api.ts';
import { tellAlertsChanged } from './subscription-news.ts';

const nothing: AlertChoices = { cities: [], types: new Set(), radiusKm: 0 };

/** Of what the user wants to hear. While it is being saved nothing can be changed. */
export class SubscriptionEditorState extends PageState<AlertSubscription> {
  readonly #api: PhotoAlertsApi;
  readonly #options = signal<AlertOptions | undefined>(undefined);
  /** Nothing until the subscription has loaded. */
  readonly options: ReadonlySignal<AlertOptions | undefined> = this.#options;
  readonly #choices = signal(nothing);
  readonly choices: ReadonlySignal<AlertChoices> = this.#choices;
  readonly #savedText = signal('');
  /** What came of saving, until something is changed again. */
  readonly savedText: ReadonlySignal<string> = this.#savedText;
  readonly #cityName = signal('');
  readonly cityName: ReadonlySignal<string> = this.#cityName;
  readonly #search: LiveSearch<AlertCity>;
  readonly foundCities: ReadonlySignal<readonly AlertCity[] | undefined>;

  constructor(app: Pick<AppScope, 'api' | 'handleApiErrorWithRecovery'>) {
    super(handleMiniAppApiError(app));
    this.#api = new PhotoAlertsApi(app.api);
    this.#search = new LiveSearch<AlertCity>({
      find: (name, signal) => this.#api.searchCities(name, signal),
      onFailure: () => this.#search.clear(),
    });
    this.foundCities = this.#search.found;
    this.register(() => this.#search.close());
  }

  protected fetch(signal: AbortSignal): Promise<AlertSubscription> {
    return this.#api.fetchSubscription(signal);
  }

  protected override accept({ choices, options }: AlertSubscription): void {
    this.#choices.value = choices;
    this.#options.value = options;
  }

  /** What is chosen and not saved stays. */
  override comeBack(): Promise<void> | undefined {
    return this.#choices.peek() === this.reply.peek()?.choices ? super.comeBack() : undefined;
  }

  searchCity(name: string): void {
    this.#cityName.value = name;
    this.#search.type(name);
  }

  #change(change: Partial<AlertChoices>): void {
    // A load under way would undo it.
    void this.newest('page', async () => undefined);
    batch(() => {
      this.showError('');
      this.#savedText.value = '';
      this.#choices.value = { ...this.#choices.peek(), ...change };
    });
  }

  addCity(city: AlertCity): void {
    const { cities } = this.#choices.peek();
    const { maxCities } = this.#options.peek()!;
    this.showError('');
    if (cities.some(({ code }) => code === city.code)) this.#search.clear();
    else if (cities.length >= maxCities) this.showError(`最多订阅 ${maxCities} 个城市。`);
    else {
      this.searchCity('');
      this.#change({ cities: [...cities, city] });
    }
  }

  removeCity(code: string): void {
    this.#change({ cities: this.#choices.peek().cities.filter((city) => city.code !== code) });
  }

  chooseRadius(radiusKm: number): void {
    this.#change({ radiusKm });
  }

  toggleType(code: number): void {
    const { types } = this.#choices.peek();
    this.#change({
      types: types.has(code) ? new Set([...types].filter((one) => one !== code)) : new Set([...types, code]),
    });
  }

  save(): Promise<void> {
    const choices = this.#choices.peek();
    return this.#submit(() => this.#api.saveSubscription(choices), '已保存');
  }

  cancelSubscription(): Promise<void> {
    return this.#submit(() => this.#api.clearSubscription(), '已取消订阅');
  }

  async #submit(request: () => Promise<AlertSubscription>, doneText: string): Promise<void> {
    this.#savedText.value = '';
    await this.run(
      async () => {
        // Also when no answer came: it may have been stored all the same.
        const stored = await request().finally(tellAlertsChanged);
        this.replace(stored);
        this.accept(stored);
        this.#savedText.value = stored.choices.cities.length > 0 ? doneText : '已取消订阅';
      },
      recoverInForm(this, this.recover),
    );
  }
}
