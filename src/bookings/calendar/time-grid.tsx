/*
 * Draws one or more days as columns over a common scale of hours. The entries of each day are
 * fetched once per render and shared by the header, the all-day row and the column, which lays out
 * its timed blocks. All heights in the hours come from `minutePx`, so a pixel offset in a column
 * can be turned back into a time. A tap on free space and a long press both go through `planAt`,
 * which marks the slot in the state and opens the form for a new shoot.
 */
import type { TargetedPointerEvent } from 'preact';
import { useEffect, useLayoutEffect, useRef, useState } from 'preact/hooks';
import { type AppScope, useAppScope } from '../../app-scope.ts';
import { weekday } from '../../values/days.ts';
import { newShootPlanRoute } from '../frame/entry-routes.ts';
import { AllDayRow } from './all-day-row.tsx';
import { type CalendarDayEntries, clockMinutes } from './calendar-entries.ts';
import type { Holiday } from './calendar-reply.ts';
import type { BookingCalendarState } from './calendar-state.ts';
import { followGridTouch } from './grid-touch.ts';
import { HolidayBadge } from './holiday-marks.tsx';
import { blockKey, TimeBlockView } from './time-block-view.tsx';
import { dayPx, initialGridOffset, layOutDay, minutePx, slotTimeForOffset } from './time-blocks.ts';
import css from './time-grid.module.css';

interface TimeGridProps {
  readonly state: BookingCalendarState;
  readonly days: readonly string[];
  /** The height of the space for the grid. */
  readonly height: number;
}

/** Days side by side, with their hours below. The hours scroll within the page. */
export function TimeGrid({ state, days, height }: TimeGridProps) {
  const app = useAppScope();
  const grid = useRef<HTMLDivElement>(null);
  const scroller = useRef<HTMLDivElement>(null);
  const entries = days.map((day) => [day, state.entriesForDay(day)] as const);
  // Goes into the scroller's test id, which thus tells the view mode and the shown days.
  const key = `${state.viewMode.value}|${days.join('')}`;
  useEffect(
    () =>
      followGridTouch(grid.current!, {
        shift: (direction) => state.shiftPeriod(direction),
        // The offset has to count in pixels from midnight, since `slotTimeForOffset` converts it
        // as it is.
        longPress: (day, offset) => planAt(app, state, day, offset),
      }),
    [app, state],
  );
  // Only once: each period has a grid of its own.
  useLayoutEffect(() => {
    // A layout effect runs before the browser paints, so the hours do not jump from midnight to
    // their place. Later entries or minutes do not pull the user back. The minute is read here and
    // not while rendering, which keeps its ticks from redrawing the whole grid.
    const { today, minute } = state.time;
    scroller.current!.scrollTop = initialGridOffset(entries, today.value, minute.value);
  }, []);
  return (
    <div
      ref={grid}
      class={`${css.grid} ${days.length === 1 ? css.single : ''}`}
      data-turn={state.turn.value}
      data-testid={`cal-timegrid-${state.viewMode.value}`}
    >
      <div class={css.header}>
        <span class={css.side} />
        {entries.map(([day, { holiday }]) => (
          <DayHeader key={day} state={state} day={day} holiday={holiday} />
        ))}
      </div>
      <AllDayRow days={entries} />
      <div
        ref={scroller}
        class={css.scroller}
        style={{ height: `${Math.max(320, height - 96)}px` }}
        data-testid={`cal-scroll-${key}`}
      >
        <div class={css.hours} style={{ height: `${dayPx}px` }}>
          <HourLabels />
          {entries.map(([day, dayEntries]) => (
            <DayColumn key={day} state={state} day={day} entries={dayEntries} />
          ))}
        </div>
      </div>
    </div>
  );
}

/** Marks the half hour and plans a shoot there. */
function planAt(app: AppScope, state: BookingCalendarState, day: string, offset: number): void {
  // An offset of 500 pixels is minute 625, which lies in the half hour from 10:00. The mark and
  // the form get the same time.
  const time = slotTimeForOffset(offset);
  state.pickSlot(day, time);
  app.openPath(newShootPlanRoute(day, time));
}

interface DayProps {
  readonly state: BookingCalendarState;
  readonly day: string;
}

/**
 * The weekday counts from 1 for Monday, hence the 1 taken off to index the characters. `Number`
 * drops the leading zero of the month and the day.
 */
