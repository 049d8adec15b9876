import { weekday } from '../../values/days.ts';
import { textOrEmpty } from '../../values/json.ts';
import type { CalendarDay, CalendarTimePoint, LightBand } from './calendar-day.ts';

/** "6月1日 周一", with the year in front when it is not this year. */
export function calendarDateText(date: string, today: string): string {
  const [year, month, day] = date.split('-').map(Number);
  const isThisYear = date.slice(0, 4) === today.slice(0, 4);
  return `${isThisYear ? '' : `${year}年`}${month}月${day}日 周${'一二三四五六日'[weekday(date) - 1]}`;
}

/** A place with its city, a city alone. */
export function placeTitle({ location }: CalendarDay): string {
  const city = location.kind === 'place' ? textOrEmpty(location.city_name) : '';
  return `${textOrEmpty(location.name)}${city && ` · ${city}`}`;
}

/** "东偏北 62°" */
export const bearingText = ({ direction, azimuth = 0 }: CalendarTimePoint): string =>
  `${direction} ${Math.round(azimuth)}°`;

/** The time, with "前日" or "次日" in front when it is on another day than the shown one. */
export function dayPrefixed({ time, dayOffset }: CalendarTimePoint): string {
  return `${dayOffset < 0 ? '前日 ' : dayOffset > 0 ? '次日 ' : ''}${time}`;
}

export const rangeText = (start: CalendarTimePoint | undefined, end: CalendarTimePoint | undefined): string =>
  `${start ? dayPrefixed(start) : ''}–${end ? dayPrefixed(end) : ''}`;

/** With at most one decimal, halves away from zero. */
export function formatAltitude(degrees: number): string {
  const tenths = Math.sign(degrees) * Math.round(Math.abs(degrees) * 10);
  return `${tenths / 10}°`;
}

export const formatThreshold = (degrees: number): string => String(degrees);

const compass = [
  ...['北', '北偏东', '东北', '东偏北', '东', '东偏南', '东南', '南偏东'],
  ...['南', '南偏西', '西南', '西偏南', '西', '西偏北', '西北', '北偏西'],
];

export function compassPointName(bearing: number): string {
  const turned = ((bearing % 360) + 360) % 360;
  return compass[Math.floor((turned + 11.25) / 22.5) % 16]!;
}

/** Where shadows point: away from the sun. A dash while the sun is down. */
export const shadowDirectionText = (sunAltitude: number, sunAzimuth: number): string =>
  sunAltitude > 0 ? compassPointName(sunAzimuth + 180) : '—';

const periods: Readonly<Record<string, string | undefined>> = {
  morning: '清晨',
  evening: '傍晚',
  midday: '正午前后',
};

export const bandTitle = ({ kind, period }: LightBand): string =>
  `${periods[period] ?? ''}${kind === 'golden' ? '黄金时刻' : '蓝调时刻'}`;

/** A key for each band. If two have the same kind and period, the second key ends with its index. */
export function bandKeys(bands: readonly LightBand[]): string[] {
  const seen = new Set<string>();
  return bands.map(({ kind, period }, index) => {
    const key = `cal-band-${kind}-${period}`;
    if (seen.has(key)) return `${key}-${index}`;
    seen.add(key);
    return key;
  });
}

export function thresholdLegend(day: CalendarDay): string {
  const high = day.threshold('golden_high');
  const low = formatThreshold(day.threshold('golden_low'));
  const blue = formatThreshold(day.threshold('blue_low'));
  return `黄金时刻：太阳高度 ${high > 0 ? '+' : ''}${formatThreshold(high)}° 到 ${low}°；蓝调时刻：${low}° 到 ${blue}°。`;
}

export const dayLengthText = (minutes: number): string =>
  `白昼 ${Math.trunc(minutes / 60)} 小时 ${((minutes % 60) + 60) % 60} 分`;
