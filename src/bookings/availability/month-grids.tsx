/*
 * Draws the months of the range as grids of day buttons and passes taps and long presses on to the
 * selection. `MonthGrids` renders a `Month` for each month that the range touches; `Month` looks
 * up the mark and the count of its days and hands them to `DayCell`. Long presses are heard on the
 * one element around all grids, taps by the cell itself. Both then scroll the cell into sight.
 */
import { useEffect, useRef } from 'preact/hooks';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { followLongPress } from '../../ui/touch/long-press.ts';
import { addDays, addMonths, monthStart, weekday } from '../../values/days.ts';
import type { MarkedDay } from './availability-api.ts';
import type { AvailabilityPageState } from './availability-page-state.ts';
import { colourOfState, dayStates } from './day-states.ts';
import css from './month-grids.module.css';

/** The days that can be marked, month by month. A tap picks one, a long press and a tap all days between. */
export function MonthGrids({ state }: { state: AvailabilityPageState }) {
  const grids = useRef<HTMLDivElement>(null);
  // What `followLongPress` returns goes back to the effect as its cleanup, so it runs on unmount
  // and before another `state` is followed.
  useEffect(
    () =>
      followLongPress(grids.current!, (target) => {
        // The press may land on a child of the button, such as the city; `closest` climbs to the
        // cell. Days outside the range are disabled and do not match.
        const cell = target.closest<HTMLElement>('[data-day]:not(:disabled)');
        if (!cell?.dataset.day) return;
        state.selection.longPressDay(cell.dataset.day);
        keepInSight(cell);
        showSnackMessage('再点另一天，选中中间的所有日子');
      }),
    [state],
  );
  const { start, end } = state.range.value;
  return (
    <div ref={grids}>
      {monthsBetween(start, end).map((first) => (
        <Month key={first} first={first} state={state} />
      ))}
    </div>
  );
}

/** Picking a day opens the form at the bottom of the page, which must not cover that day. */
const keepInSight = (day: Element) =>
  requestAnimationFrame(() => day.scrollIntoView({ block: 'nearest', behavior: 'smooth' }));

/**
 * Begins at the first of the month, so a range from 2026-05-20 to 2026-06-03 gives 2026-05-01 and
 * 2026-06-01. Days written as year, month and day with leading zeros sort by date, so comparing
 * them as text is enough.
 */
function monthsBetween(start: string, end: string): string[] {
  const months: string[] = [];
  for (let month = monthStart(start); month <= end; month = addMonths(month, 1)) months.push(month);
  return months;
}

/**
 * `first` must be the first day of a month. The loop stops before the first of the next one, so it
 * needs no table of month lengths.
 */
function daysOfMonth(first: string): string[] {
  const days: string[] = [];
  for (let day = first; day < addMonths(first, 1); day = addDays(day, 1)) days.push(day);
  return days;
}

function Month({ first, state }: { first: string; state: AvailabilityPageState }) {
  const { start, end } = state.range.value;
  const { days, counts } = state.known.value;
  // `Number` drops the leading zero: 2026-05-01 becomes 2026年5月.
  const title = `${Number(first.slice(0, 4))}年${Number(first.slice(5, 7))}月`;
  return (
    <section class={css.month} aria-label={title}>
      <h3 class={css.title}>{title}</h3>
      {[...'日一二三四五六'].map((name) => (
        <span key={name} class={css.head} aria-hidden="true">
          {name}
        </span>
      ))}
      {daysOfMonth(first).map((day) => (
        <DayCell
          key={day}
          state={state}
          day={day}
          marked={days.get(day)}
          count={counts.get(day) ?? 0}
          enabled={day >= start && day <= end}
        />
      ))}
    </section>
  );
}

interface DayCellProps {
  readonly state: AvailabilityPageState;
  readonly day: string;
  readonly marked: MarkedDay | undefined;
  readonly count: number;
  /**
   * False for the days of the first and last month that lie outside the range: they are drawn, but
   * cannot be picked.
   */
  readonly enabled: boolean;
}

function DayCell({ state: page, day, marked, count, enabled }: DayCellProps) {
  const selected = page.selection.isPicked(day).value;
  const number = Number(day.slice(8));
  const { mark, isAutomatic = false } = marked ?? {};
  const city = mark?.city ?? '';
  const looks = [
    css.day,
    mark && (isAutomatic ? css.automatic : css.marked),
    selected && css.selected,
    count > 0 && css.counted,
  ];
  // Spreading splits the text by code points, so a character that takes two UTF-16 units is not
  // cut in half. 呼和浩特 shows as 呼和浩.
  const shortCity = [...city].slice(0, 3).join('');
  // Read out after the number. The full city is added only where it was cut, because a short one
  // is already read from the visible text.
  const words = [
    '日',
    mark && dayStates.get(mark.state)?.label,
    isAutomatic && '自动填',
    city !== shortCity && city,
  ];
  return (
    <button
      type="button"
      class={looks.filter(Boolean).join(' ')}
      style={{
        '--state': mark && colourOfState(mark.state),
        // The first row begins under its weekday; Sunday stands first.
        gridColumnStart: number === 1 ? (weekday(day) % 7) + 1 : undefined,
      }}
      disabled={!enabled}
      aria-pressed={selected}
      data-day={day}
      data-testid={`av-day-${day}`}
      onClick={({ currentTarget }) => {
        page.tapDay(day);
        keepInSight(currentTarget);
      }}
    >
      <span class="for-readers">{Number(day.slice(5, 7))}月</span>
      {number}
      <span class="for-readers">{words.filter(Boolean).join('，')}</span>
      {city && <span class={css.city}>{shortCity}</span>}
      {count > 0 && (
        <>
          <span class={css.count}>{count}</span>
          <span class="for-readers">单</span>
        </>
      )}
    </button>
  );
}
