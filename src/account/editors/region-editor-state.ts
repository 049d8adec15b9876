/*
 * Keeps the draft of the user's cities and their visibility, and saves it against the service's
 * record. Cities get in through addRegion: from a search result, from the pick by province, or
 * from text left in the field at saving. The list is replaced as a whole array on each change,
 * which is what makes the signal's readers update.
 */
import { computed, type ReadonlySignal, signal } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';
import { citiesOf, codesOf, typedCity } from '../../state/cities.ts';
import { LiveSearch } from '../../state/live-search.ts';
import { saveChanges } from '../../state/saving/save-changes.ts';
import { formatDateYmd } from '../settings/service-times.ts';
import type { SettingsApi, SettingsFormApp } from '../settings/settings-api.ts';
import { ProfileEditorState } from './profile-editor-state.ts';
import type { Region, RegionSettings } from './regions.ts';

interface RegionEditorOptions {
  readonly api: SettingsApi;
  readonly findRegions: (text: string, signal?: AbortSignal) => Promise<readonly Region[]>;
  readonly settings: RegionSettings;
  readonly save: (regions: readonly Region[], isPublic: boolean) => Promise<void>;
  readonly onDone: () => void;
  /** Opens a page to pick one of many; `undefined` when the user goes back. */
  readonly pickOption: (title: string, options: ReadonlyMap<string, string>) => Promise<string | undefined>;
}

/**
 * Cuts the list after the answer has arrived; findRegions is not told of it.
 */
const mostResults = 8;
/**
 * Stands among the province codes on the first option page and leads to the catalog's own list
 * instead of fetchChildRegions.
 */
const overseas = 'overseas';

/**
 * Reduces a record to what is compared and merged. The same city can come with different shortName
 * or parentName, depending on how it was found, and must not count as changed for that.
 */
const withCodes = ({ regions, isPublic }: Pick<RegionSettings, 'regions' | 'isPublic'>) => ({
  codes: codesOf(regions),
  isPublic,
});

/** The cities where the user works. Nothing reaches the service before "保存". */
export class RegionEditorState extends ProfileEditorState {
  readonly #app: SettingsFormApp;
  readonly #options: RegionEditorOptions;
  /** The service's record as last read: what differs from it was changed here. */
  #shown: ReturnType<typeof withCodes>;
  readonly #regions = signal<readonly Region[]>([]);
  readonly search: LiveSearch<Region>;
  readonly #isPicking = signal(false);

  /** The first is the main one. */
  readonly regions: ReadonlySignal<readonly Region[]> = this.#regions;
  /** `undefined` until a search has been answered. */
  readonly results = computed(() => this.search.found.value?.slice(0, mostResults));
  readonly isPicking: ReadonlySignal<boolean> = this.#isPicking;
  readonly query = signal('');
  readonly isPublic = signal(false);
  /**
   * Without the check for 1, a max of 0 would count as reached even by an empty list.
   */
  readonly isAtMax = computed(() => {
    const { max } = this.#options.settings;
    return max >= 1 && this.#regions.value.length >= max;
  });

  constructor(app: SettingsFormApp, options: RegionEditorOptions) {
    super(app, options.onDone);
    this.#app = app;
    this.#options = options;
    this.#shown = withCodes(options.settings);
    this.#regions.value = options.settings.regions;
    this.isPublic.value = options.settings.isPublic;
    this.search = new LiveSearch({
      find: options.findRegions,
      recover: (error) => app.handleApiErrorWithRecovery(error),
    });
    this.include(this.search);
  }

