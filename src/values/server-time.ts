/**
 * The day of a timestamp from the service, in the phone's time zone: "2026/3/5". Empty for an invalid one. Those
 * without a "T" are in UTC.
 */
export function formatServerDateYmdSlash(text: string): string {
  const time = text.trim();
  const date = new Date(time.includes('T') ? time : `${time.replace(' ', 'T')}Z`);
  if (Number.isNaN(date.getTime())) return '';
  return [date.getFullYear(), date.getMonth() + 1, date.getDate()].join('/');
}
