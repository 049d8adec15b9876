import type { AppScope } from '../../app-scope.ts';
import type { ListedOrder } from '../common/listed-order.ts';

// Orders of a convention have an editor in the app; a shoot of its own is planned on the service's pages.

const plans = '/mini-apps/shoot-plans/';

type Opener = Pick<AppScope, 'openRoute' | 'openPath'>;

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
export function openCalendarEntry(app: Opener, { id, isOfEvent, planPath }: ListedOrder): void {
  if (isOfEvent) app.openRoute(`/mini-apps/bookings/${id}`);
  else openShootPlanRoute(app, planPath.startsWith(plans) ? planPath : shootPlanPathForBooking(id));
}
