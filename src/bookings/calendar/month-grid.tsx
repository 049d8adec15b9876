/*
 * Draws the month as a grid of day buttons and works out how many chips fit in each. The grid
 * derives one number of lanes from its measured space and gives it to all cells, and each cell
 * cuts its own chips to that number. A tap selects the day in the state and then scrolls its list
 * into view, while a long press opens the form for a new shoot. The look of a cell follows the
 * state's signals.
 */
import { useComputed } from '@preact/signals';
import type { RefObject } from 'preact';
import { useEffect, useRef } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { newShootPlanRoute } from '../frame/entry-routes.ts';
import type { BookingCalendarState } from './calendar-state.ts';
import { type DayRange, eachDay } from './calendar-views.ts';
import { followGridTouch } from './grid-touch.ts';
import { HolidayBadge } from './holiday-marks.tsx';
import { type MonthChip, monthChipsForDay } from './month-chips.ts';
import css from './month-grid.module.css';
import { revealDayList } from './reveal-day-list.ts';

interface MonthGridProps {
  readonly state: BookingCalendarState;
  /** The shown weeks. Their first day is the grid's key, so that another month slides in as a new grid. */
  readonly weeks: DayRange;
  /** The size of the space for the grid. */
  readonly height: number;
  readonly width: number;
  readonly scroller: RefObject<HTMLDivElement | null>;
}

/**
 * The height of the weekday row in pixels, taken off before the rest is shared among the weeks. It
 * has to agree with the style sheet.
 */
const weekdayRow = 26;

/** The month at a glance. A tap shows a day below, a long press plans a shoot there. */
export function MonthGrid({ state, weeks, height, width, scroller }: MonthGridProps) {
  const app = useAppScope();
  const grid = useRef<HTMLDivElement>(null);
  useEffect(
    () =>
      followGridTouch(grid.current!, {
        shift: (direction) => state.shiftPeriod(direction),
        longPress: (day) => app.openPath(newShootPlanRoute(day)),
      }),
    [state, app],
  );
  // In the next frame, when the list shows the tapped day.
  const reveal = () =>
    requestAnimationFrame(() => {
      // The list is found by its place, as the element right after the grid. An element put
      // between them would be scrolled to instead. If the grid is gone by the next frame, nothing
      // happens.
      const list = grid.current?.nextElementSibling;
      if (list && scroller.current) revealDayList(list, scroller.current);
    });
  const days = [...eachDay(weeks)];
  // In a low window the grid keeps 420 pixels, and the page scrolls.
  const gridHeight = Math.max(420, height - 6);
  const isWide = width >= 600;
  const rowHeight = (gridHeight - weekdayRow - 1) / (days.length / 7);
  // From the row's height go the day number (22 pixels, or 26 when wide) and 6 of spacing, and
  // each chip takes 16 or 18 plus a gap of 2. Height 500 and width 400 with six weeks: the grid is
  // 494, a row (494 - 26 - 1) / 6 = 77.8, and 49.8 / 18 gives 2 lanes. With five weeks a row is
  // 93.4, which gives 3.
  const lanes = Math.max(0, Math.floor((rowHeight - (isWide ? 26 : 22) - 6) / ((isWide ? 18 : 16) + 2)));
  return (
    <div
      ref={grid}
      class={`${css.grid} ${isWide ? css.wide : ''}`}
      style={{ height: `${gridHeight}px`, '--weeks': days.length / 7 }}
      data-turn={state.turn.value}
      data-testid="cal-month"
    >
      {[...'一二三四五六日'].map((letter) => (
        <span key={letter} class={css.weekday}>
          {letter}
        </span>
      ))}
      {days.map((day) => (
        <MonthCell key={day} state={state} day={day} lanes={lanes} onPick={reveal} />
      ))}
    </div>
  );
}

interface MonthCellProps {
  readonly state: BookingCalendarState;
  /** A cell always has the same day: the day is its key. */
  readonly day: string;
  readonly lanes: number;
  readonly onPick: () => void;
}

function MonthCell({ state, day, lanes, onPick }: MonthCellProps) {
  // The cell follows the answer and not the selected day itself, so a cell whose answer stays
  // false is not redrawn on this account. A computed value runs again when a signal changes, not
  // when a prop does, which is why `day` must stay the same for the life of a cell.
  const isSelected = useComputed(() => state.selectedDay.value === day);
  const isToday = useComputed(() => state.time.today.value === day);
  const entries = state.entriesForDay(day);
  const chips = monthChipsForDay(entries);
  // When the chips do not fit, one lane is given up for the count: 5 chips in 3 lanes show 2 and
  // "+3", while 3 chips show in full. With no lane at all, the count stands alone.
  const shown = chips.length > lanes ? chips.slice(0, Math.max(0, lanes - 1)) : chips;
  const isOther = day.slice(0, 7) !== state.anchorDay.value.slice(0, 7);
  const look = [css.number, isToday.value ? css.today : isSelected.value ? css.selected : ''];
  return (
    <button
      type="button"
      class={`${css.cell} ${isOther ? css.other : ''}`}
      aria-pressed={isSelected.value}
      data-day={day}
      data-testid={`cal-day-${day}`}
      onClick={() => {
        state.selectDay(day);
        onPick();
      }}
    >
      <span class={css.head}>
        <span class="for-readers">{Number(day.slice(5, 7))}月</span>
        <span class={look.join(' ')}>{Number(day.slice(8))}</span>
        <span class="for-readers">日，{chips.length} 项</span>
        <HolidayBadge holiday={entries.holiday} />
      </span>
      {shown.map((chip, index) => (
        <MonthChipView key={chip.testId ?? index} chip={chip} />
      ))}
      {shown.length < chips.length && (
        <span class={css.rest} data-testid={`cal-more-${day}`}>
          +{chips.length - shown.length}
        </span>
      )}
    </button>
  );
}

function MonthChipView({ chip }: { chip: MonthChip }) {
  return (
    <span class={css.chip} style={{ background: chip.colour }} data-testid={chip.testId}>
      {chip.text}
    </span>
  );
}
