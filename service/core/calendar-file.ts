import { addDays } from '../../src/values/days.ts';
import { addMinutesToTimeText } from '../../src/values/hours.ts';

/** An entry of a calendar; without a time it takes whole days. */
export interface CalendarEntry {
  readonly id: string;
  readonly title: string;
  readonly day: string;
  /** For entries of several days. */
  readonly lastDay?: string;
  readonly start?: string | null;
  readonly end?: string | null;
  readonly place?: string;
}

/** Writes an iCalendar file. */
export function writeCalendar(name: string, entries: readonly CalendarEntry[], now: Date): string {
  const lines = [
    'BEGIN:VCALENDAR',
    'VERSION:2.0',
    'PRODID:-//Tavlo//Calendar//ZH',
    `X-WR-CALNAME:${escapeText(name)}`,
    ...entries.flatMap((entry) => describeEntry(entry, utcText(now))),
    'END:VCALENDAR',
  ];
  return lines.map((line) => `${fold(line)}\r\n`).join('');
}

const escapeText = (text: string) => text.replace(/[\\;,]/g, '\\$&').replace(/\s*[\r\n]\s*/g, ' ');

/** "20261114T153000Z" */
const utcText = (moment: Date) => moment.toISOString().replace(/[-:]|\.\d+/g, '');

function describeEntry(entry: CalendarEntry, stamp: string): string[] {
  const { id, title, day, lastDay = day, start, end, place } = entry;
  const date = (text: string) => text.replaceAll('-', '');
  // Written in UTC: some calendars take a time without a zone for UTC anyway.
  const moment = (time: string) => utcText(new Date(`${day}T${time}:00+08:00`));
  const when = start
    ? [`DTSTART:${moment(start)}`, `DTEND:${moment(end ?? addMinutesToTimeText(start, 60) ?? '24:00')}`]
    : [`DTSTART;VALUE=DATE:${date(day)}`, `DTEND;VALUE=DATE:${date(addDays(lastDay, 1))}`];
  return [
    'BEGIN:VEVENT',
    `UID:${id}@tavlo.test`,
    `DTSTAMP:${stamp}`,
    ...when,
    `SUMMARY:${escapeText(title)}`,
    ...(place ? [`LOCATION:${escapeText(place)}`] : []),
    'END:VEVENT',
  ];
}

/** A line may have 75 bytes. A longer one goes on in the next line, after a space. */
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
