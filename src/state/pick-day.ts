import type { Clock } from '../platform/dependencies.ts';
import { pickDayKey } from '../ui/inputs/date-time-pickers.tsx';
import { dayKeyYmd } from '../values/days.ts';

/** Lets the user choose a day, from `firstDay` on; opens at today without an initial day. */
export const pickDay = (
  clock: Pick<Clock, 'now'>,
  initialDay: string,
  firstDay = '',
): Promise<string | undefined> => pickDayKey(initialDay, { today: dayKeyYmd(clock.now()), firstDay });
