/*
 * Answers what weather and light a planned shoot will meet, and what to prepare for it. The query
 * is checked first: a studio needs no sky, and a plan without a date or place gets only a note
 * asking for them. Otherwise the sun's position at the start time drives the headline, the colour
 * temperature and the advice, joined with the forecast. Times are minutes of the day and may
 * exceed 1440 when they fall after midnight.
 */
import { parseClockMinutes } from '../../src/values/hours.ts';
import { type Call, get, type Json, type Route, type ServiceContext } from '../core/area.ts';
import { readClock, readDay, readOptional } from '../core/read-fields.ts';
import { DaySky, thresholds } from './day-sky.ts';
import { type Forecast, forecast } from './forecast.ts';
import { readSpot } from './spots.ts';

/** How warm daylight is by the height of the sun, in Kelvin. */
const daylight: readonly (readonly [altitude: number, kelvin: number])[] = [
  [-6, 9000],
  [-4, 7500],
  [-1, 3600],
  [0, 3000],
  [6, 3800],
  [15, 4700],
  [30, 5300],
  [60, 5600],
  [90, 5600],
];
const overcast = 6500;

/**
 * Interpolates between the two neighbouring rows: at 3 degrees, halfway from 3000 at 0 to 3800 at
 * 6, the result is 3400.
 */
function kelvinAt(altitude: number): number {
  // The index is at least 1 so that there is a row below it; at exactly -6 degrees the search
  // gives 0.
  const above = Math.max(
    daylight.findIndex(([height]) => height >= altitude),
    1,
  );
  const [[low, from], [high, to]] = [daylight[above - 1]!, daylight[above]!];
  return from + ((altitude - low) / (high - low)) * (to - from);
}

const toHundreds = (value: number) => Math.round(value / 100) * 100;

/**
 * Cloud matters only above 70 and with the sun up. Then 6500 is used, with a range from 6000 to
 * 7000 after rounding. Without a forecast the sky counts as clear.
 */
function lightAt(altitude: number, cloud = 0): Json {
  if (altitude < thresholds.blue_low) return { kelvin: null, note: '太阳在地平线下很深，要自己带光。' };
  const isCovered = cloud > 70 && altitude > 0;
  const kelvin = isCovered ? overcast : kelvinAt(altitude);
  const note = isCovered ? '按阴天的散射光估算。' : '按晴天估算；树荫和建筑的影子里更冷。';
  return {
    kelvin: toHundreds(kelvin),
    low: toHundreds(kelvin * 0.92),
    high: toHundreds(kelvin * 1.08),
    note,
  };
}

type Place = ReturnType<DaySky['sunStanding']>;

/**
 * The limits are tested from the lowest up, so each line may assume that the ones before it
 * failed. The time of day only chooses the wording for a sun far below the horizon.
 */
function headlineOf({ altitude, direction }: Place, isMorning: boolean): string {
  const { golden_high, golden_low, blue_low } = thresholds;
  if (altitude < blue_low) return isMorning ? '太阳还没有升起' : '太阳已经落下';
  if (altitude < golden_low) return '正是蓝调时刻';
  if (altitude <= golden_high) return `黄金时刻，太阳在${direction}`;
  return `太阳在${direction}`;
}

const hour = 60;

/** The minutes of the day at which a shoot begins and ends, as far as the plan names them. */
function slotOf(query: Json) {
  const start = readOptional(query, 'start', () => readClock(query, 'start'));
  const end = readOptional(query, 'end', () => readClock(query, 'end'));
  // A missing time becomes undefined, not 0, because 0 is midnight. From 22:00 to 01:00 gives 1320
  // and 1500, so the end stays after the start.
  const [from, to] = [start, end].map((time) => (time === null ? undefined : parseClockMinutes(time)!));
  // An end before the start is after midnight.
  const until = to !== undefined && from !== undefined && to < from ? to + 24 * hour : to;
  return { labels: { start: start ?? '', end: end ?? '' }, from, until };
}

