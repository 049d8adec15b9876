/*
 * Sends the requests about alerts, options, subscriptions and cities, and turns the JSON replies
 * into the types of the app. Loads can be aborted by a signal; the two calls that change the
 * subscription take none. Unreadable numbers are dropped or replaced by a default, while a failure
 * of `requestJson` passes on to the caller.
 */
import type { ApiClient } from '../../net/api-client.ts';
import { asJsonMap, asJsonMapList, jsonIntOrNull, tells, textOrEmpty } from '../../values/json.ts';
import {
  type AlertChoices,
  type AlertCity,
  type AlertOptions,
  type AlertSubscription,
  type PhotoAlert,
  readAlertOptions,
  readAlertSubscription,
  readPhotoAlert,
} from './photo-alert.ts';

const root = '/api/app/v1/photo-alerts';
/**
 * Regions of another level are left out of the city search.
 */
const cityLevel = 2;

/** Which alerts a list shows. */
export interface AlertQuery {
  /** `mine`: the alerts that the user subscribes to. */
  readonly scope: 'mine' | 'all';
  /** Without a group the list has alerts of all groups. */
  readonly group?: number;
}

interface AlertPage {
  readonly items: readonly PhotoAlert[];
  readonly isSubscribed: boolean;
  readonly hasMore: boolean;
  readonly page: number;
}

/** The requests about photo alerts. */
export class PhotoAlertsApi {
  readonly #client: ApiClient;

  constructor(client: ApiClient) {
    this.#client = client;
  }

  /**
   * An undefined group is left out of the query altogether, since `String(undefined)` would send
   * the text "undefined".
   */
  async fetchPage({ scope, group }: AlertQuery, page: number, signal: AbortSignal): Promise<AlertPage> {
    const query = { scope, page: String(page), ...(group !== undefined && { group: String(group) }) };
    const reply = await this.#client.requestJson('GET', root, { query, signal });
    // Without a readable page number the requested one stands in, because the list counts on from
    // it: asked for page 2 with more to come, it goes on with 3.
    return {
      items: asJsonMapList(reply.items).map(readPhotoAlert),
      isSubscribed: reply.subscribed === true,
      hasMore: reply.has_more === true,
      page: jsonIntOrNull(reply.page) ?? page,
    };
  }

  /**
   * A missing `item` doesn't fail here; the caller has to check the id.
   */
  async fetchAlert(id: number, signal: AbortSignal): Promise<PhotoAlert> {
    const { item } = await this.#client.requestJson('GET', `${root}/${id}`, { signal });
    return readPhotoAlert(asJsonMap(item));
  }

  async fetchOptions(signal: AbortSignal): Promise<AlertOptions> {
    return readAlertOptions(await this.#client.requestJson('GET', `${root}/options`, { signal }));
  }

  async fetchSubscription(signal?: AbortSignal): Promise<AlertSubscription> {
    return readAlertSubscription(await this.#client.requestJson('GET', `${root}/subscription`, { signal }));
  }

  /**
   * Gives what the service has stored: it drops unknown cities. `undefined` when the reply says only that it
   * is stored.
   */
  async saveSubscription(choices: AlertChoices): Promise<AlertSubscription | undefined> {
    const { cities, types, radiusKm } = choices;
    // Sorted as numbers, so 9 comes before 10; the default sort compares texts and would turn them
    // round.
    const body = {
      city_codes: cities.map(({ code }) => code),
      type_codes: [...types].sort((one, other) => one - other),
      radius_km: radiusKm,
    };
    const reply = await this.#client.requestJson('PUT', `${root}/subscription`, { body });
    // Reading a bare confirmation would give a subscription without cities, which looks like a
    // cancelled one.
    return tells(reply, 'subscription', 'options') ? readAlertSubscription(reply) : undefined;
  }

  /** Gives the same as `saveSubscription`. */
  async clearSubscription(): Promise<AlertSubscription | undefined> {
    const reply = await this.#client.requestJson('DELETE', `${root}/subscription`);
    // `options` is enough here: after a cancellation, a missing `subscription` rightly reads as no
    // cities.
    return tells(reply, 'options') ? readAlertSubscription(reply) : undefined;
  }

  async searchCities(q: string, signal?: AbortSignal): Promise<AlertCity[]> {
    const { items } = await this.#client.requestJson('GET', '/api/regions', { query: { q }, signal });
    return asJsonMapList(items)
      .filter(({ level }) => jsonIntOrNull(level) === cityLevel)
      .map(({ code, name, parent_name }) => ({
        code: textOrEmpty(code),
        name: textOrEmpty(name),
        province: textOrEmpty(parent_name),
      }));
  }
}
