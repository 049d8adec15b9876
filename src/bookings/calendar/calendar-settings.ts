import { asJsonMap, type JsonObject, jsonIntOrNull, textOrEmpty } from '../../values/json.ts';
import { type CalendarView, isCalendarView } from './calendar-views.ts';

export interface ReminderChoice {
  readonly deliverDaysBefore: number;
  readonly shootReminder: boolean;
}

/** The calendar settings, which the service keeps for all phones of the user. */
export interface CalendarSettings extends ReminderChoice {
  readonly view: CalendarView | undefined;
  /** The range for `deliverDaysBefore`. */
  readonly leastDays: number;
  readonly mostDays: number;
  readonly shootHour: number;
}

export const usualSettings: CalendarSettings = {
  deliverDaysBefore: 3,
  shootReminder: false,
  view: undefined,
  leastDays: 0,
  mostDays: 14,
  shootHour: 20,
};

/** What the reply leaves out is as it was `before`. */
export function readCalendarSettings(reply: JsonObject, before = usualSettings): CalendarSettings {
  const json = asJsonMap(reply.settings);
  return {
    deliverDaysBefore: jsonIntOrNull(json.deliver_days_before) ?? before.deliverDaysBefore,
    shootReminder: 'shoot_reminder' in json ? json.shoot_reminder === true : before.shootReminder,
    view: isCalendarView(json.view) ? json.view : before.view,
    leastDays: jsonIntOrNull(json.days_min) ?? before.leastDays,
    mostDays: jsonIntOrNull(json.days_max) ?? before.mostDays,
    shootHour: jsonIntOrNull(json.shoot_hour) ?? before.shootHour,
  };
}

/** Whether a phone's own calendar can subscribe to the user's days, and where. */
export interface FeedSettings {
  readonly enabled: boolean;
  readonly url: string;
}

export const readFeedSettings = ({ enabled, url }: JsonObject): FeedSettings => ({
  enabled: enabled === true,
  url: textOrEmpty(url),
});
