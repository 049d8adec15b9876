import { addDays } from '../../src/state/days.ts';
import { laterTime } from '../core/times.ts';
import { duesBetween } from './dues.ts';
import { isLive } from './events.ts';
import type { Ledger } from './ledger.ts';

interface Entry {
  readonly id: string;
  readonly title: string;
  readonly day: string;
  readonly start?: string | null;
  readonly end?: string | null;
}

/** Shoots and delivery days for a phone's calendar. It names neither clients nor contacts. */
export function calendarFile(ledger: Ledger, now: Date): string {
  const shoots = ledger.data.orders.filter(isLive).flatMap((order): Entry[] => {
    if (order.date === null) return [];
    const kind = order.event_id === null ? '正片' : '漫展';
    const title = [kind, order.character_text].filter((part) => part !== '').join(' · ');
    const { start_time: start, end_time: end } = order;
    return [{ id: `order-${order.booking_id}`, title, day: order.date, start, end }];
  });
  const dues = duesBetween(ledger, '0000-01-01', '9999-12-31').map(({ date, orders }): Entry => {
    const title = `交片截止 · ${ledger.events.find(orders[0]?.event_id)?.title ?? '正片'}`;
    // An entry keeps its id when the day moves, so it is named after its first order.
    return { id: `due-${orders[0]?.booking_id}`, title, day: date };
  });
  const lines = [
    'BEGIN:VCALENDAR',
    'VERSION:2.0',
    'PRODID:-//Tavlo//Bookings//ZH',
    'X-WR-CALNAME:Tavlo 排单表',
    ...[...shoots, ...dues].flatMap((entry) => describeEntry(entry, utcText(now))),
    'END:VCALENDAR',
  ];
  return lines.map((line) => `${fold(line)}\r\n`).join('');
}

/** "20261114T153000Z" */
const utcText = (moment: Date) => moment.toISOString().replace(/[-:]|\.\d+/g, '');

function describeEntry({ id, title, day, start, end }: Entry, stamp: string): string[] {
  const date = (text: string) => text.replaceAll('-', '');
  // Without a zone some calendars take a time for one of UTC.
  const moment = (time: string) => utcText(new Date(`${day}T${time < '24:00' ? time : '24:00'}:00+08:00`));
  const when = start
    ? [`DTSTART:${moment(start)}`, `DTEND:${moment(end ?? laterTime(start, 60))}`]
    : [`DTSTART;VALUE=DATE:${date(day)}`, `DTEND;VALUE=DATE:${date(addDays(day, 1))}`];
  const text = title.replace(/[\\;,]/g, '\\$&').replace(/\s*\n\s*/g, ' ');
  return [
    'BEGIN:VEVENT',
    `UID:${id}@tavlo.test`,
    `DTSTAMP:${stamp}`,
    ...when,
    `SUMMARY:${text}`,
    'END:VEVENT',
  ];
}

/** Lines may hold 75 bytes; longer ones go on after a blank. */
function fold(line: string): string {
  let folded = '';
  let bytes = 0;
  for (const character of line) {
    const size = Buffer.byteLength(character);
    if (bytes + size > 74) {
      folded += '\r\n ';
      bytes = 1;
    }
    folded += character;
    bytes += size;
  }
  return folded;
}
