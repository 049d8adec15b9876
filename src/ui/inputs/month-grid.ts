// Days are "YYYY-MM-DD" texts, months "YYYY-MM". Both are compared as texts.

const pad = (value: number, length = 2) => String(value).padStart(length, '0');

/** The text itself when it names a day. */
export function parseDay(text: string): string | undefined {
  const [, year, month, day] = /^(\d{4})-(\d\d)-(\d\d)$/.exec(text) ?? [];
  const isDay = Number(month) >= 1 && Number(day) >= 1 && Number(day) <= monthLength(`${year}-${month}`);
  return isDay ? text : undefined;
}

const utc = (month: string, day: number) =>
  new Date(Date.UTC(Number(month.slice(0, 4)), Number(month.slice(5)) - 1, day));

const monthLength = (month: string) =>
  /-(0[1-9]|1[0-2])$/.test(month) ? utc(shiftMonth(month, 1), 0).getUTCDate() : 0;

export function shiftMonth(month: string, count: number): string {
  const months = Number(month.slice(0, 4)) * 12 + Number(month.slice(5)) - 1 + count;
  return `${pad(Math.floor(months / 12), 4)}-${pad((months % 12) + 1)}`;
}

export function shiftDay(day: string, count: number): string {
  return utc(day.slice(0, 7), Number(day.slice(8)) + count)
    .toISOString()
    .slice(0, 10);
}

/** The same day of another month, or that month's last. */
export function dayInMonth(day: string, month: string): string {
  return `${month}-${pad(Math.min(Number(day.slice(8)), monthLength(month)))}`;
}

/** Six weeks from Monday on, as in the booking calendar; nothing where the day belongs to another month. */
export function monthWeeks(month: string): (string | undefined)[][] {
  const before = (utc(month, 1).getUTCDay() + 6) % 7;
  const length = monthLength(month);
  return Array.from({ length: 6 }, (_, week) =>
    Array.from({ length: 7 }, (_, place) => {
      const day = week * 7 + place - before + 1;
      return day >= 1 && day <= length ? `${month}-${pad(day)}` : undefined;
    }),
  );
}
