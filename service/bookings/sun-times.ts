/*
 * Works out the daylight of a date in one of the listed cities and serves it as JSON and as a web
 * page. Both routes go through lightOf, which reads the query, looks up the coordinates and asks
 * suncalc for the times, so they show the same values. The addTime calls register extra names with
 * suncalc when the module loads, and lightOf relies on them being there.
 */
import { addTime, getTimes } from 'suncalc';
import { addDays, formatMonthDayWeekday } from '../../src/state/days.ts';
import { badRequest, get, notFound, openGet, type Route } from '../core/area.ts';
import { readDay } from '../core/read-fields.ts';
import { html } from '../pages/markup.ts';
import { asPage, rows, sitePage } from '../pages/site-page.ts';

/** Latitude and longitude of the cities that people write into events. */
const cities: Readonly<Record<string, readonly [number, number]>> = {
  北京: [39.9, 116.41],
  上海: [31.23, 121.47],
  广州: [23.13, 113.26],
  深圳: [22.54, 114.06],
  杭州: [30.25, 120.17],
  苏州: [31.3, 120.58],
  南京: [32.06, 118.8],
  无锡: [31.49, 120.31],
  宁波: [29.87, 121.55],
  合肥: [31.82, 117.23],
  武汉: [30.59, 114.31],
  长沙: [28.23, 112.94],
  成都: [30.57, 104.07],
  重庆: [29.56, 106.55],
  西安: [34.34, 108.94],
  郑州: [34.75, 113.62],
  天津: [39.08, 117.2],
  济南: [36.65, 117.12],
  青岛: [36.07, 120.38],
  沈阳: [41.81, 123.43],
  大连: [38.91, 121.61],
  哈尔滨: [45.8, 126.53],
  长春: [43.82, 125.32],
  厦门: [24.48, 118.09],
  福州: [26.07, 119.3],
  昆明: [25.04, 102.71],
  贵阳: [26.65, 106.63],
  南宁: [22.82, 108.37],
  海口: [20.04, 110.32],
  太原: [37.87, 112.55],
  石家庄: [38.04, 114.51],
  南昌: [28.68, 115.86],
  兰州: [36.06, 103.83],
  乌鲁木齐: [43.83, 87.62],
  香港: [22.32, 114.17],
  澳门: [22.2, 113.55],
};

// The golden hour ends at 6 degrees above the horizon, the blue one lies between 4 and 6 below.
addTime(6, 'goldenMorningEnd', 'goldenEveningStart');
// The first name is the morning crossing of this height, the second the evening one. Golden and
// blue light meet here, so lightOf uses both names for the edge of a blue band too.
addTime(-4, 'goldenMorningStart', 'goldenEveningEnd');
addTime(-6, 'blueMorningStart', 'blueEveningEnd');

/**
 * The fixed zone keeps the server's own zone from shifting the times.
 */
const chinaTime = new Intl.DateTimeFormat('en-GB', {
  timeZone: 'Asia/Shanghai',
  hour: '2-digit',
  minute: '2-digit',
});

interface LightBand {
  readonly period: string;
  readonly start: { readonly time: string };
  readonly end: { readonly time: string };
}

/** Sunrise, sunset and the good light of a day in a city. */
function lightOf(query: URLSearchParams) {
  const date = readDay(Object.fromEntries(query), 'date');
  // 杭州市 and 杭州 find the same entry. Only a 市 at the end is dropped.
  const name = (query.get('city_name') ?? '').trim().replace(/市$/, '');
  if (name === '') throw badRequest('请先选择城市。');
  const place = cities[name];
  if (!place) throw notFound('暂时没有这个城市的日照时间。');
  // Noon in China is 04:00 UTC on the same date, whereas midnight would still be the day before in
  // UTC. The spread passes latitude first, as the table stores it.
  const times = getTimes(new Date(`${date}T12:00:00+08:00`), ...place);
  const at = (moment: string) => {
    // A name without a date in the result gives an empty text.
    const time = times[moment];
    return { time: time instanceof Date ? chinaTime.format(time) : '' };
  };
  const band = (period: string, start: string, end: string): LightBand => ({
    period,
    start: at(start),
    end: at(end),
  });
  return {
    name,
    date,
    sunrise: at('sunrise'),
    sunset: at('sunset'),
    golden: [
      band('morning', 'goldenMorningStart', 'goldenMorningEnd'),
      band('evening', 'goldenEveningStart', 'goldenEveningEnd'),
    ],
    blue: [
      band('morning', 'blueMorningStart', 'goldenMorningStart'),
      band('evening', 'goldenEveningEnd', 'blueEveningEnd'),
    ],
  };
}

const pagePath = '/mini-apps/photo-calendar';
/**
 * URLSearchParams encodes the Chinese city name for use in a link.
 */
const pageOf = (name: string, date: string) =>
  `${pagePath}?${new URLSearchParams({ city_name: name, date })}`;

/** The web page behind the summary. */
const lightPage = asPage((call) => {
  const { name, date, sunrise, sunset, golden, blue } = lightOf(call.query);
  const spans = (bands: readonly LightBand[]) =>
    bands.map(({ start, end }) => `${start.time}–${end.time}`).join(' / ');
  const facts = [
    ['日出', '', sunrise.time],
    ['日落', '', sunset.time],
    ['黄金时刻', '', spans(golden)],
    ['蓝调时刻', '', spans(blue)],
    ['前一天', pageOf(name, addDays(date, -1))],
    ['后一天', pageOf(name, addDays(date, 1))],
  ] as const;
  const body = html`<h1>${name} · 日照</h1><p class="lead">${formatMonthDayWeekday(date)}</p>${rows(facts)}`;
  return sitePage(call, '摄影日历', body);
});

export const sunTimesRoutes = (): Route[] => [
  get('/api/app/v1/photo-calendar/summary', ({ query }) => {
    const { name, date, ...light } = lightOf(query);
    // The name moves into location, and the date appears only within page_path.
    return { location: { name }, ...light, page_path: pageOf(name, date) };
  }),
  openGet(pagePath, lightPage),
];