function adviceFor(sky: DaySky, altitude: number, weather: Forecast['weather']): string[] {
  // The first golden period outside the morning is the one to recommend; where there is none, its
  // sentence is dropped with the other empty ones.
  const evening = sky.light.golden.find(({ period }) => period !== 'morning');
  return [
    evening ? `最软的光在 ${evening.start.time}–${evening.end.time}，把最想要的画面留到那时。` : '',
    altitude > 50 ? '太阳很高，脸上容易有硬影：找树荫，或者带一块柔光布。' : '',
    altitude > 0 && altitude <= 20 ? '太阳低，影子长：让人背对太阳，用反光板补脸。' : '',
    altitude < thresholds.golden_low ? '天色暗：带三脚架和一盏能调色温的灯。' : '',
    weather && weather.pop > 50 ? '可能有雨雪：先想好备用场地，器材带防水罩。' : '',
  ].filter((text) => text !== '');
}

function outdoors(call: Call, { store, now }: ServiceContext, query: Json) {
  const sky = new DaySky(readSpot(call, store), readDay(query, 'date'));
  const { light } = sky;
  const { labels, from, until } = slotOf(query);
  // The day offset keeps a sunset after midnight in order: 00:10 on the next day becomes 1450.
  // Without a sunset this stays null.
  const sunset = light.sunset && parseClockMinutes(light.sunset.time)! + 24 * hour * light.sunset.day_offset;
  // A plan without a start is judged one hour before sunset, or at noon when the sun does not set.
  // A start at midnight is 0 and must survive, hence ?? and not ||.
  const start = from ?? (sunset === null ? 12 * hour : sunset - hour);
  const standing = sky.sunStanding(sky.moment(start));
  // The forecast gets the start as planned, which may be undefined, and not the assumed one.
  const { reply: weather, weather: known } = forecast(sky.spot, sky.date, now(), from);
  const blue = light.blue.find(({ period }) => period !== 'morning');
  // Must name the same fallback that start uses above, since clients read it in place of the
  // missing time.
  const assumed = sunset === null ? '正午' : '日落前一小时';
  return {
    weather,
    sun: {
      ...standing,
      headline: headlineOf(standing, start < 12 * hour),
      ...(until !== undefined && { end: sky.sunStanding(sky.moment(until)) }),
      sunrise: light.sunrise?.time ?? '',
      sunset: light.sunset?.time ?? '',
      ...(blue && { blue: { start: blue.start.time, end: blue.end.time } }),
      phase_note: from === undefined ? `还没有定开始时间，按${assumed}估算。` : '',
    },
    slot: { ...labels, start: labels.start || assumed },
    light: lightAt(standing.altitude, known?.cloud),
    notes: [...(query.place ? [] : [`还没有选地点，按${sky.spot.location.name}估算`]), ...sky.notes],
    advice: adviceFor(sky, standing.altitude, known).map((text) => ({ text })),
  };
}

const studioTip = '棚拍不看天色：提前问清灯的接口、背景纸的颜色和能用到几点。';

/** The weather and light for a shoot, outside or in a studio. Notes ask for what is missing in the plan. */
function conditions(call: Call, context: ServiceContext): Json {
  const query = Object.fromEntries(call.query);
  // Each reply is spread over this, so clients find the same keys whether or not there is anything
  // to show.
  const none = {
    weather: { shown: false },
    sun: {},
    slot: {},
    light: {},
    studio_tip: '',
    notes: [],
    advice: [],
    // Without advice there is nothing for the AI to improve.
    features: { polish: false },
  };
  if (query.scene_kind === 'studio') return { ...none, studio_tip: studioTip };
  // Either a place or a city will do, but the date is required.
  const open = [query.date ? '' : '日期', query.place || query.city ? '' : '地点'].filter(
    (one) => one !== '',
  );
  if (open.length > 0) return { ...none, notes: [`选好${open.join('和')}后显示天气和太阳。`] };
  const found = outdoors(call, context, query);
  return { ...none, ...found, features: { polish: found.advice.length > 0 } };
}

export const conditionRoutes = (context: ServiceContext): Route[] => [
  get('/api/shoot-plans/conditions', (call) => conditions(call, context)),
];
