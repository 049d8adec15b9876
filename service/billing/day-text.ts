const minute = 60_000;
const china = -480;

/** "3月5日" at that offset from UTC in minutes, China's unless given; the year is said only when it is another one. */
export function dayText(time: number, now: number, offset = china): string {
  const [there, today] = [time, now].map((one) => new Date(one - offset * minute)) as [Date, Date];
  const year = there.getUTCFullYear() === today.getUTCFullYear() ? '' : `${there.getUTCFullYear()}年`;
  return `${year}${there.getUTCMonth() + 1}月${there.getUTCDate()}日`;
}
