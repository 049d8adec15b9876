/*
 * Shows one month of days and reports a tapped day through `onPick`. `MonthCalendar` owns the
 * shown month, and either `MonthChoice` or `MonthPages` stands below the title and hands a new
 * month back by callback. `MonthPages` lays the month between its open neighbours as scrollable
 * `MonthTable` pages, then turns a finished scroll or a key move into a new month. The picked
 * `day` stays with the owner: moving through months never changes it.
 */
import { useLayoutEffect, useRef, useState } from 'preact/hooks';
import { addDays, clampDay, dayInMonth, shiftMonth, weekStartMonday } from '../../values/days.ts';
import { icons, PathIcon } from '../look/icons.tsx';
import { TopIconButton } from './buttons.tsx';
import { ChoiceChipGroup, ChoiceGroup } from './choices.tsx';
import { useDayKeys } from './day-keys.ts';
import css from './month-calendar.module.css';

/**
 * The days are "YYYY-MM-DD" texts of fixed width, so comparing them as texts gives their order in
 * time. `first` and `last` can themselves be picked.
 */
interface CalendarProps {
  readonly day: string;
  readonly today: string;
  readonly first: string;
  readonly last: string;
  readonly onPick: (day: string) => void;
}

/**
 * `Number` drops the leading zero: "2024-03" becomes 2024年3月.
 */
const monthTitle = (month: string) => `${Number(month.slice(0, 4))}年${Number(month.slice(5))}月`;

/** A month at a time: swiped, stepped, or chosen by a tap on its name. */
export function MonthCalendar(props: CalendarProps) {
  const { day, first, last } = props;
  // `day` only sets the starting month; a later change of it doesn't turn the page.
  const [month, setMonth] = useState(day.slice(0, 7));
  const [choosesMonth, setChoosesMonth] = useState(false);
  const title = useRef<HTMLButtonElement>(null);
  // Compares whole months, so a `first` of 2024-03-15 leaves all of 2024-03 open, and `MonthTable`
  // disables the days before the 15th.
  const isOpen = (other: string) => other >= first.slice(0, 7) && other <= last.slice(0, 7);
  // Gives back a handler, or `undefined` at either end of the range and while the month choice is
  // open.
  const step = (count: number) => {
    const next = shiftMonth(month, count);
    return isOpen(next) && !choosesMonth ? () => setMonth(next) : undefined;
  };
  const choose = (next: string) => {
    setMonth(next);
    setChoosesMonth(false);
    // The tapped choice disappears with `MonthChoice`; the title button stays, so the focus moves
    // there instead of being lost.
    title.current!.focus();
  };
  return (
    <div class={css.calendar}>
      <div class={css.bar}>
        <TopIconButton icon={icons.chevronLeft} label="上个月" testId="month-previous" onTap={step(-1)} />
        <button
          ref={title}
          type="button"
          class={css.month}
          aria-expanded={choosesMonth}
          data-testid="month-title"
          onClick={() => setChoosesMonth(!choosesMonth)}
        >
          {monthTitle(month)}
          <PathIcon commands={choosesMonth ? icons.chevronUp : icons.chevronDown} size={16} strokeWidth={2} />
        </button>
        <TopIconButton icon={icons.chevronRight} label="下个月" testId="month-next" onTap={step(1)} />
      </div>
      {choosesMonth ? (
        <MonthChoice month={month} isOpen={isOpen} first={first} last={last} onChoose={choose} />
      ) : (
        <MonthPages {...props} month={month} isOpen={isOpen} onMonth={setMonth} />
      )}
    </div>
  );
}

interface MonthChoiceProps {
  readonly month: string;
  readonly first: string;
  readonly last: string;
  readonly isOpen: (month: string) => boolean;
  readonly onChoose: (month: string) => void;
}

function MonthChoice({ month, first, last, isOpen, onChoose }: MonthChoiceProps) {
  // Choosing a year only changes the months on offer. The calendar moves once a month is chosen,
  // and closing the choice before that forgets the year.
  const [year, setYear] = useState(Number(month.slice(0, 4)));
  const from = Number(first.slice(0, 4));
  const years = Array.from({ length: Number(last.slice(0, 4)) - from + 1 }, (_, index) => from + index);
  // With a `first` in 2024-03, the year 2024 offers March to December.
  const months = Array.from({ length: 12 }, (_, index) => shiftMonth(`${year}-01`, index)).filter(isOpen);
  return (
    <div class={css.months}>
      <ChoiceChipGroup
        options={years.map((each) => [each, `${each}`] as const)}
        value={year}
        onSelect={setYear}
        keyPrefix="year"
        label="年"
      />
      <ChoiceGroup
        options={months.map((each) => [each, `${Number(each.slice(5))}月`] as const)}
        value={month}
        onSelect={onChoose}
        leadsOn
        keyPrefix="month"
        label="月"
        class={css.monthGrid}
        choiceClass={css.cell}
      />
    </div>
  );
}

