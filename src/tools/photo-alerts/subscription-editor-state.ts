/*
 * Holds the choices of a photo alert subscription while they are edited, and loads, saves and
 * cancels them. `accept` takes a loaded subscription and keeps its choices in `#shown` as the
 * baseline; edits go through `#change`, and comparing the two tells whether something is unsaved.
 * A save first adds a city still typed in the field, then merges the edits with what the service
 * holds now. Saving and cancelling both run through `#submit`, which tells the listeners, accepts
 * the result as the new baseline and sets the text about success.
 */
import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import type { ApiError } from '../../net/api-error.ts';
import type { Session } from '../../net/session.ts';
import { citiesOf, codesOf, typedCity } from '../../state/cities.ts';
import { tellWhoLeft } from '../../state/form-state.ts';
import { LiveSearch } from '../../state/live-search.ts';
import { hasChanges } from '../../state/merge-changes.ts';
import { PageState } from '../../state/page-state.ts';
import { saveChanges } from '../../state/saving/save-changes.ts';
import { handleMiniAppApiError, recoverInForm } from '../../state/screen-recovery.ts';
import type { AlertChoices, AlertCity, AlertOptions, AlertSubscription } from './photo-alert.ts';
import { PhotoAlertsApi } from './photo-alerts-api.ts';
import { tellAlertsChanged } from './subscription-news.ts';

/**
 * Serves both as the start value and as the choices after a cancellation. It can be shared because
 * edits build new objects, lists and sets instead of changing this one.
 */
const nothing: AlertChoices = { cities: [], types: new Set(), radiusKm: 0 };

/**
 * Replaces the city objects with their codes, the form in which choices are compared and merged.
 * `citiesOf` later turns codes back into cities.
 */
const withCodes = ({ cities, ...others }: AlertChoices) => ({ ...others, cities: codesOf(cities) });

/** The user's subscription to photo alerts while it is edited. During a save nothing can be changed. */
export class SubscriptionEditorState extends PageState<AlertSubscription> {
  readonly #client: AppScope['api'];
  readonly #session: Session;
  readonly #api: PhotoAlertsApi;
  readonly #options = signal<AlertOptions | undefined>(undefined);
  /** `undefined` until the subscription has loaded. */
  readonly options: ReadonlySignal<AlertOptions | undefined> = this.#options;
  readonly #choices = signal(nothing);
  readonly choices: ReadonlySignal<AlertChoices> = this.#choices;
  /** The choices before the user changed them. */
  #shown = withCodes(nothing);
  /**
   * What `#submit` reported last. `savedText` rewords it when no city is left: a save of an empty
   * list sets "已保存" but shows "已取消订阅".
   */
  readonly #savedText = signal('');
  /** The message about the last save, until a choice changes. */
  readonly savedText = computed(
    () =>
      this.#savedText.value && (this.#choices.value.cities.length > 0 ? this.#savedText.value : '已取消订阅'),
  );
  /**
   * More than the search text: `save` also reads it, to add a city that was typed but not tapped.
   */
  readonly #cityName = signal('');
  readonly cityName: ReadonlySignal<string> = this.#cityName;
  readonly search: LiveSearch<AlertCity>;

  constructor(app: Pick<AppScope, 'api' | 'handleApiErrorWithRecovery'>) {
    super(handleMiniAppApiError(app));
    this.#client = app.api;
    this.#session = app.api.tokens.session;
    this.#api = new PhotoAlertsApi(app.api);
    this.search = new LiveSearch<AlertCity>({
      find: (name, signal) => this.#api.searchCities(name, signal),
      recover: this.recover,
    });
    this.include(this.search);
  }

