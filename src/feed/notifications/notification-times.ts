import { addDays, dayKeyYmd } from '../../values/days.ts';
import { textOrEmpty } from '../../values/json.ts';

/** The service's own way to write a time: always UTC. */
const plainTime = /^\d{4}-\d{2}-\d{2} \d{2}:\d{2}(:\d{2})?$/;
const isoTime = /^(\d{4}-\d{2}-\d{2})(?:[T ](\d{2}:\d{2}(?::\d{2}(?:\.\d+)?)?)(Z|[+-]\d{2}(?::?\d{2})?)?)?$/;

export function parseNotificationTime(value: unknown): number | undefined {
  const text = textOrEmpty(value).trim();
  // Date.parse alone takes nearly any text with a digit in it, and a day without a time for UTC.
  const [, day, clock = '00:00', zone = ''] = isoTime.exec(text) ?? [];
  const wholeZone = /^[+-]\d{2}$/.test(zone) ? `${zone}:00` : zone;
  const time = day ? Date.parse(`${day}T${clock}${plainTime.test(text) ? 'Z' : wholeZone}`) : Number.NaN;
  return Number.isNaN(time) ? undefined : time;
}

/** How long ago on the same day of the phone, then the day. */
export function formatNotificationTime(time: number | undefined, now: number): string {
  if (time === undefined) return '';
  const [day, today] = [dayKeyYmd(time), dayKeyYmd(now)];
  if (day === today) {
    const minutes = Math.max(0, Math.floor((now - time) / 60_000));
    if (minutes < 1) return '刚刚';
    return minutes < 60 ? `${minutes} 分钟前` : `${Math.floor(minutes / 60)} 小时前`;
  }
  // By the calendar: a day is not always 24 hours long.
  if (day === addDays(today, -1)) return '昨天';
  const [year, month, date] = day.split('-').map(Number);
  return `${today.startsWith(`${year}-`) ? '' : `${year} 年 `}${month} 月 ${date} 日`;
}
