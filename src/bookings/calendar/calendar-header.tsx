/*
 * Draws the calendar's controls around the page: the label of the shown period, the button for
 * today and the choice of view in the drawer. None of them keeps anything itself. They read
 * signals of the shared `BookingCalendarState` and call its methods on a tap; the changed signals
 * then redraw them.
 */
import { PathIcon } from '../../ui/look/icons.tsx';
import { BookingsNavEntry } from '../frame/drawer.tsx';
import css from './calendar-header.module.css';
import type { BookingCalendarState } from './calendar-state.ts';
import { type CalendarView, calendarViews } from './calendar-views.ts';

interface HeaderProps {
  readonly state: BookingCalendarState;
}

/** Names the shown period. A tap opens the mini month. */
export function HeaderLabel({ state }: HeaderProps) {
  const isOpen = state.monthPanelOpen.value;
  // The stylesheet gets the number of characters as `--length`, so it can take long texts into
  // account, such as those naming two months.
  const text = state.headerLabelText.value;
  return (
    <span class={css.room}>
      <button
        type="button"
        class={css.label}
        style={{ '--length': text.length }}
        aria-expanded={isOpen}
        data-testid="cal-label"
        onClick={() => state.toggleMonthPanel()}
      >
        <span class={css.text} data-testid="cal-label-text">
          {text}
        </span>
        <span class={`${css.chevron} ${isOpen ? css.open : ''}`}>
          <PathIcon commands={['p:m7 10 5 5 5-5']} size={18} strokeWidth={2} />
        </span>
      </button>
    </span>
  );
}

/** The button back to today, drawn as a calendar leaf with today's date. */
export function TodayButton({ state }: HeaderProps) {
  // Cuts the day out of the date and drops its leading zero: `2026-05-01` gives `01`, shown as 1.
  const day = Number(state.time.today.value.slice(8));
  return (
    <button
      type="button"
      class={css.today}
      aria-label={`回到今天，${day} 日`}
      data-testid="cal-today"
      onClick={() => state.goToToday()}
    >
      <span class={css.leaf}>{day}</span>
    </button>
  );
}

/**
 * Keyed by the view type, so a new view does not compile until it has a label and an icon.
 */
const labels: Readonly<Record<CalendarView, readonly [label: string, icon: string]>> = {
  list: ['日程', 'p:M5 6h14M5 12h14M5 18h14'],
  day: ['日', 'p:M5 5h14v14H5zM5 10h14'],
  '3day': ['3 日', 'p:M4 5h16v14H4zM9.3 5v14M14.7 5v14'],
  week: ['周', 'p:M3 5h18v14H3zM3 10h18M8 10v9M13 10v9M18 10v9'],
  month: ['月', 'p:M4 5h16v14H4zM4 10h16M4 14.5h16M9.3 10v9M14.7 10v9'],
};

/** The calendar's views, in the drawer. */
export function ModeMenu({ state, onChosen }: HeaderProps & { onChosen: () => void }) {
  return (
    <>
      {calendarViews.map((mode) => (
        <BookingsNavEntry
          key={mode}
          icon={[labels[mode][1]]}
          label={labels[mode][0]}
          highlighted={mode === state.viewMode.value}
          testId={`cal-mode-${mode}`}
          onTap={() => {
            // The drawer is told to close before the view behind it changes.
            onChosen();
            state.setViewMode(mode);
          }}
        />
      ))}
    </>
  );
}
