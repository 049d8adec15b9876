/*
 * Serves the alerts as JSON and as web pages, both built from the list that alertsAt works out for
 * the current moment. Single alerts are looked up in that list by id, while the list route can
 * narrow it to the caller's subscription. The subscription routes pass through one
 * AlertSubscriptions object, and describeAlert shapes what the JSON routes and the detail page
 * show.
 */
import { formatDayRange } from '../../src/values/days.ts';
import { get, notFound, openGet, put, type Route, remove, type ServiceContext } from '../core/area.ts';
import { idOf, wholeOf } from '../core/read-fields.ts';
import { html } from '../pages/markup.ts';
import { asPage, rows, sitePage } from '../pages/site-page.ts';
import { AlertSubscriptions, alertOptions } from './alert-subscriptions.ts';
import { alertsAt, describeAlert, groupOf, type PhotoAlert } from './alerts.ts';

const pageSize = 10;
const pagePath = '/mini-apps/photo-calendar/alerts';

/** News of flower seasons and rare skies, and who wants to hear of them. */
export function photoAlertRoutes(context: ServiceContext): Route[] {
  const subscriptions = new AlertSubscriptions(context);
  // Searches the list as it is now, so an id that has dropped out of it gets the same 404 as one
  // that never was.
  const find = (id: number): PhotoAlert => {
    const alert = alertsAt(context.now()).find((one) => one.id === id);
    if (!alert) throw notFound('这条资讯不存在或已撤下。');
    return alert;
  };
  const api = '/api/app/v1/photo-alerts';

  return [
    get(api, ({ query, userId }) => {
      const now = context.now();
      // Anything but exactly "all", a missing scope included, means the caller's own alerts.
      const all = query.get('scope') === 'all' ? alertsAt(now) : subscriptions.alertsFor(userId);
      const group = wholeOf(query.get('group'));
      const wanted = all.filter((alert) => group === undefined || groupOf(alert).code === group);
      // A missing page counts as 1, and zero or a negative number is raised to 1, so the slice
      // below never starts before the list.
      const page = Math.max(wholeOf(query.get('page')) ?? 1, 1);
      // Index just past the page: page 2 takes items 10 to 19, and has_more needs at least 21
      // wanted alerts.
      const end = page * pageSize;
      return {
        items: wanted.slice(end - pageSize, end).map((alert) => describeAlert(alert, now)),
        subscribed: subscriptions.has(userId),
        has_more: wanted.length > end,
        page,
      };
    }),
    get(`${api}/options`, () => alertOptions),

    get(`${api}/subscription`, ({ userId }) => subscriptions.describe(userId)),
    put(`${api}/subscription`, ({ userId, body }) => {
      // Saving comes before describing, so the reply shows what was stored and not what was sent.
      subscriptions.save(userId, body);
      return subscriptions.describe(userId);
    }),
    remove(`${api}/subscription`, ({ userId }) => {
      // Unsubscribing is saving an empty body; the reply then has the same form as after a put.
      subscriptions.save(userId, {});
      return subscriptions.describe(userId);
    }),

    get(`${api}/:id`, (call) => ({ item: describeAlert(find(idOf(call)), context.now()) })),

    openGet(
      pagePath,
      asPage((call) => {
        const alerts = alertsAt(context.now()).map(
          ({ id, title, startsOn, endsOn }) =>
            [title, `${pagePath}/${id}`, formatDayRange(startsOn, endsOn)] as const,
        );
        return sitePage(call, '摄影资讯', html`<h1>摄影资讯</h1>${rows(alerts)}`);
      }),
    ),
    openGet(
      `${pagePath}/:id`,
      asPage((call) => {
        const alert = find(idOf(call));
        const { body, city_name, place_name, calendar_url } = describeAlert(alert, context.now());
        const when = formatDayRange(alert.startsOn, alert.endsOn);
        const content = html`<h1>${alert.title}</h1><p class="lead">${`${city_name} · ${place_name}，${when}`}</p>
<p>${String(body)}</p><a class="button" href="${String(calendar_url)}">去摄影日历看当天</a>`;
        return sitePage(call, alert.title, content);
      }),
    ),
  ];
}
