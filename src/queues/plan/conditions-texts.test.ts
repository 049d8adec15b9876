/*
 * Checks the texts for weather and sun from raw JSON onwards: the values pass through the readers
 * first, so a missing or unreadable one is followed right into the text.
 */
import { expect, test } from 'vitest';
import { jsonDoubleOrNull } from '../../values/json.ts';
import { readForecast, readSunPosition } from './conditions.ts';
import { formatOneDecimal, sunPositionText, temperatureText, weatherDetails } from './conditions-texts.ts';

test('numbers have one decimal at most, and what is missing is not 0', () => {
  // -0.04 rounds to negative zero, which `String` writes without a sign.
  expect([21.0, '21.46', -0.04, null, 'x'].map(jsonDoubleOrNull).map(formatOneDecimal)).toEqual([
    '21',
    '21.5',
    '0',
    '',
    '',
  ]);
  expect(
    [{ temp: 0 }, { temp_min: 2, temp_max: '9' }, { temp_min: 2 }, {}].map(readForecast).map(temperatureText),
  ).toEqual(['0°C', '2–9°C', '', '']);
  // A wind scale without a direction is left out, while a chance of 0 percent is known and stays.
  expect(weatherDetails(readForecast({ pop: 0, wind_scale: 3 }))).toBe('降水概率 0%');
  expect(weatherDetails(readForecast({ cloud: '40', wind_dir: '东风', wind_scale: '1-3' }))).toBe(
    '云量 40% · 东风 1-3 级',
  );
});

test('the sun has gone once its upper edge has', () => {
  const at = (altitude: unknown) =>
    sunPositionText(readSunPosition({ altitude, azimuth: 235.6, direction: '西南' }));
  // The limit is compared before rounding, so -0.8 and -0.81 show the same height but different
  // texts. An unreadable altitude counts as 0.
  expect([-0.8, -0.81, 'x'].map(at)).toEqual([
    '西南 · 方位 236° · 高度 -0.8°',
    '太阳在地平线下 · 高度 -0.8°',
    '西南 · 方位 236° · 高度 0°',
  ]);
});
