import { dayKeyYmd } from '../../values/days.ts';

const pattern = /^(\d{4}-\d\d-\d\d)(?:[T ](\d\d:\d\d(?::\d\d(?:\.\d+)?)?)(Z|[+-]\d\d:?\d\d)?)?$/;

/**
 * Reads a time from the service: UTC unless it names a zone. A date without a time is a day in the phone's
 * own zone, though `new Date` takes it for UTC.
 */
export function parseServiceTime(value: unknown): Date | undefined {
  const match = typeof value === 'string' ? pattern.exec(value.trim()) : null;
  if (!match) return undefined;
  const [, day, time, zone = 'Z'] = match;
  const moment = new Date(time ? `${day}T${time}${zone}` : `${day}T00:00`);
  return Number.isNaN(moment.getTime()) ? undefined : moment;
}

/** "2026-03-05" as the phone's clock shows it; the empty text without a time. */
export const formatDateYmd = (time: Date | undefined): string => (time ? dayKeyYmd(time) : '');

/** How long ago something was; from thirty days on its day. */
export function formatRelativeTime(moment: Date | undefined, now: number): string {
  if (!moment) return '';
  const seconds = Math.trunc((now - moment.getTime()) / 1000);
  if (seconds < 90) return '刚刚';
  if (seconds < 3600) return `${Math.round(seconds / 60)} 分钟前`;
  if (seconds < 86_400) return `${Math.round(seconds / 3600)} 小时前`;
  if (seconds < 30 * 86_400) return `${Math.round(seconds / 86_400)} 天前`;
  return formatDateYmd(moment);
}
