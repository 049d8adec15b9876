import { type ApiClient, recordOf } from '../../net/api-client.ts';
import { noteListed } from '../../state/saving/seen-records.ts';
import { asJsonMap, type JsonObject } from '../../values/json.ts';
import { type CalendarReply, readCalendar } from './calendar-reply.ts';
import {
  type CalendarSettings,
  type FeedSettings,
  type ReminderChoice,
  readCalendarSettings,
  readFeedSettings,
  usualSettings,
} from './calendar-settings.ts';
import type { CalendarView } from './calendar-views.ts';

const settingsPath = '/api/bookings/calendar/settings';
const feedPath = '/api/bookings/calendar/feed';

/** The requests of the booking calendar. */
export class CalendarApi {
  readonly client: ApiClient;

  constructor(client: ApiClient) {
    this.client = client;
  }

  /** Everything that stands on the days from the first to the last, both included. */
  async fetchCalendar(start: string, end: string, signal?: AbortSignal): Promise<CalendarReply> {
    const options = { query: { start, end }, signal };
    const calendar = readCalendar(await this.client.requestJson('GET', '/api/bookings/calendar', options));
    noteListed(this.client, 'order', calendar.bookings);
    noteListed(this.client, 'event', calendar.events);
    noteListed(this.client, 'todo', calendar.todos);
    return calendar;
  }

  saveCalendarView(view: CalendarView): Promise<JsonObject> {
    return this.client.requestJson('PUT', '/api/app/v1/bookings/calendar/view', { body: { view } });
  }

  async fetchCalendarSettings(signal?: AbortSignal): Promise<CalendarSettings> {
    return readCalendarSettings(await this.client.requestJson('GET', settingsPath, { signal }));
  }

  /** Gives the settings after the change; what the reply leaves out is taken from `known`. */
  async saveCalendarSettings(choice: ReminderChoice, known = usualSettings): Promise<CalendarSettings> {
    const body = { deliver_days_before: choice.deliverDaysBefore, shoot_reminder: choice.shootReminder };
    const reply = await this.client.requestJson('PUT', settingsPath, { body });
    return readCalendarSettings(reply, { ...known, ...choice });
  }

  /** Reads, renews or ends the address that a phone's own calendar subscribes to. */
  async calendarFeedRequest(method: 'GET' | 'POST' | 'DELETE', signal?: AbortSignal): Promise<FeedSettings> {
    const reply = await this.client.requestJson(method, feedPath, { signal });
    // Without an address GET may leave out `feed`. After a change a reply without it says nothing: `recordOf`
    // throws.
    return readFeedSettings(method === 'GET' ? asJsonMap(reply.feed) : recordOf(reply, 'feed'));
  }
}
