import { createHash } from 'node:crypto';
import { daysBetween } from '../../src/values/days.ts';
import type { Json } from '../core/area.ts';
import type { Spot } from './spots.ts';

// Nobody measures the weather here: it is made up from climate and chance, the same for a place and day
// whoever asks, and the reply names it as sample data.

/** So many days ahead the forecast reaches: by the hour, by the day, and as a mere trend. */
const reach = { hours: 2, days: 6, trend: 14 };

const skies = [
  { cloud: 20, text: '晴' },
  { cloud: 50, text: '多云' },
  { cloud: 80, text: '阴' },
] as const;

const winds = ['北风', '东北风', '东风', '东南风', '南风', '西南风', '西风', '西北风'];

interface Weather {
  readonly cloud: number;
  /** How likely rain is, in percent. */
  readonly pop: number;
  readonly entry: Json;
}

/** The weather at a spot; by the hour when a minute of the day is named. */
function weatherOn({ position: [latitude, longitude] }: Spot, date: string, minutes?: number): Weather {
  const chance = createHash('sha256')
    .update(`${latitude.toFixed(1)} ${longitude.toFixed(1)} ${date}`)
    .digest();
  const part = (index: number, of: number) => Math.floor((chance[index]! / 256) * of);

  const distance = Math.abs(latitude);
  const dayOfYear = daysBetween(`${date.slice(0, 4)}-01-01`, date);
  const season = Math.cos((2 * Math.PI * (dayOfYear - 200)) / 365) * (latitude < 0 ? -1 : 1);
  const mean = 28 - 0.6 * Math.max(distance - 15, 0) + 0.37 * distance * season + part(0, 7) - 3;
  const [low, high] = [Math.round(mean - 4), Math.round(mean + 4)];

  const cloud = part(1, 101);
  const pop = cloud > 70 ? part(2, 101) : part(2, 20);
  const wet = high < 1 ? '小雪' : '小雨';
  const text = pop > 50 ? wet : (skies.find((sky) => cloud <= sky.cloud)?.text ?? '阴');
  const shared = { pop, cloud, text, wind_dir: winds[part(3, 8)], wind_scale: String(1 + part(4, 4)) };
  if (minutes === undefined)
    return { cloud, pop, entry: { ...shared, temp_min: low, temp_max: high, kind: 'daily' } };
  const warmth = Math.cos((2 * Math.PI * (minutes - 15 * 60)) / 1440);
  const temp = Math.round((low + high) / 2 + (warmth * (high - low)) / 2);
  return { cloud, pop, entry: { ...shared, temp, kind: 'hourly' } };
}

export interface Forecast {
  readonly reply: Json;
  /** `undefined` for days beyond the forecast. */
  readonly weather?: Weather;
}

/** The forecast for a day, as of `now`. */
export function forecast(spot: Spot, date: string, now: Date, minutes?: number): Forecast {
  const ahead = daysBetween(spot.clock.dayAt(now.getTime()), date);
  if (ahead < 0) return { reply: { shown: false } };
  const source = '示例数据';
  if (ahead > reach.trend) {
    const message = `离拍摄还有 ${ahead} 天，提前 ${reach.trend} 天起显示天气。`;
    return { reply: { shown: true, status: 'too_early', message, source } };
  }
  const weather = weatherOn(spot, date, ahead <= reach.hours ? minutes : undefined);
  const trend = ahead > reach.days && {
    trend: true,
    trend_label: '趋势，仅供参考',
    trend_note: '日子还远，临近时再看一次。',
  };
  return { reply: { shown: true, status: 'ok', entry: weather.entry, source, ...trend }, weather };
}
