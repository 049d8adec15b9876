import type { ApiClient } from '../../net/api-client.ts';
import type { JsonObject } from '../../net/api-error.ts';
import type { CalendarView } from './calendar-views.ts';

const settingsPath = '/api/bookings/calendar/settings';
const feedPath = '/api/bookings/calendar/feed';

/** The requests of the booking calendar. */
export class CalendarApi {
  readonly #client: ApiClient;

  constructor(client: ApiClient) {
    this.#client = client;
  }

  /** Everything that stands on the days from the first to the last, both included. */
  fetchCalendar(start: string, end: string, signal?: AbortSignal): Promise<JsonObject> {
    return this.#client.requestJson('GET', '/api/bookings/calendar', { query: { start, end }, signal });
  }

  saveCalendarView(view: CalendarView): Promise<JsonObject> {
    return this.#client.requestJson('PUT', '/api/app/v1/bookings/calendar/view', { body: { view } });
  }

  fetchCalendarSettings(signal?: AbortSignal): Promise<JsonObject> {
    return this.#client.requestJson('GET', settingsPath, { signal });
  }

  saveCalendarSettings(deliverDaysBefore: number, shootReminder: boolean): Promise<JsonObject> {
    const body = { deliver_days_before: deliverDaysBefore, shoot_reminder: shootReminder };
    return this.#client.requestJson('PUT', settingsPath, { body });
  }

  /** Reads, renews or ends the address that a phone's own calendar subscribes to. */
  calendarFeedRequest(method: 'GET' | 'POST' | 'DELETE', signal?: AbortSignal): Promise<JsonObject> {
    return this.#client.requestJson(method, feedPath, { signal });
  }
}
