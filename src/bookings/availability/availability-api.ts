import type { ApiClient } from '../../net/api-client.ts';
import {
  asJsonMap,
  asJsonMapList,
  asStringList,
  isJsonTruthy,
  type JsonObject,
  jsonIntOrNull,
  textOrEmpty,
} from '../../values/json.ts';
import { dayState } from '../common/ledger-codes.ts';

/** What the user publishes about a day; state 0 deletes it. */
export interface DayMark {
  readonly state: number;
  readonly city: string;
  readonly slot_note: string;
}

const readMarkedDay = ({ state, city, slot_note, manual }: JsonObject) => ({
  mark: {
    state: jsonIntOrNull(state) ?? dayState.free,
    city: textOrEmpty(city),
    slot_note: textOrEmpty(slot_note),
  },
  /** The service has set the mark by itself, by the number of the day's orders. */
  isAutomatic: !isJsonTruthy(manual),
});
export type MarkedDay = Readonly<ReturnType<typeof readMarkedDay>>;

/** The days that the user publishes, with all that their page shows. Texts are empty where nothing is known. */
export function readAvailability(reply: JsonObject) {
  const range = asJsonMap(reply.range);
  const limits = asJsonMap(reply.limits);
  const settings = asJsonMap(reply.settings);
  const counts = Object.entries(asJsonMap(reply.counts));
  return {
    notice: textOrEmpty(reply.notice),
    /** The user's card, which shows the days, is paused: nobody sees it. */
    isCardPaused: asJsonMap(reply.card).visibility === 'paused',
    /** The days that can be marked. */
    range: { start: textOrEmpty(range.start), end: textOrEmpty(range.end) },
    days: new Map(asJsonMapList(reply.days).map((one) => [textOrEmpty(one.day), readMarkedDay(one)])),
    /** How many orders a day has. */
    counts: new Map(counts.map(([day, count]) => [day, jsonIntOrNull(count) ?? 0])),
    /** Cities to choose from for a mark. */
    cities: asStringList(reply.cities),
    isAutoFillOn: settings.auto === true,
    /** From how many orders on a day is marked as full. */
    fullAt: textOrEmpty(settings.full_at),
    limits: {
      fullAt: jsonIntOrNull(limits.full_at_max) ?? 50,
      city: jsonIntOrNull(limits.city) ?? 20,
      note: jsonIntOrNull(limits.note) ?? 20,
    },
  };
}
export type Availability = Readonly<ReturnType<typeof readAvailability>>;

/** A change of the settings for automatic marks. */
export interface AutoFillChange {
  readonly auto?: boolean;
  readonly full_at?: number;
}

/** The requests of the days that the user publishes as open or taken. */
export class AvailabilityApi {
  readonly client: ApiClient;

  constructor(client: ApiClient) {
    this.client = client;
  }

  async fetchAvailability(today: string, signal?: AbortSignal): Promise<Availability> {
    const options = { query: { today }, signal };
    return readAvailability(await this.client.requestJson('GET', '/api/availability', options));
  }

  /** `undefined` for a day without a mark. */
  async fetchDayMark(day: string, today: string): Promise<DayMark | undefined> {
    return (await this.fetchAvailability(today)).days.get(day)?.mark;
  }

  saveAvailabilityDays(days: readonly string[], mark: DayMark, today: string): Promise<JsonObject> {
    return this.client.requestJson('PUT', '/api/availability/days', { body: { days, ...mark, today } });
  }

  saveAvailabilitySettings(settings: AutoFillChange, today: string): Promise<JsonObject> {
    return this.client.requestJson('PUT', '/api/availability/settings', { body: { ...settings, today } });
  }

  /** The open days as a text to post; empty when there are none. */
  async fetchAvailabilityShareText(months: number, today: string): Promise<string> {
    const query = { months: String(months), today };
    const reply = await this.client.requestJson('GET', '/api/app/v1/availability/share-text', { query });
    return textOrEmpty(reply.text);
  }
}
