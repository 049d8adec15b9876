/*
 * Answers requests about the light of a day at a place, as JSON and as a web page. Each sky
 * request is first turned into a DaySky by skyOf, and the times in the replies are read from that
 * object, so the full day, the summary and the page agree. Two further routes help to choose a
 * place: a search by name and the caller's default city.
 */
import { addDays, formatMonthDayWeekday } from '../../src/values/days.ts';
import { AccountBook } from '../accounts/account-book.ts';
import { type Call, get, type Json, openGet, type Route, type ServiceContext } from '../core/area.ts';
import { readDay } from '../core/read-fields.ts';
import { html } from '../pages/markup.ts';
import { asPage, rows, sitePage } from '../pages/site-page.ts';
import { DaySky, thresholds } from './day-sky.ts';
import { calendarPage, calendarPath, findSpots, readSpot } from './spots.ts';

/** The spot and day of a request; today as the clocks there have it, where none is named. */
function skyOf(call: Call, { store, now }: ServiceContext): DaySky {
  // The spot has to be known before the day, because "today" depends on its clock and can differ
  // from the date elsewhere.
  const spot = readSpot(call, store);
  // An empty date counts as none and gives today; if the parameter is repeated, the last one wins.
  const { date } = Object.fromEntries(call.query);
  return new DaySky(spot, date ? readDay({ date }, 'date') : spot.clock.dayAt(now().getTime()));
}

function wholeDay(sky: DaySky): Json {
  const { spot, date } = sky;
  return {
    location: spot.location,
    date,
    page_path: calendarPath(spot, date),
    sun: sky.sun,
    moon: sky.moon,
    milky_way: sky.milkyWay,
    thresholds,
    notes: sky.notes,
    curve: sky.curve,
  };
}

/** The web page behind the summary. */
const lightPage = (context: ServiceContext) =>
  asPage((call) => {
    const sky = skyOf(call, context);
    const { spot, date, light } = sky;
    // No band at all joins to an empty string, which is then shown as 无.
    const spans = (bands: DaySky['light']['golden']) =>
      bands.map(({ start, end }) => `${start.time}–${end.time}`).join(' / ') || '无';
    // The second item holds a path for the neighbouring days and is empty for the times.
    const facts = [
      ['日出', '', light.sunrise?.time ?? '—'],
      ['日落', '', light.sunset?.time ?? '—'],
      ['黄金时刻', '', spans(light.golden)],
      ['蓝调时刻', '', spans(light.blue)],
      ['前一天', calendarPath(spot, addDays(date, -1))],
      ['后一天', calendarPath(spot, addDays(date, 1))],
    ] as const;
    const { name } = spot.location;
    const body = html`<h1>${name} · 日照</h1><p class="lead">${formatMonthDayWeekday(date)}</p>${rows(facts)}`;
    return sitePage(call, '摄影日历', body);
  });

/** Sun, moon and Milky Way of any day at any place. */
export function photoCalendarRoutes(context: ServiceContext): Route[] {
  const accounts = new AccountBook(context);
  const api = '/api/app/v1/photo-calendar';
  return [
    get(`${api}/day`, (call) => wholeDay(skyOf(call, context))),
    get(`${api}/summary`, (call) => {
      // Light is a getter that computes anew at every read, so it is taken once and spread into
      // the reply.
      const { spot, date, light } = skyOf(call, context);
      return { location: spot.location, date, ...light, page_path: calendarPath(spot, date) };
    }),
    get(`${api}/locations`, ({ query, userId }) => findSpots(query.get('q') ?? '', context.store, userId)),
    get(`${api}/default-location`, ({ userId }) => {
      // Only the first of the account's regions counts; without one the location is null.
      const [city_code] = accounts.get(userId).regions;
      return { location: city_code ? { city_code } : null };
    }),
    openGet(calendarPage, lightPage(context)),
  ];
}
