import { useState } from 'preact/hooks';
import { clampDay, isDay, padTwoDigits } from '../../values/days.ts';
import { dayMinutes, formatClockMinutes, isClockTime, parseClockMinutes } from '../../values/hours.ts';
import { SheetHeader, showStyledBottomSheet } from '../layers/sheets.tsx';
import { FilledButton, RoundSymbolButton } from './buttons.tsx';
import { ChoiceGroup, type Options } from './choices.tsx';
import css from './date-time-pickers.module.css';
import { MonthCalendar } from './month-calendar.tsx';

interface DayOptions {
  /** Marked, and where the calendar opens without an initial day. */
  readonly today: string;
  /** The first day that can be chosen; otherwise the calendar spans three years either way. */
  readonly firstDay?: string;
}

/** Lets the user choose a day; days are "YYYY-MM-DD". Resolves to `undefined` when dismissed. */
export function showDayPicker(initialDay: string, options: DayOptions): Promise<string | undefined> {
  const { today, firstDay = '' } = options;
  const year = Number(today.slice(0, 4));
  const first = isDay(firstDay) ? firstDay : `${year - 3}-01-01`;
  const last = `${Math.max(year + 3, Number(first.slice(0, 4)))}-12-31`;
  const wanted = isDay(initialDay) ? initialDay : today;
  const day = clampDay(wanted, first, last);
  return showStyledBottomSheet<string>(
    (close) => (
      <>
        <SheetHeader title="选择日期" />
        <MonthCalendar {...{ day, today, first, last }} onPick={close} />
      </>
    ),
    { testId: 'day-picker' },
  );
}

const hours: Options<number> = Array.from({ length: 24 }, (_, hour) => [hour, padTwoDigits(hour)] as const);
const fiveMinutes: Options<number> = Array.from(
  { length: 12 },
  (_, step) => [step * 5, padTwoDigits(step * 5)] as const,
);
const endOfDay = formatClockMinutes(dayMinutes);

/**
 * Lets the user choose a time; times are "HH:MM". `isEnd` also offers 24:00, the end of the day. Resolves
 * to `undefined` when dismissed.
 */
export function pickClockTime(initialTime: string, { isEnd = false } = {}): Promise<string | undefined> {
  const time = isClockTime(initialTime) || initialTime === endOfDay ? initialTime : '10:00';
  const initial = parseClockMinutes(time)!;
  return showStyledBottomSheet<string>(
    (close) => (
      <>
        <SheetHeader title="选择时间" />
        <TimeGrid initial={initial} upTo24={isEnd || initial === dayMinutes} onPick={close} />
      </>
    ),
    { testId: 'time-picker' },
  );
}

interface TimeGridProps {
  readonly initial: number;
  readonly upTo24: boolean;
  readonly onPick: (time: string) => void;
}

/** Each hour and each fifth minute takes one tap; the buttons "−" and "+" step through the minutes. */
function TimeGrid({ initial, upTo24, onPick }: TimeGridProps) {
  const [time, setTime] = useState(initial);
  const hour = Math.floor(time / 60);
  const minute = time % 60;
  const latest = upTo24 ? dayMinutes : dayMinutes - 1;
  const step = (count: number) => {
    const next = time + count;
    return next >= 0 && next <= latest ? () => setTime(next) : undefined;
  };
  const text = formatClockMinutes(time);
  return (
    <div class={css.time}>
      <div class={css.clock}>
        <RoundSymbolButton symbol="−" label="早一分钟" testId="minute-less" onTap={step(-1)} />
        <output class={css.clockText}>{text}</output>
        <RoundSymbolButton symbol="+" label="晚一分钟" testId="minute-more" onTap={step(1)} />
      </div>
      <ChoiceGroup
        options={upTo24 ? [...hours, [24, endOfDay]] : hours}
        value={hour}
        onSelect={(next) => setTime(next === 24 ? dayMinutes : next * 60 + minute)}
        keyPrefix="hour"
        label="时"
        class={css.hours}
        choiceClass={css.cell}
      />
      <ChoiceGroup
        options={fiveMinutes}
        value={minute}
        onSelect={hour === 24 ? undefined : (next) => setTime(hour * 60 + next)}
        keyPrefix="minute"
        label="分"
        class={css.minutes}
        choiceClass={css.cell}
      />
      <FilledButton label="确定" testId="time-ok" onTap={() => onPick(text)} />
    </div>
  );
}
