import type { ApiClient } from '../../net/api-client.ts';
import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMapList, jsonIntOrNull, textOrEmpty } from '../../net/json.ts';

/** What is said of a day; state 0 takes it back. */
export interface DayMark {
  readonly state: number;
  readonly city: string;
  readonly slot_note: string;
}

export const readDayMark = ({ state, city, slot_note }: JsonObject): DayMark => ({
  state: jsonIntOrNull(state) ?? 1,
  city: textOrEmpty(city),
  slot_note: textOrEmpty(slot_note),
});

/** The requests of the days that the user publishes as open or taken. */
export class AvailabilityApi {
  readonly client: ApiClient;

  constructor(client: ApiClient) {
    this.client = client;
  }

  fetchAvailability(today: string, signal?: AbortSignal): Promise<JsonObject> {
    return this.client.requestJson('GET', '/api/availability', { query: { today }, signal });
  }

  /** Nothing for a day of which nothing is said. */
  async fetchDayMark(day: string, today: string): Promise<DayMark | undefined> {
    const { days } = await this.fetchAvailability(today);
    const record = asJsonMapList(days).find((one) => textOrEmpty(one.day) === day);
    return record && readDayMark(record);
  }

  saveAvailabilityDays(days: readonly string[], mark: DayMark, today: string): Promise<JsonObject> {
    return this.client.requestJson('PUT', '/api/availability/days', { body: { days, ...mark, today } });
  }

  saveAvailabilitySettings(settings: JsonObject, today: string): Promise<JsonObject> {
    return this.client.requestJson('PUT', '/api/availability/settings', { body: { ...settings, today } });
  }

  /** The open days as a text to post; empty when there are none. */
  async fetchAvailabilityShareText(months: number, today: string): Promise<string> {
    const query = { months: String(months), today };
    const reply = await this.client.requestJson('GET', '/api/app/v1/availability/share-text', { query });
    return textOrEmpty(reply.text);
  }
}
