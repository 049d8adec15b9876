/*
 * Draws one day as a section: its date and holiday, its entries and a button that starts a new
 * shoot plan on that day. The entries come from the calendar state, already without the layers
 * that are switched off. Reading them during the render also reads the state's signals, so
 * switching a layer draws the list again.
 */
import { useRef } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { isDay } from '../../values/days.ts';
import { useLateContent } from '../common/late-content.ts';
import { newShootPlanRoute } from '../frame/entry-routes.ts';
import { countEntries } from './calendar-entries.ts';
import { type BookingCalendarState, monthDayLabel } from './calendar-state.ts';
import css from './day-list.module.css';
import { EntryRows } from './entry-rows.tsx';
import { HolidayChip } from './holiday-marks.tsx';

/** The entries of a day, under the month or the hours. */
export function DayList({ state, day }: { state: BookingCalendarState; day: string }) {
  const app = useAppScope();
  const block = useRef<HTMLElement>(null);
  // Only the rows wait for this; the heading, the empty message and the button are drawn at once.
  const isDrawn = useLateContent(block);
  const entries = state.entriesForDay(day);
  // Counted before the rows are drawn, so `--rows` carries the final number from the first render
  // on.
  const count = countEntries(entries);
  return (
    <section ref={block} class={css.list} style={{ '--rows': count }} data-testid={`cal-daylist-${day}`}>
      <div class={css.heading}>
        <h2 class={css.title}>{monthDayLabel(isDay(day) ? day : state.time.today.value)}</h2>
        <HolidayChip holiday={entries.holiday} />
      </div>
      {count === 0 && <p class={css.none}>这一天没有安排。</p>}
      {isDrawn && <EntryRows entries={entries} />}
      <button
        type="button"
        class={css.add}
        data-testid="cal-new"
        onClick={() => app.openPath(newShootPlanRoute(day))}
      >
        <PathIcon commands={icons.add} size={18} strokeWidth={2} />
        这天新建正片
      </button>
    </section>
  );
}
