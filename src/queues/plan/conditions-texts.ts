import type { Forecast, Light, Sun, SunPosition } from './conditions.ts';

/** The number with at most one decimal; empty for `undefined`. */
export const formatOneDecimal = (value: number | undefined): string =>
  value === undefined ? '' : String(Math.round(value * 10) / 10);

/** The number between the two texts; empty without a number. */
const around = (before: string, value: number | undefined, after: string) =>
  value === undefined ? '' : `${before}${formatOneDecimal(value)}${after}`;

/** In degrees. Below this the whole sun has set, also with the light that the air bends. */
const horizon = -0.8;

export function sunPositionText({ altitude, azimuth, direction }: SunPosition): string {
  const height = around('高度 ', altitude, '°');
  if (altitude < horizon) return `太阳在地平线下 · ${height}`;
  return `${direction} · 方位 ${Math.round(azimuth)}° · ${height}`;
}

export function temperatureText({ temperature, lowest, highest }: Forecast): string {
  const [now, low, high] = [temperature, lowest, highest].map(formatOneDecimal);
  if (now) return `${now}°C`;
  return low && high ? `${low}–${high}°C` : '';
}

/** Rain, clouds and wind, as far as they are known. */
export function weatherDetails({ rain, clouds, windDirection, windScale }: Forecast): string {
  const wind = windDirection && windScale ? `${windDirection} ${windScale} 级` : windDirection;
  const parts = [around('降水概率 ', rain, '%'), around('云量 ', clouds, '%'), wind];
  return parts.filter((part) => part !== '').join(' · ');
}

export const sunTimes = ({ sunrise, sunset }: Sun): string =>
  [sunrise && `日出 ${sunrise}`, sunset && `日落 ${sunset}`].filter(Boolean).join(' · ');

export const kelvinText = ({ kelvin }: Light): string => (kelvin ? `约 ${kelvin}K` : '没有自然光');

export const kelvinRange = ({ low, high }: Light): string => (low && high ? `估算范围 ${low}–${high}K` : '');