function DayHeader({ state, day, holiday }: DayProps & { holiday: Holiday | undefined }) {
  const isToday = day === state.time.today.value;
  const isSelected = day === state.selectedDay.value;
  return (
    <button
      type="button"
      class={css.day}
      aria-pressed={isSelected}
      data-testid={`cal-tg-day-${day}`}
      onClick={() => state.openDay(day)}
    >
      <span class={css.weekday}>周{'一二三四五六日'[weekday(day) - 1]}</span>
      <span class="for-readers">{Number(day.slice(5, 7))}月</span>
      <span class={`${css.number} ${isToday ? css.today : isSelected ? css.selected : ''}`}>
        {Number(day.slice(8))}
      </span>
      <span class="for-readers">日</span>
      <HolidayBadge holiday={holiday} />
    </button>
  );
}

/**
 * Labels run from 1 to 23. One for midnight would start 7 pixels above the top, as each label is
 * raised by that much: 1:00 is at 48 - 7 = 41.
 */
const hours = Array.from({ length: 23 }, (_, index) => index + 1);

function HourLabels() {
  return (
    <div class={css.side}>
      {hours.map((hour) => (
        <span
          key={hour}
          class={css.hour}
          style={{ top: `${hour * 60 * minutePx - 7}px` }}
          data-testid={`cal-hour-${hour}`}
        >
          {hour}:00
        </span>
      ))}
    </div>
  );
}

function DayColumn({ state, day, entries }: DayProps & { entries: CalendarDayEntries }) {
  // The number of columns holds for the whole day, so each block needs it beside its own column.
  // The blocks are siblings of the free space and not inside it, so a tap on a block does not also
  // reach its click handler and plan a shoot.
  const { blocks, columns } = layOutDay(entries, day);
  return (
    <div class={css.column} data-testid={`cal-col-${day}`}>
      <FreeHours state={state} day={day} />
      <PickedSlot state={state} day={day} />
      {blocks.map((block) => (
        <TimeBlockView key={blockKey(block)} block={block} columns={columns} />
      ))}
      <NowLine state={state} day={day} />
    </div>
  );
}

/** The free space of a day. A tap plans a shoot there; while the finger is down, its half hour is marked. */
function FreeHours({ state, day }: DayProps) {
  const app = useAppScope();
  // In minutes of the day, and `undefined` while no finger is down. Midnight is 0, so the check
  // below must compare with `undefined`.
  const [pressed, setPressed] = useState<number>();
  const press = (event: TargetedPointerEvent<HTMLElement>) => {
    // The rectangle moves up as the hours scroll, so the difference is the distance from midnight
    // at any scroll position.
    const offset = event.clientY - event.currentTarget.getBoundingClientRect().top;
    // Going through the slot's time rounds just as `planAt` does, so the marked half hour is the
    // one that a tap plans: 500 pixels become 10:00, minute 600, drawn at 480.
    setPressed(clockMinutes(slotTimeForOffset(offset)));
  };
  // Serves lifting, leaving and cancelling alike. The browser cancels the pointer when it takes a
  // touch over for scrolling, and without that case the mark would stay.
  const release = () => setPressed(undefined);
  return (
    // biome-ignore lint/a11y: without a finger one plans a shoot with the button below the hours.
    <div
      class={css.free}
      data-day={day}
      onPointerDown={press}
      onPointerUp={release}
      onPointerCancel={release}
      onPointerLeave={release}
      onClick={(event) => {
        // Planning waits for the click, which does not come when the touch turned into a scroll.
        planAt(app, state, day, event.clientY - event.currentTarget.getBoundingClientRect().top);
      }}
    >
      {pressed !== undefined && <span class={css.pressed} style={{ top: `${pressed * minutePx}px` }} />}
    </div>
  );
}

function PickedSlot({ state, day }: DayProps) {
  const time = state.pickedTime.value;
  const minute = clockMinutes(time);
  // The picked time is one value for the whole calendar, so the selected day decides which column
  // shows it. A time that cannot be read, such as none at all, draws nothing.
  if (minute === undefined || day !== state.selectedDay.value) return null;
  return (
    <span class={css.picked} style={{ top: `${minute * minutePx}px` }} data-testid={`cal-pick-${time}`} />
  );
}

/** A component of its own, so that only this line is redrawn each minute. */
function NowLine({ state, day }: DayProps) {
  // Returning before the minute is read keeps the columns of other days from following it.
  if (day !== state.time.today.value) return null;
  return (
    <span
      class={css.now}
      style={{ top: `${state.time.minute.value * minutePx - 1}px` }}
      data-testid="cal-now"
    />
  );
}
