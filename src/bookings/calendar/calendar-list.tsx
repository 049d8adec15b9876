/*
 * Draws the loaded range as one long list of days, with a button at either end that loads more.
 * `listedDays` picks the days and works out what each needs to know about those above it;
 * `ListDay` then draws its rows at once or later, depending on that. When earlier days come in,
 * `useKeptPlace` shifts the scroller by the height they added, so that the rows in sight stay
 * where they are.
 */
import type { RefObject } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { weekday } from '../../values/days.ts';
import { useLateContent } from '../common/late-content.ts';
import { type CalendarDayEntries, countEntries } from './calendar-entries.ts';
import css from './calendar-list.module.css';
import type { BookingCalendarState } from './calendar-state.ts';
import { type DayRange, eachDay, monthRangeLabel } from './calendar-views.ts';
import { EntryRows } from './entry-rows.tsx';
import { HolidayBadge } from './holiday-marks.tsx';

type Box = RefObject<HTMLElement | null>;

interface CalendarListProps {
  readonly state: BookingCalendarState;
  readonly range: DayRange;
  readonly scroller: Box;
}

/** The view "日程": every day with entries, and today. */
export function CalendarList({ state, range, scroller }: CalendarListProps) {
  const list = useRef<HTMLDivElement>(null);
  // Gets the start of the range, because a smaller start is the sign that days were added above.
  useKeptPlace(list, scroller, range.start);
  const today = state.time.today.value;
  const days = listedDays(state, range, today);
  return (
    <>
      <LoadMore
        label={`查看更早（${monthDay(range.start)}以前）`}
        testId="cal-list-past"
        onTap={() => state.loadListWindow('past')}
      />
      <div ref={list}>
        {days.map((listed) => (
          <ListDay key={listed.day} {...listed} today={today} />
        ))}
      </div>
      <LoadMore
        label={`再往后（${monthDay(range.end)}以后）`}
        testId="cal-list-future"
        onTap={() => state.loadListWindow('future')}
      />
    </>
  );
}

function LoadMore(props: { label: string; testId: string; onTap: () => Promise<void> }) {
  return (
    <button type="button" class={css.more} data-testid={props.testId} onClick={() => void props.onTap()}>
      {props.label}
    </button>
  );
}

interface ListedDay {
  readonly day: string;
  readonly entries: CalendarDayEntries;
  readonly isNewMonth: boolean;
  /** How many entries the day has, and how many are above it in the list. */
  readonly count: number;
  /**
   * Decides whether the day belongs to the first screen, whose rows are drawn without waiting.
   */
  readonly above: number;
}

/** How many entries a tall phone shows. */
const firstScreen = 16;

function listedDays(state: BookingCalendarState, range: DayRange, today: string): readonly ListedDay[] {
  const days: ListedDay[] = [];
  let above = 0;
  for (const day of eachDay(range)) {
    const entries = beginningOn(state.entriesForDay(day), day, range.start);
    // Today is listed even when empty and then says so. Other days without entries are left out,
    // also when they are holidays.
    if (countEntries(entries) === 0 && day !== today) continue;
    // Compares with the day listed before, not with the day before in the calendar. The first
    // listed day has none before it and so gets a heading.
    const isNewMonth = days.at(-1)?.day.slice(0, 7) !== day.slice(0, 7);
    const count = countEntries(entries);
    days.push({ day, entries, isNewMonth, count, above });
    // Days with 10, 8 and 3 entries get 0, 10 and 18 above them; the third is past the 16 of
    // `firstScreen` and is drawn late.
    above += count;
  }
  return days;
}

/** Lists an entry of several days only once: on its first day, or on the first one that is loaded. */
function beginningOn(entries: CalendarDayEntries, day: string, firstDay: string): CalendarDayEntries {
  // An event from 30 April to 2 May stands on 30 April if that day is loaded. If the range starts
  // on 1 May it stands there, and on 2 May it is dropped in both cases.
  const begins = (start: string) => start === day || (day === firstDay && start < day);
  return {
    ...entries,
    events: entries.events.filter(({ startDate }) => begins(startDate)),
    schedule: entries.schedule.filter(({ date }) => begins(date)),
  };
}

function ListDay({ day, entries, today, isNewMonth, count, above }: ListedDay & { today: string }) {
  const block = useRef<HTMLElement>(null);
  // The section passes `count` to the stylesheet as `--rows` before its rows exist, so room for
  // them can be kept.
  const isDrawn = useLateContent(block, above < firstScreen);
  return (
    <>
      {isNewMonth && (
        <h2 class={css.month} data-testid={`cal-list-month-${day.slice(0, 7)}`}>
          {monthRangeLabel({ start: day, end: day })}
        </h2>
      )}
      <section
        ref={block}
        class={`${css.day} ${day < today ? css.past : ''}`}
        style={{ '--rows': count }}
        data-testid={`cal-list-day-${day}`}
      >
        <div class={css.date}>
          <span class={css.weekday}>周{'一二三四五六日'[weekday(day) - 1]}</span>
          <span class={`${css.number} ${day === today ? css.today : ''}`}>{Number(day.slice(8))}</span>
          <HolidayBadge holiday={entries.holiday} />
        </div>
        <div class={css.entries}>
          {count === 0 && <p class={css.none}>今天没有安排</p>}
          {isDrawn && <EntryRows entries={entries} />}
        </div>
      </section>
    </>
  );
}

const monthDay = (day: string) => `${Number(day.slice(5, 7))}月${Number(day.slice(8))}日`;

interface ListPlace {
  readonly start: string;
  readonly first: HTMLElement;
  /**
   * The offset of `first` at the time it was noted; the difference to its later offset is the
   * height added above.
   */
  readonly top: number;
}

/** Keeps the scroll position when earlier days are added above. */
function useKeptPlace(list: Box, scroller: Box, start: string): void {
  const before = useRef<ListPlace>(undefined);
  // Runs after each render, as it has no dependency list, and before the browser paints, so the
  // shift is not seen as a jump.
  useLayoutEffect(() => {
    const known = before.current;
    // Days added below leave the start as it was and need no shift. An element that has left the
    // page has no usable offset.
    if (known && start < known.start && known.first.isConnected) {
      // If the section that was first moves from 60 to 960 pixels, the page scrolls 900 further.
      scroller.current!.scrollTop += known.first.offsetTop - known.top;
    }
    // Noted after the comparison, since it overwrites the place that the comparison needs. A
    // section is measured rather than a month heading because its key keeps the same element
    // alive.
    const first = list.current!.querySelector<HTMLElement>('section');
    before.current = first ? { start, first, top: first.offsetTop } : undefined;
  });
}
