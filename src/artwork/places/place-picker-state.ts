import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { ApiClient } from '../../net/api-client.ts';
import { ApiError } from '../../net/api-error.ts';
import { LiveSearch } from '../../state/live-search.ts';
import { generalFailure } from '../../state/page-state.ts';
import type { ErrorRecovery } from '../../state/screen-state.ts';
import { ArtworkApi } from '../artwork-api.ts';
import { SavedAtOnce } from '../saved-at-once.ts';
import type { Work } from '../work.ts';
import type { ImagePlace } from './image-place.ts';
import { type City, PlacesApi } from './places-api.ts';

/** Chooses or clears the place where a work was made. Each change is saved at once. */
export class PlacePickerState extends SavedAtOnce {
  readonly #works: ArtworkApi;
  readonly #places: PlacesApi;
  /** The city in which the user is at work. */
  readonly #city = signal<City | null | undefined>(undefined);
  /** The city of the work's last place: one that was removed by mistake is searched there. */
  readonly #formerCity = signal<City | undefined>(undefined);
  /** Whether the service has told if the work has a place. */
  readonly isLoaded = computed(() => this.work.place.value !== undefined);
  readonly #loadError = signal('');
  /** Why the work's place could not be loaded; empty while loading. */
  readonly loadError: ReadonlySignal<string> = this.#loadError;
  readonly chosen = computed(() => this.work.place.value ?? undefined);
  /** The city whose places are searched; empty until one is known. */
  readonly cityName = computed(
    () => this.chosen.value?.cityName || (this.#formerCity.value ?? this.#city.value)?.name || '',
  );
  readonly keyword = signal('');
  readonly search: LiveSearch<ImagePlace>;

  constructor(client: ApiClient, work: Work, recover?: ErrorRecovery) {
    super(client, work);
    this.search = new LiveSearch({ find: (keyword, signal) => this.#find(keyword, signal), recover });
    this.#works = new ArtworkApi(client);
    this.#places = new PlacesApi(client);
    this.include(this.search);
    this.register(
      work.place.subscribe((place) => {
        if (place?.cityCode) this.#formerCity.value = { code: place.cityCode, name: place.cityName };
      }),
    );
  }

  async load(): Promise<void> {
    const city = this.newestIfAny('city', (signal) => this.#loadCity(signal));
    await Promise.all([this.#loadPlace(), city]);
  }

  async #loadPlace(): Promise<void> {
    this.#loadError.value = '';
    try {
      await this.newest('place', () => this.#works.fetchImagePlace(this.work));
    } catch (error) {
      this.#loadError.value = error instanceof ApiError ? error.message : generalFailure;
      if (!(error instanceof ApiError)) throw error;
    }
  }

  async #loadCity(signal: AbortSignal): Promise<City | null> {
    const city = (await this.#places.fetchDefaultCity(signal)) ?? null;
    this.#city.value = city;
    return city;
  }

  type(keyword: string): void {
    this.tell('');
    this.keyword.value = keyword;
    this.search.type(keyword);
  }

  async #find(keyword: string, signal: AbortSignal): Promise<readonly ImagePlace[]> {
    // The user's city may still be loading, or have failed to load.
    const city = this.#formerCity.peek() ?? this.#city.peek() ?? (await this.#loadCity(signal));
    if (city?.code) return (await this.#places.searchPlaces(city.code, keyword, signal)).library;
    this.tell('请先选择城市。');
    return [];
  }

  async choose(place: ImagePlace): Promise<void> {
    if (place.placeId !== undefined) await this.#save(place);
  }

  clear(): Promise<void> {
    return this.#save(null);
  }

  async #save(place: ImagePlace | null): Promise<void> {
    const change = async () => {
      const saved = await this.#works.setImagePlace(this.work.imageId, place?.placeId ?? null);
      this.work.setPlace(saved === undefined ? place : saved);
      this.type('');
    };
    await this.save(change, '拍摄地点已保存。', () => {
      // The place may have been saved although the reply was lost.
      void this.#loadPlace();
      return false;
    });
  }
}
