/*
 * Checks how the times of notifications are read and how they are worded. Reading must cope with
 * several forms of date and return undefined for anything else; wording depends on the calendar
 * day in the phone's zone, so those cases set the zone themselves.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { formatNotificationTime, parseNotificationTime } from './notification-times.ts';

afterEach(() => void vi.unstubAllEnvs());

// A date and time with a space and no zone is UTC, while the form with a T is local. The local
// rows expect +08:00, so the tests have to run in such a zone.
test.each([
  ['2025-03-07 08:05', '2025-03-07T08:05:00Z'],
  [' 2025-03-07 08:05:09 ', '2025-03-07T08:05:09Z'],
  ['2025-03-07T08:05:00+08:00', '2025-03-07T00:05:00Z'],
  ['2025-03-07 08:05:00.123456+0800', '2025-03-07T00:05:00.123Z'],
  ['2025-03-07 08:05:00-03', '2025-03-07T11:05:00Z'],
  // Without a zone it is the phone's time.
  ['2025-03-07T08:05:00', '2025-03-07T00:05:00Z'],
  ['2025-03-07', '2025-03-06T16:00:00Z'],
  ['2025-13-07 08:05', undefined],
  ['March 7', undefined],
  [12, undefined],
  [null, undefined],
])('reads %j', (text, expected) => {
  // An undefined expectation passes through the && and is compared as it is.
  expect(parseNotificationTime(text)).toBe(expected && Date.parse(expected));
});

// The day is compared before the distance: 40 seconds across midnight already read 昨天.
test.each([
  ['Asia/Shanghai', '2026-05-01T00:00:30', '2026-05-01T00:00:00', '刚刚'],
  ['Asia/Shanghai', '2026-05-01T00:00:30', '2026-04-30T23:59:50', '昨天'],
  ['Asia/Shanghai', '2026-05-01T10:00:00', '2026-05-01T09:59:01', '刚刚'],
  ['Asia/Shanghai', '2026-05-01T10:00:00', '2026-05-01T09:59:00', '1 分钟前'],
  ['Asia/Shanghai', '2026-05-01T10:00:00', '2026-05-01T09:00:01', '59 分钟前'],
  ['Asia/Shanghai', '2026-05-01T10:00:00', '2026-05-01T09:00:00', '1 小时前'],
  ['Asia/Shanghai', '2026-05-01T10:00:00', '2026-05-01T10:05:00', '刚刚'],
  ['Asia/Shanghai', '2026-05-01T10:00:00', '2026-04-29T23:00:00', '4 月 29 日'],
  ['Asia/Shanghai', '2026-01-01T10:00:00', '2025-12-31T23:00:00', '昨天'],
  ['Asia/Shanghai', '2026-01-02T10:00:00', '2025-12-31T23:00:00', '2025 年 12 月 31 日'],
  // The day before had 23 hours: 24 hours ago was two days ago.
  ['America/New_York', '2026-03-09T00:30:00', '2026-03-08T12:00:00', '昨天'],
  ['America/New_York', '2026-03-09T00:30:00', '2026-03-07T23:45:00', '3 月 7 日'],
  // The same moment, on another day of the calendar.
  ['America/New_York', '2026-05-01T12:00:00Z', '2026-05-01T02:00:00Z', '昨天'],
  ['Asia/Shanghai', '2026-05-01T12:00:00Z', '2026-05-01T02:00:00Z', '10 小时前'],
])('in %s at %s, %s reads %s', (zone, now, time, label) => {
  // Must come before Date.parse, which reads times without a zone in the stubbed one.
  vi.stubEnv('TZ', zone);
  expect(formatNotificationTime(Date.parse(time), Date.parse(now))).toBe(label);
});
