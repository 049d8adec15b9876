import type { AppScope } from '../../app-scope.ts';
import type { JsonObject } from '../../net/api-error.ts';
import { jsonIntOrNull, textOrEmpty } from '../../net/json.ts';

// Orders of a convention have an editor in the app; a shoot of its own is planned on the service's pages.

const plans = '/mini-apps/shoot-plans/';

type Opener = Pick<AppScope, 'openRoute' | 'openPath'>;

/** An order that belongs to an event. */
export function isConventionEntry(entry: JsonObject): boolean {
  const kind = textOrEmpty(entry.kind);
  return kind ? kind === 'convention' : jsonIntOrNull(entry.event_id) !== undefined;
}

export const shootPlanPathForBooking = (bookingId: number): string => `${plans}booking/${bookingId}`;

/** Where a new shoot is planned; either value may be empty. */
export function newShootPlanRoute(day: string, start = ''): string {
  const query = [day && `date=${day}`, start && `start=${start}`].filter(Boolean).join('&');
  return `${plans}new${query && `?${query}`}`;
}

export function openShootPlanRoute(app: Opener, path: string): void {
  app.openPath(path.startsWith(plans) ? path : `${plans}new`);
}

/** Opens an order from any list: its editor, or the plan of its shoot. */
export function openCalendarEntry(app: Opener, booking: JsonObject): void {
  const id = jsonIntOrNull(booking.booking_id) ?? 0;
  if (isConventionEntry(booking)) {
    app.openRoute(`/mini-apps/bookings/${id}`);
    return;
  }
  const url = textOrEmpty(booking.url);
  openShootPlanRoute(app, url.startsWith(plans) ? url : shootPlanPathForBooking(id));
}
