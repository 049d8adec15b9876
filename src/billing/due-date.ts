/** The day of a moment in seconds, on the phone's calendar; the year is said only when it is another one. */
export function formatDueDate(seconds: number, now: number): string {
  const date = new Date(seconds * 1000);
  if (seconds < 1 || Number.isNaN(date.getTime())) return '—';
  const year = date.getFullYear() === new Date(now).getFullYear() ? '' : `${date.getFullYear()}年`;
  return `${year}${date.getMonth() + 1}月${date.getDate()}日`;
}
