import { useSignal } from '@preact/signals';
import { useEffect, useLayoutEffect, useRef } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { weekday } from '../../state/days.ts';
import { newShootPlanRoute } from '../frame/entry-routes.ts';
import { AllDayRow } from './all-day-row.tsx';
import { type CalendarDayEntries, clockMinutes } from './calendar-entries.ts';
import { type BookingCalendarState, monthDayLabel } from './calendar-state.ts';
import { followGridTouch } from './grid-touch.ts';
import { HolidayBadge } from './holiday-marks.tsx';
import { dayPx, initialGridOffset, layOutDay, minutePx, slotTimeForOffset } from './time-blocks.ts';
import { TimeBlockView } from './time-block-view.tsx';
import css from './time-grid.module.css';

interface TimeGridProps {
  readonly state: BookingCalendarState;
  readonly days: readonly string[];
  /** The room that the page has. */
  readonly height: number;
}

const hours = Array.from({ length: 23 }, (_, index) => index + 1);

/** Days side by side over their hours. The hours scroll by themselves within the page. */
export function TimeGrid({ state, days, height }: TimeGridProps) {
  const scope = useAppScope();
  const grid = useRef<HTMLDivElement>(null);
  const scroller = useRef<HTMLDivElement>(null);
  const entries = days.map((day) => [day, state.entriesForDay(day)] as const);
  const key = `${state.viewMode.value}|${days.join('')}`;
  const plan = (day: string, offset: number) => {
    const time = slotTimeForOffset(offset);
    state.pickSlot(day, time);
    scope.openPath(newShootPlanRoute(day, time));
  };
  const latest = useRef(plan);
  latest.current = plan;

  useEffect(
    () =>
      followGridTouch(grid.current!, {
        shift: (direction) => state.shiftPeriod(direction),
        longPress: (day, offset) => latest.current(day, offset),
      }),
    [state],
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another period begins at its own place.
  useLayoutEffect(() => {
    const { grid: kept } = state.scroll;
    const { today, minute } = state.time;
    const top = kept?.key === key ? kept.top : initialGridOffset(entries, today.value, minute.value);
    scroller.current!.scrollTop = top;
  }, [state, key]);
  return (
    <div ref={grid} class={css.grid} data-turn={state.turn.value} data-testid={`cal-timegrid-${state.viewMode.value}`}>
      <div class={css.row}>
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
        onScroll={(event) => {
          state.scroll.grid = { key, top: event.currentTarget.scrollTop };
        }}
      >
        <div class={css.hours} style={{ height: `${dayPx}px` }}>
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
          {entries.map(([day, dayEntries]) => (
            <DayColumn key={day} state={state} day={day} entries={dayEntries} onPlan={plan} />
          ))}
        </div>
      </div>
    </div>
  );
}
