/*
 * Lays out the pictures that a user can share: a calendar of open days with a code for the card,
 * and the order sheets of an event. The route callbacks read the query, fetch the ledger and
 * return a list of drawings, each a height and a list of elements. Positions are worked out from
 * the top down, each block starting where the one before it ends, so a change in one block's size
 * must also reach the offsets and the height that follow from it.
 */
import { colourOfState, dayStates } from '../../src/bookings/availability/day-states.ts';
import { addDays, addMonths, formatMonthDayWeekday, monthStart, weekday } from '../../src/values/days.ts';
import type { Route } from '../core/area.ts';
import {
  box,
  type Drawing,
  drawCode,
  ink,
  line,
  muted,
  pictureWidth,
  shorten,
  text,
  wrap,
} from '../core/drawing.ts';
import { drawnPictureRoutes } from '../core/drawn-pictures.ts';
import { todayOf } from '../core/read-fields.ts';
import { lastSharedDay, monthsToShare, type OpenDay, openDaysOf } from './availability.ts';
import { sheetRows } from './events.ts';
import type { Ledger, Ledgers } from './ledger.ts';
import type { BookingEvent } from './ledger-records.ts';

const margin = 60;

/** The calendar months with the open days, and a code that leads to the card. */
function drawOpenDays(ledger: Ledger, today: string, months: number, cardAddress: string): Drawing {
  // A cell is a day's box plus a gap of 12. Seven cells have just six gaps between them, so the
  // extra 12 lets the last box end exactly at the right margin.
  const cell = (pictureWidth - 2 * margin + 12) / 7;
  const end = lastSharedDay(today, months);
  const days = new Map(openDaysOf(ledger, today, end).map((day) => [day.day, day]));
  const elements = [text(margin, 120, '近期空档', { size: 64, weight: 900 })];
  [...dayStates.values()].forEach(({ label, colour }, index) => {
    const x = margin + index * 150;
    elements.push(box(x, 158, 28, 28, colour, 8));
    elements.push(text(x + 40, 183, label, { size: 28, color: muted }));
  });

  let y = 250;
  // Days are compared as text, year first. The first month is drawn from its first day even if
  // today is later, and the month of `end` is still included.
  for (let first = monthStart(today); first <= end; first = addMonths(first, 1)) {
    const [year, month] = first.split('-').map(Number);
    elements.push(text(margin, y + 30, `${year}年${month}月`, { size: 40, weight: 800 }));
    for (const [place, name] of [...'日一二三四五六'].entries()) {
      const x = margin + place * cell + (cell - 12) / 2;
      elements.push(text(x, y + 88, name, { size: 26, color: muted, anchor: 'middle' }));
    }
    y += 110;
    for (let day = first; monthStart(day) === first; day = addDays(day, 1)) {
      // Turns a Sunday numbered 7 into column 0, to match the header, which starts with 日.
      const place = weekday(day) % 7;
      // A Sunday starts a new row, except on the first of the month, where it would leave an empty
      // row under the header.
      if (place === 0 && day !== first) y += cell;
      elements.push(
        ...drawDay(margin + place * cell, y, cell - 12, day, days.get(day), day < today || day > end),
      );
    }
    // Here y is still the top of the month's last row, so one cell moves past it and 40 more
    // separates the months.
    y += cell + 40;
  }
  elements.push(box(margin, y, pictureWidth - 2 * margin, 2, line));
  elements.push(...drawCode(margin, y + 40, 200, cardAddress));
  elements.push(text(margin + 240, y + 125, '扫码看我的创作者卡片', { size: 36, weight: 800 }));
  elements.push(text(margin + 240, y + 175, '约拍请用卡片上的联系方式', { size: 28, color: muted }));
  // The code begins at y + 40 and is 200 high, which leaves 60 below it, as much as the margin.
  // Rounding is needed because a cell is a seventh of the width and may be a fraction.
  return { height: Math.round(y + 300), elements };
}

