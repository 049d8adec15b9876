/*
 * Draws one day of sun, moon and night times for a place, all read from a PhotoCalendarState.
 * Mounting opens that state; afterwards the date bar, the place picker and the retry button call
 * into it, and the view follows its signals. A day that is already there stays on screen, marked
 * busy, while another one loads, and an error appears above it instead of replacing it.
 */
import { useEffect } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { ActionPillButton } from '../../ui/inputs/buttons.tsx';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { Spinner } from '../../ui/look/spinner.tsx';
import { CardBox } from '../../ui/pages/cards.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { CalendarNewsSwitch } from '../photo-alerts/calendar-news-switch.tsx';
import type { CalendarDay } from './calendar-day.ts';
import { pickCalendarPlace } from './calendar-place-sheet.tsx';
import { calendarDateText } from './calendar-texts.ts';
import { DateBar } from './date-bar.tsx';
import { LightCard } from './light-card.tsx';
import { MilkyWayCard, MoonCard, TwilightCard } from './night-cards.tsx';
import { PhotoCalendarApi } from './photo-calendar-api.ts';
import type { PhotoCalendarState } from './photo-calendar-state.ts';
import css from './photo-calendar-view.module.css';
import { SunAngleCard } from './sun-angle-card.tsx';
import { SunCard } from './sun-card.tsx';

/**
 * Sun, moon and Milky Way of one day at one place. Its owner keeps the state, as another tool may be shown in
 * between.
 */
export function PhotoCalendarView({ state }: { state: PhotoCalendarState }) {
  const app = useAppScope();
  // `void` drops the promise, because an effect may return nothing but a cleanup function. It runs
  // again for another state object, not on each redraw.
  useEffect(() => void state.open(), [state]);
  const pickPlace = async () => {
    // The service lets only signed-in users search for places.
    if (!(await app.requireSignedIn('page'))) return;
    const where = await pickCalendarPlace(new PhotoCalendarApi(app.api));
    // The sheet may stay open for a while. Closing it without a choice changes nothing, and a
    // place that arrives when `isShown` has become false is dropped instead of starting a load.
    if (where && state.isShown) await state.showPlace(where);
  };
  const day = state.day.value;
  return (
    <div class={css.view} data-testid="cal-view">
      <CalendarNewsSwitch current="calendar" keyPrefix="cal-switch" />
      <DateBar state={state} onPickPlace={() => void pickPlace()} />
      <Problem state={state} />
      {state.needsPlace.value && <NoPlace onPick={() => void pickPlace()} />}
      {day ? (
        <div class={css.day} aria-busy={state.isLoading.value}>
          <Day day={day} state={state} />
          {state.isLoading.value && (
            <div class={css.wait}>
              <Spinner label="正在加载" late />
            </div>
          )}
        </div>
      ) : (
        state.isLoading.value && <LoadErrorView />
      )}
    </div>
  );
}

/** Why the wanted day did not load, and which day is shown instead. */
function Problem({ state }: { state: PhotoCalendarState }) {
  const message = state.loadError.value;
  const other = state.otherDate.value;
  // Without a message nothing is drawn, even if `otherDate` is set: that date only explains which
  // day remains below the error.
  if (!message) return null;
  return (
    <div class={css.problem} data-testid="cal-error">
      <LoadErrorView message={message} onRetry={() => void state.loadDay()} />
      {other && (
        <p class={css.other} data-testid="cal-other-date">
          下面仍是 {calendarDateText(other, state.today.value)} 的时间
        </p>
      )}
    </div>
  );
}

/**
 * Tested apart from `day`, so it can stand above a day as well as alone. Its button takes the same
 * way through sign-in and sheet as the date bar.
 */
function NoPlace({ onPick }: { onPick: () => void }) {
  return (
    <CardBox testId="cal-empty">
      <h2 class={css.emptyTitle}>先选一个城市或地点</h2>
      <p class={css.emptyText}>选好后显示日出日落、黄金 / 蓝调时刻、太阳角度和月亮。</p>
      <ActionPillButton label="选择城市或地点" primary compact onTap={onPick} />
    </CardBox>
  );
}

/**
 * The angle card draws from samples, so a day with an empty `curve` goes without it; the other
 * cards appear for each day. A note's text is also its key, so two notes of one day have to
 * differ.
 */
function Day({ day, state }: { day: CalendarDay; state: PhotoCalendarState }) {
  return (
    <>
      <SunCard day={day} />
      <LightCard day={day} minute={state.minute} />
      {day.curve.length > 0 && <SunAngleCard day={day} state={state} />}
      <MoonCard day={day} />
      <MilkyWayCard day={day} />
      <TwilightCard day={day} />
      {day.notes.map((note) => (
        <NoticeBanner key={note} message={note} />
      ))}
    </>
  );
}
