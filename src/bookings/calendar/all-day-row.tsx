/*
 * Draws the row for entries that have no clock time, with one cell for each shown day. `AllDayRow`
 * gets the row numbers of the event bars for all days in one go, and each cell places its bars by
 * them. Below the bars come the chips that `chipsOf` collects from the other kinds of entries.
 * Bars and chips both end in `AllDayChip`, which is a button if it can be tapped and plain text if
 * not.
 */
import { type AppScope, useAppScope } from '../../app-scope.ts';
import { joinWords } from '../common/join-parts.ts';
import type { LedgerEvent } from '../common/ledger-event.ts';
import { describeClient, isCancelled } from '../common/listed-order.ts';
import { dueTime } from '../common/listed-todo.ts';
import { openCalendarEntry, openShootPlanRoute } from '../frame/entry-routes.ts';
import css from './all-day-row.module.css';
import { bookingColour, type CalendarDayEntries, clockMinutes, dueText } from './calendar-entries.ts';
import { layerColours } from './calendar-layers.ts';
import { editTodoFromCalendar, openEvent } from './entry-rows.tsx';
import { eventRows, isTimedItem } from './time-blocks.ts';

type ShownDay = readonly [string, CalendarDayEntries];

/** Entries without a time: events as bars over their days, the others below them. */
export function AllDayRow({ days }: { days: readonly ShownDay[] }) {
  // Worked out over all days together: rows counted separately in each cell could put the parts of
  // one event at different heights.
  const rows = eventRows(days);
  return (
    <div class={css.row}>
      <span class={css.side}>全天</span>
      {days.map((day, place) => (
        <AllDayCell key={day[0]} day={day} isFirst={place === 0} rows={rows} />
      ))}
    </div>
  );
}

interface AllDayCellProps {
  readonly day: ShownDay;
  /**
   * The first cell repeats the title of an event that began on an earlier day, which would
   * otherwise run through the row without a name.
   */
  readonly isFirst: boolean;
  readonly rows: ReadonlyMap<LedgerEvent, number>;
}

function AllDayCell({ day: [day, entries], isFirst, rows }: AllDayCellProps) {
  const app = useAppScope();
  // May have holes. With events in rows 0 and 2, place 1 stays empty; `Array.from` visits it,
  // where `map` would skip it, and the gap drawn there keeps the second bar in its row.
  const bars: (LedgerEvent | undefined)[] = [];
  // The map finds events by identity, so `rows` must be built from the same objects. An event
  // missing there would get no valid index, and its bar would not be drawn.
  for (const event of entries.events) bars[rows.get(event)!] = event;
  return (
    <div class={css.cell} data-testid={`cal-allday-${day}`}>
      {Array.from(bars, (event, row) =>
        event ? (
          <EventBar key={event.id} event={event} day={day} isFirst={isFirst} />
        ) : (
          <span key={`row-${row}`} class={css.gap} />
        ),
      )}
      {chipsOf(day, entries).map((chip, index) => (
        <AllDayChip key={chip.testId ?? index} {...chip} onTap={chip.open && (() => chip.open!(app))} />
      ))}
    </div>
  );
}

function EventBar({ event, day, isFirst }: { event: LedgerEvent; day: string; isFirst: boolean }) {
  const app = useAppScope();
  const begins = event.startDate === day;
  const ends = event.endDate === day;
  // For an event from the 3rd to the 5th, the 3rd gets only `staysOn`, the 4th both classes and
  // the 5th only `goesOn`. An event of one day gets neither.
  const look = `${begins ? '' : css.goesOn} ${ends ? '' : css.staysOn}`;
  return (
    <AllDayChip
      text={begins || isFirst ? event.title : ' '}
      label={event.title}
      colour={layerColours.events}
      look={look}
      testId={`cal-span-${event.id}-${day}`}
      onTap={() => openEvent(app, event)}
    />
  );
}

interface ChipContent {
  readonly text: string;
  readonly colour: string;
  readonly isCancelled?: boolean;
  readonly testId?: string;
  /**
   * Left out for dues and schedule items, which therefore appear as plain text.
   */
  readonly open?: (app: AppScope) => void;
}

function chipsOf(day: string, entries: CalendarDayEntries): readonly ChipContent[] {
  return [
    ...entries.todos.map((todo) => ({
      text: joinWords(dueTime(todo), todo.title),
      colour: layerColours.todos,
      // The app comes in as an argument: `chipsOf` is no component, so the cell calls the context
      // hook and passes the result on.
      open: (app: AppScope) => editTodoFromCalendar(app, todo),
    })),
    ...entries.dues.map((due) => ({ text: dueText(due), colour: layerColours.dues })),
    ...entries.schedule
      .filter((item) => !isTimedItem(item, day))
      .map((item) => ({ text: item.title, colour: layerColours.schedule })),
    ...entries.bookings
      .filter((booking) => clockMinutes(booking.startTime) === undefined)
      .map((booking) => ({
        text: describeClient(booking),
        colour: bookingColour(booking),
        isCancelled: isCancelled(booking),
        open: (app: AppScope) => openCalendarEntry(app, booking),
      })),
    ...entries.plans
      .filter((plan) => clockMinutes(plan.startTime) === undefined)
      .map((plan) => ({
        text: plan.title,
        colour: layerColours.bookings,
        testId: `cal-plan-chip-${plan.id}`,
        open: (app: AppScope) => openShootPlanRoute(app, plan.path),
      })),
  ];
}

interface AllDayChipProps extends Omit<ChipContent, 'open'> {
  /**
   * The name for screen readers. A bar that goes on from the day before has a blank as its text,
   * and would be a button without a name.
   */
  readonly label?: string;
  readonly look?: string;
  readonly onTap?: () => void;
}

function AllDayChip({ text, colour, label, look = '', isCancelled: isOff, testId, onTap }: AllDayChipProps) {
  const common = {
    class: `${css.chip} ${look} ${isOff ? css.cancelled : ''}`,
    style: { background: colour },
    'data-testid': testId,
  };
  if (!onTap) return <span {...common}>{text}</span>;
  return (
    <button type="button" {...common} aria-label={label} onClick={onTap}>
      {text}
    </button>
  );
}