function drawDay(
  x: number,
  y: number,
  size: number,
  day: string,
  open: OpenDay | undefined,
  isOutside: boolean,
): string[] {
  // An open day takes white on its state's colour. Other days share one pale box, and the paler
  // number marks those before today or after the shared period.
  const color = open ? '#fff' : isOutside ? '#C9C5D1' : ink;
  const middle = x + size / 2;
  // The number sits 12 higher when a city has to fit beneath it. Number() drops the leading zero,
  // so '2027-01-05' shows 5.
  const number = text(middle, y + size / 2 + (open?.city ? 2 : 14), String(Number(day.slice(8))), {
    size: 38,
    weight: 700,
    color,
    anchor: 'middle',
  });
  const city = open?.city
    ? [text(middle, y + size - 24, shorten(open.city, 5.4), { size: 22, color, anchor: 'middle' })]
    : [];
  return [box(x, y, size, size, open ? colourOfState(open.state) : '#F5F4F8', 20), number, ...city];
}

const titleSize = 60;
const rowsPerPicture = 30;

/** One day's orders; a long day takes several pictures. */
function drawSheets(ledger: Ledger, event: BookingEvent, date: string, mode: string): Drawing[] {
  const rows = sheetRows(ledger, event, date, mode);
  const place = [date ? formatMonthDayWeekday(date) : '', event.city, event.venue].filter(
    (part) => part !== '',
  );
  // Width is given in characters: the room between the margins divided by the type size, as a
  // Chinese character is about as wide as its size.
  const title = wrap(event.title, (pictureWidth - 2 * margin) / titleSize);
  const placeTop = 100 + title.length * 80;
  // Beside it stands the number of the picture.
  const places = wrap(place.join(' · '), 27);
  const top = placeTop + 4 + places.length * 46;
  // 31 rows need two pictures. A day without rows still gets one, which says that nothing is
  // planned.
  const pages = Math.max(Math.ceil(rows.length / rowsPerPicture), 1);
  return Array.from({ length: pages }, (_, page) => {
    const shown = rows.slice(page * rowsPerPicture, (page + 1) * rowsPerPicture);
    const elements = [
      ...title.map((words, index) => text(margin, 120 + index * 80, words, { size: titleSize, weight: 900 })),
      ...places.map((words, index) => text(margin, placeTop + index * 46, words, { size: 32, color: muted })),
    ];
    if (pages > 1) {
      const look = { size: 28, color: muted, anchor: 'end' } as const;
      elements.push(text(pictureWidth - margin, placeTop, `${page + 1} / ${pages}`, look));
    }
    if (rows.length === 0) elements.push(text(margin, top + 60, '还没有排单', { size: 36, color: muted }));
    for (const [index, { time, who }] of shown.entries()) {
      const y = top + index * 84;
      elements.push(box(margin, y, pictureWidth - 2 * margin, 72, index % 2 ? '#fff' : '#F5F4F8', 16));
      elements.push(text(margin + 28, y + 49, time, { size: 36, weight: 800 }));
      elements.push(text(margin + 360, y + 49, shorten(who, 15), { size: 36 }));
    }
    // The height follows the rows on this picture, so the last one may be shorter. At least one
    // row's height is kept for the line that stands in for an empty list.
    return { height: top + Math.max(shown.length, 1) * 84 + 60, elements };
  });
}

export const pictureRoutes = (ledgers: Ledgers): Route[] => [
  ...drawnPictureRoutes('availability-share', (call) => {
    const months = monthsToShare(call.query.get('months'));
    const today = todayOf(call, ledgers.context.now());
    return [drawOpenDays(ledgers.of(call.userId), today, months, ledgers.cardAddress(call.userId))];
  }),
  ...drawnPictureRoutes('booking-sheet', ({ query, userId }) => {
    const event = ledgers.of(userId).events.get(query.get('event_id'));
    // Without a date the empty text is passed on, and the line under the title then shows just
    // city and venue.
    return drawSheets(ledgers.of(userId), event, query.get('date') ?? '', query.get('mode') ?? 'busy');
  }),
];