  protected override failedBehind(error: ApiError): void {
    tellWhoLeft(this.#session, error);
  }

  /**
   * Here `signal` is the abort signal of this load and hides the imported function of that name.
   */
  protected fetch(signal: AbortSignal): Promise<AlertSubscription> {
    return this.#api.fetchSubscription(signal);
  }

  /**
   * The options come last: the page shows the editor as soon as they are defined, and the choices
   * must be in place by then.
   */
  protected override accept({ choices, options }: AlertSubscription): void {
    this.#choices.value = choices;
    this.#shown = withCodes(choices);
    this.#options.value = options;
  }

  /**
   * `withCodes` builds a new object on each call, so this is a comparison of contents, not of
   * identity.
   */
  override get isUnsaved(): boolean {
    return hasChanges(withCodes(this.#choices.value), this.#shown);
  }

  /** Loads nothing over choices that are not saved. */
  protected override async follow(): Promise<void> {
    // `#submit` calls this right after `accept`, when choices and baseline are equal, so its load
    // is not held back.
    if (!this.isUnsaved) await super.follow();
  }

  searchCity(name: string): void {
    this.#cityName.value = name;
    this.search.type(name);
  }

  /**
   * Replaces only the fields it is given: `{ radiusKm: 50 }` leaves cities and types as they were.
   */
  #change(change: Partial<AlertChoices>): void {
    // Aborts a load that is under way: it would undo the change.
    void this.newest('page', async () => undefined);
    // Batched so that readers don't see the new choices together with the old error or success
    // text.
    batch(() => {
      this.showError('');
      this.#savedText.value = '';
      this.#choices.value = { ...this.#choices.peek(), ...change };
    });
  }

  /**
   * Needs loaded options, which holds because results are shown only inside the editor.
   */
  addCity(city: AlertCity): void {
    const { cities } = this.#choices.peek();
    const { maxCities } = this.#options.peek()!;
    this.showError('');
    // The duplicate check comes before the limit: with 5 of 5 cities chosen, tapping one of them
    // again only clears the search, while a sixth brings the error and leaves the choices alone.
    if (cities.some(({ code }) => code === city.code)) this.search.clear();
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

  /**
   * Builds a new set each time: {1, 2} becomes {1} for code 2 and {1, 2, 3} for code 3. Changing
   * the set in place would not notify the signal, and would alter `#shown` as well, which holds
   * the same set after `accept`.
   */
  toggleType(code: number): void {
    const { types } = this.#choices.peek();
    this.#change({
      types: types.has(code) ? new Set([...types].filter((one) => one !== code)) : new Set([...types, code]),
    });
  }

  save(): Promise<void> {
    return this.#submit(async () => {
      await this.#addTypedCity();
      return this.#saveChoices();
    }, '已保存');
  }

  async #addTypedCity(): Promise<void> {
    const city = await typedCity(this.#cityName.peek(), (name) => this.#api.searchCities(name));
    if (!city) return;
    const cities = [...this.#choices.peek().cities, city];
    // Emptied once the city is found, so that the next save doesn't meet the same name again.
    this.searchCity('');
    this.#change({ cities: citiesOf(codesOf(cities), cities) });
  }

  #saveChoices(): Promise<AlertSubscription | undefined> {
    const choices = this.#choices.peek();
    // Cities by which merged codes get their names back. If another device added city 3, its code
    // can come out of the merge, but only `read` brings its name.
    let known = choices.cities;
    return saveChanges({
      client: this.#client,
      typed: withCodes(choices),
      shown: this.#shown,
      read: async () => {
        const { choices: now } = await this.#api.fetchSubscription();
        known = [...known, ...now.cities];
        // A subscription without cities is no subscription.
        return now.cities.length > 0 ? withCodes(now) : undefined;
      },
      // `now` becomes the baseline before the request is sent, so after a failed write the choices
      // are compared with what the service was last seen to hold.
      write: (merged, now) => {
        // The merged choices show at once: they may have more cities than the service takes.
        this.#shown = now;
        this.#choices.value = { ...merged, cities: citiesOf(merged.cities, known) };
        return this.#api.saveSubscription(this.#choices.peek());
      },
    });
  }

  cancelSubscription(): Promise<void> {
    return this.#submit(async () => {
      const stored = await this.#api.clearSubscription();
      // Emptied only after the service has answered, so a failure keeps the choices. `#submit`
      // falls back on them if the answer holds no subscription.
      this.#choices.value = nothing;
      return stored;
    }, '已取消订阅');
  }

  /** `request` leaves in `choices` what it has sent. */
  async #submit(request: () => Promise<AlertSubscription | undefined>, doneText: string): Promise<void> {
    // Removed before the request starts, so that an old success text doesn't stand beside a
    // running or failed save. If `request` rejects, the steps after it are skipped and no new text
    // is set.
    this.#savedText.value = '';
    await this.run(
      async () => {
        // Also after a failure: the reply may have been lost, and the choices stored.
        const told = await request().finally(tellAlertsChanged);
        const stored = told ?? { choices: this.#choices.peek(), options: this.#options.peek()! };
        this.accept(stored);
        this.replace(stored);
        this.#savedText.value = doneText;
        // Not awaited: the choices are stored, even if they can't be loaded after that.
        if (!told) void this.follow();
      },
      recoverInForm(this, this.recover),
    );
  }
}
