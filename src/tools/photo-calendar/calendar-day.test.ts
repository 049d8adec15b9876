/*
 * Checks how a reply of the calendar service is read into moments, light bands and curve samples,
 * and how these are put into words. The first two tests share one reply with gaps and values of
 * the wrong type; the others pass in values of their own.
 */
import { expect, test } from 'vitest';
import { minuteOfDay, pickNearestEntry, readCalendarDay, sliderStepMinutes } from './calendar-day.ts';
import {
  bandKeys,
  bandTitle,
  compassPointName,
  dayLengthText,
  dayPrefixed,
  formatAltitude,
  rangeText,
  shadowDirectionText,
  thresholdLegend,
} from './calendar-texts.ts';

/**
 * Builds a moment as the service spells it, with `day_offset`; the records read from it say
 * `dayOffset`.
 */
const at = (time: string, day_offset = 0) => ({ time, day_offset });
const band = (period: string, start: object, end: object) => ({ period, start, end });

/**
 * The sunset has an empty time, the midday band no start, and one curve entry is no object. In the
 * sample at minute '10' the text is read as a number, while the altitude '5' counts as 0.
 */
const day = readCalendarDay({
  sun: {
    sunrise: { time: '06:02', azimuth: 101.4, direction: '东偏南' },
    sunset: { time: '' },
    noon: { time: '11:40', altitude: 38.25 },
    polar: 'night',
    twilight: { civil: { dawn: at('05:37') } },
    golden: [
      band('evening', at('23:40'), at('00:20', 1)),
      { period: 'midday', end: at('13:00') },
      band('morning', at('05:50'), at('06:40')),
    ],
    blue: [band('morning', at('05:50'), at('06:00')), band('morning', at('23:50', -1), at('00:10'))],
  },
  thresholds: { golden_high: 6, golden_low: -4, blue_low: -6.5 },
  notes: ['阴天以现场为准', 7],
  curve: [{ minute: 0 }, 'noise', { minute: '10', sun_altitude: '5', sun_azimuth: 90 }, { minute: 20 }],
});

test('a reply becomes moments, bands in time order and a curve; what is incomplete is left out', () => {
  expect(day.sunPoint('sunrise')).toEqual({
    time: '06:02',
    dayOffset: 0,
    azimuth: 101.4,
    direction: '东偏南',
  });
  expect(day.sunPoint('sunset')).toBeUndefined();
  expect([day.noonAltitude, day.dayLengthMinutes, day.isPolarDay]).toEqual([38.25, undefined, false]);
  expect(day.twilightPoint('civil', 'dawn')?.time).toBe('05:37');
  expect(day.twilightPoint('nautical', 'dusk')).toBeUndefined();
  expect(day.notes).toEqual(['阴天以现场为准', '7']);

  // 23:50 on the day before is minute -10 and so comes first. Two bands start at minute 350; the
  // blue one leads because it is listed first and the sort is stable.
  const bands = day.allBandsByStart;
  expect(bands.map((one) => `${bandTitle(one)} ${rangeText(one.start, one.end)}`)).toEqual([
    '清晨蓝调时刻 前日 23:50–00:10',
    '清晨蓝调时刻 05:50–06:00',
    '清晨黄金时刻 05:50–06:40',
    '傍晚黄金时刻 23:40–次日 00:20',
  ]);
  // Two blue morning bands would share a key, so the second gets a number.
  expect(bandKeys(bands)).toEqual([
    'cal-band-blue-morning',
    'cal-band-blue-morning-1',
    'cal-band-golden-morning',
    'cal-band-golden-evening',
  ]);
  expect(thresholdLegend(day)).toBe('黄金时刻：太阳高度 +6° 到 -4°；蓝调时刻：-4° 到 -6.5°。');
});

test('the curve is read at its nearest sample', () => {
  expect(day.curve.map((sample) => [sample.minute, sample.sunAltitude])).toEqual([
    [0, 0],
    [10, 0],
    [20, 0],
  ]);
  // Minute 5 is as far from 0 as from 10, and the earlier sample wins; 999 lies past the end and
  // gets the last one.
  expect([4, 5, 6, 15, 999].map((minute) => pickNearestEntry(day.curve, minute)?.minute)).toEqual([
    0, 0, 10, 10, 20,
  ]);
  expect(pickNearestEntry([], 0)).toBeUndefined();
  // Samples at 0 and 10 give a step of 10. A single sample, or two at the same minute, give no
  // usable distance, so the step is 15.
  expect([day.curve, day.curve.slice(1, 2), [day.curve[0]!, day.curve[0]!]].map(sliderStepMinutes)).toEqual([
    10, 15, 15,
  ]);
});

test('moments carry their day', () => {
  const point = (time: string, dayOffset = 0) => ({ time, dayOffset, azimuth: undefined, direction: '' });
  const points = [point('7:5'), point('xx:30'), point('9'), point('23:30', -1), point('00:12', 1)];
  // 7 × 60 + 5 is 425, and an unreadable hour counts as 0. 23:30 is 1410, less 1440 for the day
  // before: -30.
  expect(points.map(minuteOfDay)).toEqual([425, 30, 540, -30, 1452]);
  expect(points.slice(2).map(dayPrefixed)).toEqual(['9', '前日 23:30', '次日 00:12']);
});

test('angles read as people say them', () => {
  // -0.04 rounds to zero and must not keep its minus sign.
  expect([12.34, 11.96, -0.04, -5.25, 6].map(formatAltitude)).toEqual(['12.3°', '12°', '0°', '-5.3°', '6°']);
  // North reaches 11.25° to either side, and the border itself belongs to the next name. -90 wraps
  // round to 270, which is west.
  expect([0, 11.24, 11.25, 90, 350, -90].map(compassPointName)).toEqual([
    '北',
    '北',
    '北偏东',
    '东',
    '北',
    '西',
  ]);
  // A shadow points away from the sun: 200° turns into 20°. With the sun at altitude 0 there is no
  // direction to name.
  expect([shadowDirectionText(5, 200), shadowDirectionText(0, 200)]).toEqual(['北偏东', '—']);
  expect(dayLengthText(785)).toBe('白昼 13 小时 5 分');
});
