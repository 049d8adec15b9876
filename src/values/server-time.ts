/** The day of a moment that the service names, as the phone's clock shows it: "2026/3/5". Empty for none. */
export function formatServerDateYmdSlash(text: string): string {
  const time = text.trim();
  const date = new Date(time.includes('T') ? time : `${time.replace(' ', 'T')}Z`);
  if (Number.isNaN(date.getTime())) return '';
  return [date.getFullYear(), date.getMonth() + 1, date.getDate()].join('/');
}
