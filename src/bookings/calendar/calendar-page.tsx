/*
 * Builds the calendar's state for the screen and puts the page together from header, drawer and
 * the chosen view. `CalendarBody` measures the free space first, `CalendarScroller` wraps one view
 * in a scrolling page, and `CalendarView` picks what to draw from the loaded data and the view
 * mode. The state object is handed down to all of them, and its signals drive the redraws. Keys on
 * the scroller and the grids decide when a part starts afresh instead of being updated.
 */
import type { RefObject } from 'preact';
import { useEffect, useLayoutEffect, useRef, useState } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { handleMiniAppApiError } from '../../state/screen-recovery.ts';
import { useScreenState } from '../../state/use-screen-state.ts';
import { useReturn } from '../../ui/layers/layers.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { ScrollArea } from '../../ui/pages/scroll-area.tsx';
import { BookingsShell } from '../frame/bookings-shell.tsx';
import { showBookingsIntroOnce } from '../frame/introduction.tsx';
import { CalendarApi } from './calendar-api.ts';
import { HeaderLabel, ModeMenu, TodayButton } from './calendar-header.tsx';
import { CalendarList } from './calendar-list.tsx';
import css from './calendar-page.module.css';
import { BookingCalendarState } from './calendar-state.ts';
import { eachDay, monthWeeks } from './calendar-views.ts';
import { DayList } from './day-list.tsx';
import { LayersPanel } from './layers-panel.tsx';
import { MiniMonth } from './mini-month.tsx';
import { MonthGrid } from './month-grid.tsx';
import { TimeGrid } from './time-grid.tsx';
import { viewPreferenceOf } from './view-preference.ts';

interface BookingCalendarPageProps {
  /** The day and the view that the address asks for. */
  readonly date?: string;
  readonly view?: string;
}

/** The section "日历": the whole ledger by day. */
export function BookingCalendarPage({ date, view }: BookingCalendarPageProps) {
  const app = useAppScope();
  // The date and view from the address go in when the state is built; this component does not pass
  // on later changes of them.
  const state = useScreenState(
    () =>
      new BookingCalendarState({
        api: new CalendarApi(app.api),
        phone: app.deps,
        preference: viewPreferenceOf(app),
        recover: handleMiniAppApiError(app),
        date,
        view,
      }),
  );
  // The introduction waits until the start has finished. It also gets `state.closed`, as the user
  // may have left the page by then.
  useEffect(() => {
    void state.startUp().then(() => showBookingsIntroOnce(app, state.closed));
  }, [app, state]);
  // Coming back from something opened above the calendar tells the state since when it was out of
  // sight.
  useReturn((leftAt) => void state.comeBack(leftAt));
  return (
    <BookingsShell
      section="calendar"
      title={<HeaderLabel state={state} />}
      actions={<TodayButton state={state} />}
      drawerTop={(close) => <ModeMenu state={state} onChosen={close} />}
      drawerBottom={<LayersPanel state={state} />}
      hasNewButton
      offersClear
      selectedDay={() => state.selectedDay.value}
      selectedStart={() => state.newEntryTime}
    >
      <CalendarBody state={state} />
    </BookingsShell>
  );
}

interface Size {
  readonly width: number;
  readonly height: number;
}

/** Measures the space for the grids, which fit their size to it. */
function CalendarBody({ state }: { state: BookingCalendarState }) {
  const frame = useRef<HTMLDivElement>(null);
  // Undefined until the first measurement. The scroller is not drawn before that, so the grids do
  // not have to deal with a missing size.
  const [size, setSize] = useState<Size>();
  useLayoutEffect(() => {
    const measure = () => {
      const { clientWidth: width, clientHeight: height } = frame.current!;
      // Returning the known object for an unchanged size lets Preact skip the redraw; a new object
      // with the same numbers would cause one.
      setSize((known) => (known?.width === width && known.height === height ? known : { width, height }));
    };
    // Measures once in the layout effect, before the first paint; the observer takes care of later
    // changes, such as a turned phone.
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(frame.current!);
    return () => observer.disconnect();
  }, []);
  // The name of the view appears in the test id only once the state is ready, so a test can wait
  // for it.
  const mode = state.ready.value ? state.viewMode.value : 'loading';
  return (
    <div ref={frame} class={css.frame} data-testid={`cal-view-${mode}`}>
      {size && <CalendarScroller key={state.arrivals.value} state={state} size={size} />}
    </div>
  );
}

/** One view in its scrolling page. Its key makes it start at the top when the user goes somewhere else. */
function CalendarScroller({ state, size }: { state: BookingCalendarState; size: Size }) {
  // Shared with the views, because the list corrects the scroll position itself when days are
  // added above.
  const scroller = useRef<HTMLDivElement>(null);
  return (
    <ScrollArea
      scrollerRef={scroller}
      class={css.scroller}
      testId={`cal-page-${state.viewMode.value}`}
      onRefresh={() => state.reload()}
    >
      {state.monthPanelOpen.value && <MiniMonth state={state} />}
      <CalendarView state={state} size={size} scroller={scroller} />
      <div class={css.end} />
    </ScrollArea>
  );
}

interface CalendarViewProps {
  readonly state: BookingCalendarState;
  readonly size: Size;
  readonly scroller: RefObject<HTMLDivElement | null>;
}

function CalendarView({ state, size, scroller }: CalendarViewProps) {
  const loaded = state.data.loaded.value;
  // Both are needed: the list reads the loaded range, and the view mode counts only when the state
  // is ready. Until then this branch stands for waiting as well as for a failed load, with the
  // error text telling them apart.
  if (!loaded || !state.ready.value) {
    return (
      <div class={css.waiting}>
        <LoadErrorView message={state.data.errorText.value} onRetry={() => void state.reload()} />
      </div>
    );
  }
  const view = state.viewMode.value;
  // The list covers everything loaded and so grows with each further stretch, while the other
  // views show a fixed period around the anchor day.
  if (view === 'list') return <CalendarList state={state} range={loaded.range} scroller={scroller} />;
  const anchor = state.anchorDay.value;
  if (view === 'month') {
    const weeks = monthWeeks(anchor);
    // With the first day of the weeks as its key, the grid is built anew for another month but
    // kept while the user taps on days within it.
    return (
      <>
        <MonthGrid key={weeks.start} state={state} weeks={weeks} {...size} scroller={scroller} />
        <SelectedDayList state={state} />
      </>
    );
  }
  // One day, three days or a week, depending on the view. As in the month, a different first day
  // builds a new grid.
  const range = state.visibleRange.value;
  return (
    <>
      <TimeGrid key={range.start} state={state} days={[...eachDay(range)]} height={size.height} />
      {view === 'day' ? <DayList state={state} day={anchor} /> : <SelectedDayList state={state} />}
    </>
  );
}

/** Reads the selected day itself, so that a tap on another day redraws only the list. */
function SelectedDayList({ state }: { state: BookingCalendarState }) {
  return <DayList state={state} day={state.selectedDay.value} />;
}
