import { signal } from '@preact/signals';
import type { ApiClient } from '../../net/api-client.ts';
import { LiveSearch } from '../../state/live-search.ts';
import { PageState } from '../../state/page-state.ts';
import type { ErrorRecovery } from '../../state/screen-state.ts';
import type { ImagePlace } from './image-place.ts';
import { type City, type OutsidePlace, PlacesApi } from './places-api.ts';
import { submitNewPlace } from './submit-new-place.ts';

export type FoundPlace = ImagePlace | OutsidePlace;

export const isKnownPlace = (place: FoundPlace): place is ImagePlace => 'placeId' in place;

/** Looks for a place in a city's library, and in an outside map for what that lacks. */
export class PlaceSearchState extends PageState<City | null> {
  readonly #client: ApiClient;
  readonly #places: PlacesApi;
  readonly search = new LiveSearch<FoundPlace>({
    find: (keyword, closed) => this.#find(keyword, closed),
    pauseMs: 300,
    keepsFound: true,
    recover: (error) => this.recover(error),
  });
  readonly keyword = signal('');

  /** Without `city` it searches the one in which the user is at work. */
  constructor(client: ApiClient, city?: City, recover?: ErrorRecovery) {
    super(recover, city?.code && city.name ? city : undefined);
    this.#client = client;
    this.#places = new PlacesApi(client);
    this.include(this.search);
  }

  override async load(): Promise<void> {
    if (!this.reply.peek()) await super.load();
  }

  protected async fetch(closed: AbortSignal): Promise<City | null> {
    return (await this.#places.fetchDefaultCity(closed)) ?? null;
  }

  /** Text that was typed before the city had loaded is searched for now. */
  protected override accept(): void {
    this.search.type(this.keyword.peek());
  }

  type(keyword: string): void {
    this.keyword.value = keyword;
    this.search.type(keyword);
  }

  async #find(keyword: string, closed: AbortSignal): Promise<readonly FoundPlace[]> {
    const { code, name } = this.reply.peek() ?? { code: '', name: '' };
    if (!code) return [];
    const { library, external } = await this.#places.searchPlaces(code, keyword, closed);
    return [...library.map((place) => ({ ...place, cityCode: code, cityName: name })), ...external];
  }

  /** Proposes a place of the outside map for the library. Gives nothing when it was not added. */
  async submit(place: OutsidePlace): Promise<ImagePlace | undefined> {
    let created: ImagePlace | undefined;
    await this.run(async () => {
      created = await submitNewPlace(this.#client, place, this.closed);
    });
    return this.isShown ? created : undefined;
  }
}
