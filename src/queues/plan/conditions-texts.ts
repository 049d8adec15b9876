import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMap, jsonDoubleOrNull, jsonToDouble, textOrEmpty } from '../../net/json.ts';

/** With one decimal where there is one; empty for what is no number. */
export function formatOneDecimal(value: unknown): string {
  const number = jsonDoubleOrNull(value);
  return number === undefined ? '' : String(Math.round(number * 10) / 10);
}

/** The number with what stands around it; nothing without a number. */
const around = (before: string, value: unknown, after: string) => {
  const number = formatOneDecimal(value);
  return number && `${before}${number}${after}`;
};

/** Below this the sun is gone, air that bends its light and all. */
const horizon = -0.8;

export function sunPositionText(sun: JsonObject): string {
  const altitude = jsonToDouble(sun.altitude);
  const height = around('高度 ', altitude, '°');
  if (altitude < horizon) return `太阳在地平线下 · ${height}`;
  const azimuth = Math.round(jsonToDouble(sun.azimuth));
  return `${textOrEmpty(sun.direction)} · 方位 ${azimuth}° · ${height}`;
}

export function temperatureText({ temp, temp_min, temp_max }: JsonObject): string {
  const [now, low, high] = [temp, temp_min, temp_max].map(formatOneDecimal);
  if (now) return `${now}°C`;
  return low && high ? `${low}–${high}°C` : '';
}

/** Rain, clouds and wind, as far as they are known. */
export function weatherDetails(entry: JsonObject): string {
  const [direction, scale] = [textOrEmpty(entry.wind_dir), textOrEmpty(entry.wind_scale)];
  const wind = direction && scale ? `${direction} ${scale} 级` : direction;
  const parts = [around('降水概率 ', entry.pop, '%'), around('云量 ', entry.cloud, '%'), wind];
  return parts.filter((part) => part !== '').join(' · ');
}

export function sunTimes(sun: JsonObject): string {
  const named = { 日出: textOrEmpty(sun.sunrise), 日落: textOrEmpty(sun.sunset) };
  const known = Object.entries(named).filter(([, time]) => time !== '');
  return known.map(([name, time]) => `${name} ${time}`).join(' · ');
}

export function blueHour(sun: JsonObject): string {
  const blue = asJsonMap(sun.blue);
  const isKnown = Object.keys(blue).length > 0;
  return isKnown ? `蓝调 ${textOrEmpty(blue.start)}–${textOrEmpty(blue.end)}` : '';
}

export const kelvinText = ({ kelvin }: JsonObject): string =>
  textOrEmpty(kelvin) ? `约 ${textOrEmpty(kelvin)}K` : '没有自然光';

export function kelvinRange({ low, high }: JsonObject): string {
  const [from, to] = [textOrEmpty(low), textOrEmpty(high)];
  return from && to ? `估算范围 ${from}–${to}K` : '';
}