interface MonthPagesProps extends CalendarProps {
  readonly month: string;
  readonly isOpen: (month: string) => boolean;
  readonly onMonth: (month: string) => void;
}

/** Pages that have not moved for this long have arrived. */
const restMs = 60;

/** The month with its neighbours beside it, so that a finger can pull them in. */
function MonthPages(props: MonthPagesProps) {
  const { day, first, last, month, isOpen, onMonth } = props;
  const scroller = useRef<HTMLDivElement>(null);
  /** The day that the keys move from. */
  const [marked, setMarked] = useState(day);
  // Two pages at an end of the range, one if only a single month is open; the position of `month`
  // therefore varies.
  const months = [shiftMonth(month, -1), month, shiftMonth(month, 1)].filter(isOpen);
  // Derived anew from `marked`, which swiping leaves alone, so a short month on the way doesn't
  // lower the day for good. The clamp keeps the tab stop off a disabled day.
  const reachable = marked.startsWith(month) ? marked : clampDay(dayInMonth(marked, month), first, last);

  // A new month shifts the list of pages. Scrolling before the browser paints keeps that month in
  // view: at 300 px width it stands at 300 with a previous page, at 0 without one.
  useLayoutEffect(() => {
    const element = scroller.current!;
    element.scrollLeft = months.indexOf(month) * element.clientWidth;
  }, [month]);
  const move = useDayKeys(scroller, reachable, (to) => {
    const next = clampDay(to, first, last);
    setMarked(next);
    onMonth(next.slice(0, 7));
  });

  const settle = () => {
    const element = scroller.current;
    // The timer may fire after the month choice has replaced the pages.
    if (!element) return;
    const page = element.scrollLeft / element.clientWidth;
    // At 300 px width, 600 is page 2, the next month; 450 is 1.5, still between pages, and changes
    // nothing.
    const arrived = Math.abs(page - Math.round(page)) < 0.01 ? months[Math.round(page)] : undefined;
    if (arrived && arrived !== month) onMonth(arrived);
  };
  // Only after scrolling has ended: changing the pages during it would lead a month too far.
  const settling = useRef<ReturnType<typeof setTimeout>>(undefined);
  const onScroll = () => {
    clearTimeout(settling.current);
    settling.current = setTimeout(settle, restMs);
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the days in it.
    <div ref={scroller} class={css.pages} onScroll={onScroll} onKeyDown={move}>
      {months.map((each) => (
        <MonthTable key={each} {...props} month={each} reachable={each === month ? reachable : undefined} />
      ))}
    </div>
  );
}

/**
 * The index is both the offset from Monday and the key to the name in a day's label.
 */
const weekdays = [...'一二三四五六日'];

/** Six weeks from Monday on, as in the booking calendar; `undefined` for days of other months. */
function monthWeeks(month: string): (string | undefined)[][] {
  // Often lies in the month before: for 2024-05 it is 2024-04-29, so the first two places stay
  // empty. At most 6 + 31 = 37 places are needed, so six rows hold any month.
  const start = weekStartMonday(`${month}-01`);
  return Array.from({ length: 6 }, (_, week) =>
    weekdays.map((_, place) => {
      const day = addDays(start, week * 7 + place);
      return day.startsWith(month) ? day : undefined;
    }),
  );
}

/**
 * Without `reachable` the table is a neighbour: visible during a swipe, but inert. In the current
 * month just that one day has a `tabIndex` of 0, so Tab enters the grid once.
 */
function MonthTable(props: CalendarProps & { month: string; reachable: string | undefined }) {
  const { day, today, first, last, month, reachable, onPick } = props;
  return (
    <table class={css.table} aria-label={monthTitle(month)} inert={!reachable}>
      <thead>
        <tr>
          {weekdays.map((name) => (
            <th key={name} scope="col" class={css.weekday}>
              {name}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {monthWeeks(month).map((week, index) => (
          <tr key={index}>
            {week.map((each, place) => (
              <td key={weekdays[place]} class={css.place}>
                {each && (
                  <button
                    type="button"
                    class={`${css.day} ${each === today ? css.today : ''}`}
                    aria-label={`${monthTitle(month)}${Number(each.slice(8))}日 周${weekdays[place]}`}
                    aria-pressed={each === day}
                    aria-current={each === today ? 'date' : undefined}
                    autofocus={each === day}
                    tabIndex={each === reachable ? 0 : -1}
                    disabled={each < first || each > last}
                    data-testid={`day-${each}`}
                    onClick={() => onPick(each)}
                  >
                    {Number(each.slice(8))}
                  </button>
                )}
              </td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  );
}
