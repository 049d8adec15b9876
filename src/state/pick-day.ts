import type { Clock } from '../platform/dependencies.ts';
import { showDayPicker } from '../ui/inputs/date-time-pickers.tsx';
import { dayKeyYmd } from '../values/days.ts';

/** Lets the user choose a day, from `firstDay` on; opens at today without an initial day. */
export const pickDayKey = (
  clock: Pick<Clock, 'now'>,
  initialDay: string,
  firstDay = '',
): Promise<string | undefined> => showDayPicker(initialDay, { today: dayKeyYmd(clock.now()), firstDay });