  get #chosen() {
    return withCodes({ regions: this.#regions.value, isPublic: this.isPublic.value });
  }

  /**
   * The order of the codes counts: turning [A, B] into [B, A] is a change, and moving A back
   * undoes it.
   */
  override get isUnsaved(): boolean {
    return JSON.stringify(this.#chosen) !== JSON.stringify(this.#shown);
  }

  get editsText(): string {
    // With no edits left and no date known, the sentence simply ends after "已用完".
    const { editsLeft, nextEditAt } = this.#options.settings;
    if (editsLeft > 0) return `30 天内还能修改 ${editsLeft} 次。`;
    const next = nextEditAt ? `，${formatDateYmd(nextEditAt)} 之后可再改` : '';
    return `30 天内的修改次数已用完${next}。`;
  }

  addRegion(region: Region): void {
    // Compares codes, as the same city may come as different objects. A city that is refused here
    // leaves the query as it was.
    if (this.isAtMax.value || this.#regions.value.some(({ code }) => code === region.code)) return;
    this.#regions.value = [...this.#regions.value, region];
    this.onSearchChanged('');
  }

  removeRegion(region: Region): void {
    this.#regions.value = this.#regions.value.filter((other) => other !== region);
  }

  /** −1 is up, 1 is down. */
  move(region: Region, delta: number): void {
    // The target index comes from the full list but is used in the list without the region. In [A,
    // B, C], moving A by 1 gives the rest [B, C] and target 1, so [B, A, C]. Moving C by 1 gives
    // target 3, beyond the rest's length of 2, and changes nothing.
    const rest = this.#regions.value.filter((other) => other !== region);
    const target = this.#regions.value.indexOf(region) + delta;
    if (target >= 0 && target <= rest.length) this.#regions.value = rest.toSpliced(target, 0, region);
  }

  onSearchChanged(text: string): void {
    this.query.value = text;
    this.showError('');
    this.search.type(text);
  }

  async pickByProvince(): Promise<void> {
    // Stays set through both option pages, so a second tap returns at once; `finally` frees the
    // button after a failure too.
    if (this.#isPicking.value) return;
    this.#isPicking.value = true;
    this.showError('');
    try {
      const region = await this.#pick();
      if (region) this.addRegion(region);
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
      if (this.isShown) this.showError(error.message);
    } finally {
      this.#isPicking.value = false;
    }
  }

  /**
   * Leads through two pages: a province or "海外", then a city or a country. Going back on either
   * gives `undefined`, and the draft stays as it is.
   */
  async #pick(): Promise<Region | undefined> {
    const { api, pickOption } = this.#options;
    const catalog = await api.fetchRegionCatalog(this.closed);
    const provinces = new Map([...namesOf(catalog.provinces), [overseas, '海外']]);
    const province = await pickOption('选择省份', provinces);
    if (province === undefined || !this.isShown) return undefined;
    const isOverseas = province === overseas;
    const candidates = isOverseas ? catalog.overseas : await api.fetchChildRegions(province, this.closed);
    const code = await pickOption(isOverseas ? '选择国家' : '选择城市', namesOf(candidates));
    // After going back, `code` is undefined and matches no region, so this case needs no check of
    // its own.
    const found = candidates.find((region) => region.code === code);
    const parent = provinces.get(province) ?? '';
    // A parent with the same name as the region is dropped, so the row does not show it twice. The
    // empty shortName makes regionName() shorten the full name: 杭州市 under 浙江省 shows as 杭州.
    return found && { ...found, shortName: '', parentName: parent === found.name ? '' : parent };
  }

  save(): Promise<void> {
    // The typed city must be added before #saveRegions() reads the draft. Looking it up inside
    // this callback sends its errors the same way as those of the save.
    return this.runProfileEditorSave(async () => {
      const city = await typedCity(this.query.peek(), this.#options.findRegions);
      if (city) this.addRegion(city);
      await this.#saveRegions();
    }, '活动城市已保存');
  }

  #saveRegions(): Promise<void> {
    // The merge works on codes alone, so the regions behind them are collected here: the draft's,
    // then those that read() brings. Without the latter, a city added on another phone could not
    // be turned back into a region.
    let known = this.#regions.value;
    return saveChanges({
      client: this.#app.api,
      typed: this.#chosen,
      shown: this.#shown,
      read: async () => {
        const now = await this.#options.api.fetchActiveRegions();
        known = [...known, ...now.regions];
        return withCodes(now);
      },
      // `now` becomes the new base before the save is tried, so after a refusal the draft is
      // compared with the service's latest record, not with the one the page opened with.
      write: ({ codes, isPublic }, now) => {
        // The merged list shows before it is saved: with another phone's cities it may be too long, and the
        // user has to remove some.
        this.#shown = now;
        this.#regions.value = citiesOf(codes, known);
        this.isPublic.value = isPublic;
        return this.#options.save(this.#regions.value, isPublic);
      },
    });
  }
}

/**
 * A Map keeps the order of insertion, so the option pages list the regions as the service sent
 * them.
 */
const namesOf = (regions: readonly Region[]) => new Map(regions.map(({ code, name }) => [code, name]));
