import type { Holiday } from './calendar-reply.ts';
import css from './holiday-marks.module.css';

interface HolidayProps {
  readonly holiday: Holiday | undefined;
}

/** The small mark beside a day's number: a day off, or one that is worked to make up for it. */
export function HolidayBadge({ holiday }: HolidayProps) {
  if (!holiday) return null;
  const { isOff } = holiday;
  return (
    <span
      class={`${css.badge} ${isOff ? css.off : ''}`}
      data-testid={`cal-holiday-${isOff ? 'off' : 'work'}`}
    >
      {isOff ? '休' : '班'}
    </span>
  );
}

/** The same with the holiday's name. */
export function HolidayChip({ holiday }: HolidayProps) {
  if (!holiday) return null;
  const { isOff, name } = holiday;
  return (
    <span class={`${css.chip} ${isOff ? css.offChip : ''}`}>
      {isOff ? '休' : '班'}
      {name && ` · ${name}`}
    </span>
  );
}
