import { padTwoDigits } from '../values/days.ts';

/** "2026/1/5 08:03:09" on the phone's calendar, or the day alone; "—" for no moment. */
export function formatTimestamp(seconds: number | undefined, dateOnly = false): string {
  const date = new Date((seconds ?? 0) * 1000);
  if (!seconds || seconds < 0 || Number.isNaN(date.getTime())) return '—';
  const day = [date.getFullYear(), date.getMonth() + 1, date.getDate()].join('/');
  if (dateOnly) return day;
  return `${day} ${[date.getHours(), date.getMinutes(), date.getSeconds()].map(padTwoDigits).join(':')}`;
}

/** "¥19.90", always with both decimals. */
export const formatYuan = (fen: number): string => `¥${(fen / 100).toFixed(2)}`;
