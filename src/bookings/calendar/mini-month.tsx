/*
 * Draws a small month in which a day is picked by tap or by keyboard. The state holds the shown
 * month and the selected day, while the component itself keeps the day that the keys have reached.
 * Moving by keys changes that mark and the shown month, and a click on a day is what calls
 * `goToDay`.
 */
import { useRef, useState } from 'preact/hooks';
import { useDayKeys } from '../../ui/inputs/day-keys.ts';
import { useBack } from '../../ui/layers/layers.tsx';
import { useBorrowedFocus } from '../../ui/layers/own-focus.ts';
import { icons } from '../../ui/look/icons.tsx';
import { addMonths, dayInMonth, monthStart } from '../../values/days.ts';
import { BookingsIconButton } from '../frame/icon-button.tsx';
import { type BookingCalendarState, monthDayLabel } from './calendar-state.ts';
import { eachDay, monthRangeLabel, monthWeeks } from './calendar-views.ts';
import css from './mini-month.module.css';

/** A small month for going to any day. */
export function MiniMonth({ state }: { state: BookingCalendarState }) {
  const month = state.panelMonth.value;
  const today = state.time.today.value;
  const selected = state.selectedDay.value;
  // Starts at the selected day when the panel opens. A later change of the selected day does not
  // move it.
  const [marked, setMarked] = useState(selected);
  // The chevrons change the month without moving the mark, so the marked day is carried into the
  // shown month. The day that results is the one in the tab order.
  const reachable = dayInMonth(marked, month.slice(0, 7));
  const days = useRef<HTMLDivElement>(null);
  // Both steps are needed: going from 31 May to 1 June must show June as well, or the mark would
  // be carried back into May.
  const move = useDayKeys(days, reachable, (day) => {
    setMarked(day);
    state.showPanelMonth(monthStart(day));
  });
  // The chevrons lie outside `days`, so this finds the reachable day and not a button of the
  // heading.
  useBorrowedFocus(() => days.current!.querySelector('[tabindex="0"]'));
  useBack(() => {
    state.toggleMonthPanel();
    return true;
  });
  // Today wins over selected, so a selected today looks like today, and `aria-pressed` still tells
  // that it is selected. Whole weeks are drawn, so days of the neighbouring months occur and get
  // the look `other`.
  const lookOf = (day: string) => {
    if (day === today) return css.today;
    if (day === selected) return css.selected;
    return day.slice(0, 7) === month.slice(0, 7) ? '' : css.other;
  };
  return (
    <section class={css.frame} data-testid="cal-mini">
      <div class={css.month}>
        <div class={css.heading}>
          <h2 class={css.title}>{monthRangeLabel({ start: month, end: month })}</h2>
          <BookingsIconButton
            icon={icons.chevronLeft}
            label="上个月"
            size={18}
            testId="cal-mini-previous"
            onTap={() => state.showPanelMonth(addMonths(month, -1))}
          />
          <BookingsIconButton
            icon={icons.chevronRight}
            label="下个月"
            size={18}
            testId="cal-mini-next"
            onTap={() => state.showPanelMonth(addMonths(month, 1))}
          />
        </div>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the days in it. */}
        <div ref={days} class={css.days} onKeyDown={move}>
          {[...'一二三四五六日'].map((letter) => (
            <span key={letter} class={css.weekday}>
              {letter}
            </span>
          ))}
          {[...eachDay(monthWeeks(month))].map((day) => (
            <button
              key={day}
              type="button"
              class={css.day}
              aria-label={monthDayLabel(day)}
              aria-pressed={day === selected}
              tabIndex={day === reachable ? 0 : -1}
              data-testid={`cal-mini-day-${day}`}
              onClick={() => state.goToDay(day)}
            >
              <span class={`${css.number} ${lookOf(day)}`}>{Number(day.slice(8))}</span>
            </button>
          ))}
        </div>
      </div>
    </section>
  );
}
