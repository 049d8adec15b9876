/*
 * Works out which photo alerts are current at a given moment and describes them for clients.
 * Yearly seasons and computed full-moon evenings are both turned into dated alerts, then filtered
 * and sorted together by alertsAt. Nothing is stored except a cache of full moons, so ids must
 * come out the same at each call. Days are YYYY-MM-DD text throughout, which lets them be compared
 * as strings.
 */
import { addDays, addMonths, monthStart } from '../../src/values/days.ts';
import { regionByCode } from '../catalog/regions.ts';
import type { Json } from '../core/area.ts';
import { chinaDay } from '../core/read-fields.ts';
import { pictureUrl, samplePictures } from '../samples/pictures.ts';
import { alertGroups, type Season, seasons } from './alert-seasons.ts';
import { DaySky } from './day-sky.ts';
import { calendarPath, spotOfCity } from './spots.ts';

/** News of something worth photographing near a city. */
export interface PhotoAlert extends Omit<Season, 'from' | 'peak' | 'to'> {
  readonly id: number;
  readonly startsOn: string;
  /**
   * Empty when the season names no peak; readers then fall back on the first day.
   */
  readonly peakOn: string;
  readonly endsOn: string;
  readonly publishedAt: number;
}

/** News comes that many days before it begins, and stays that long after its end. */
const [daysAhead, daysAfter] = [45, 90];

/**
 * Nine in the morning, China time, 45 days ahead: an alert that starts on 2026-03-20 is published
 * on 2026-02-03.
 */
const published = (startsOn: string) => Date.parse(`${addDays(startsOn, -daysAhead)}T09:00:00+08:00`);

/**
 * The id holds the year and the place in the list, so the first season of 2026 is 2026001. Moving
 * a season within the list changes its id, and with it the notices and links that refer to it.
 */
function seasonOf(year: number, season: Season, index: number): PhotoAlert {
  const { from, peak, to, ...told } = season;
  // A day that sorts before the start belongs to the next year: a season from 12-20 to 01-10 begun
  // in 2026 ends on 2027-01-10.
  const on = (day: string) => `${day < from ? year + 1 : year}-${day}`;
  return {
    ...told,
    id: year * 1000 + index + 1,
    startsOn: on(from),
    peakOn: peak && on(peak),
    endsOn: on(to),
    publishedAt: published(on(from)),
  };
}

/**
 * The picture counts from 1, so 15 takes the entry at index 14 of the sample pictures.
 */
const moonrises = [
  { city: '330100', place: '断桥', picture: 15 },
  { city: '310100', place: '外滩', picture: 10 },
  { city: '440100', place: '珠江边', picture: 22 },
] as const;

const fullMoons = new Map<string, string | undefined>();

/** The day of the month's first full moon. Some Februaries have none. */
function fullMoonIn(month: string): string | undefined {
  // Asks has rather than testing the value, because a month without a full moon is remembered as
  // undefined and must not be computed again.
  if (!fullMoons.has(month)) {
    // Expects the first day of a month. The 31 days may run into the next one; the comparison
    // below cuts those off.
    const days = Array.from({ length: 31 }, (_, index) => addDays(month, index));
    const isFull = (day: string) => new DaySky(spotOfCity('330100'), day).phase.name === '满月';
    fullMoons.set(
      month,
      days.find((day) => day < addMonths(month, 1) && isFull(day)),
    );
  }
  return fullMoons.get(month);
}

/**
 * Ids start at 500 within the year to stay clear of the seasons: the second place in November 2026
 * gets 2026611, from 2026000 + 500 + 110 + 1.
 */
function moonrisesIn(month: string): PhotoAlert[] {
  const day = fullMoonIn(month);
  if (!day) return [];
  const [startsOn, endsOn] = [addDays(day, -1), addDays(day, 1)];
  return moonrises.map((one, index) => ({
    ...one,
    type: 101,
    id: Number(month.slice(0, 4)) * 1000 + 500 + Number(month.slice(5, 7)) * 10 + index,
    startsOn,
    peakOn: day,
    endsOn,
    publishedAt: published(startsOn),
    title: `${one.place}的满月`,
    body: '月亮升起时天还亮着，人和月亮能一次曝光拍下来。',
    source: '按月相推算',
  }));
}

/** The alerts to show now: first those in progress, then those to come, then those that have ended. */
export function alertsAt(now: Date): PhotoAlert[] {
  const today = chinaDay(now);
  const year = Number(today.slice(0, 4));
  // Last year's seasons may still run or have ended lately, and next year's may already be
  // announced.
  const yearly = [year - 1, year, year + 1].flatMap((one) =>
    seasons.map((season, index) => seasonOf(one, season, index)),
  );
  // Three months back cover the 90 days after an end, and two months ahead cover the 45 days
  // before a start.
  const months = [-3, -2, -1, 0, 1, 2].map((count) => addMonths(monthStart(today), count));
  const order = { active: 0, upcoming: 1, ended: 2 };
  const rank = (alert: PhotoAlert) => order[statusOf(alert, today).key];
  // Ended alerts are sorted by the latest end first, the others by the earliest start. The id
  // settles ties, which the three moonrises of one month always are.
  return [...yearly, ...months.flatMap(moonrisesIn)]
    .filter((one) => one.publishedAt <= now.getTime() && addDays(one.endsOn, daysAfter) >= today)
    .sort(
      (a, b) =>
        rank(a) - rank(b) ||
        (rank(a) === order.ended ? b.endsOn.localeCompare(a.endsOn) : a.startsOn.localeCompare(b.startsOn)) ||
        a.id - b.id,
    );
}

/**
 * Both the first and the last day count as in progress.
 */
function statusOf({ startsOn, endsOn }: PhotoAlert, today: string) {
  if (endsOn < today) return { key: 'ended', name: '已结束' } as const;
  if (startsOn <= today) return { key: 'active', name: '进行中' } as const;
  return { key: 'upcoming', name: '即将开始' } as const;
}

/**
 * The assertion holds only while each type in use, including 101 for the moonrises, is listed in a
 * group.
 */
export const groupOf = (alert: PhotoAlert) =>
  alertGroups.find(({ types }) => types.some(({ code }) => code === alert.type))!;

/** An alert as clients read it, with the light of its best day. */
export function describeAlert(alert: PhotoAlert, now: Date): Json {
  const { id, type, title, city, place, startsOn, peakOn, endsOn, source, picture } = alert;
  const day = peakOn || startsOn;
  const spot = spotOfCity(city);
  const sky = new DaySky(spot, day);
  const { sunrise, sunset } = sky.light;
  const times = [
    ['日出', sunrise],
    ['日落', sunset],
    ['月出', type === 101 ? sky.moon.rise : null],
  ] as const;
  // A rise or set that does not occur that day is left out of the sentence instead of showing an
  // empty time.
  const told = times.flatMap(([name, point]) => (point ? `${name} ${point.time}` : []));
  const group = groupOf(alert);
  const status = statusOf(alert, chinaDay(now));
  return {
    id,
    title,
    image_url: picture ? pictureUrl(samplePictures[picture - 1]!.id) : '',
    province: regionByCode(city)?.parent_name,
    city_name: spot.location.name,
    place_name: place,
    starts_on: startsOn,
    peak_on: peakOn,
    ends_on: endsOn,
    body: `${alert.body}\n${Number(day.slice(5, 7))}月${Number(day.slice(8))}日 ${told.join('，')}。`,
    source_note: source,
    calendar_url: calendarPath(spot, day),
    status_key: status.key,
    status_name: status.name,
    type_name: group.types.find(({ code }) => code === type)?.name,
    group: group.code,
  };
}
