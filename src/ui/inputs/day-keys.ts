import type { RefObject } from 'preact';
import { useLayoutEffect, useState } from 'preact/hooks';
import { addDays, dayInMonth, shiftMonth } from '../../values/days.ts';

const dayKeys: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -7, ArrowDown: 7 };
const monthKeys: Record<string, number> = { PageUp: -1, PageDown: 1 };

/**
 * Keys that move from day to day, week to week and month to month. Of all days the Tab key stops only at
 * the reachable one, with `tabIndex` 0; where it moves to, the focus follows.
 */
export function useDayKeys(
  box: RefObject<HTMLElement | null>,
  reachable: string,
  onMove: (day: string) => void,
): (event: KeyboardEvent) => void {
  const [moves, setMoves] = useState(0);
  useLayoutEffect(() => {
    if (moves > 0) box.current!.querySelector<HTMLElement>('[tabindex="0"]')?.focus({ preventScroll: true });
  }, [moves]);
  return (event) => {
    const [days, months] = [dayKeys[event.key], monthKeys[event.key]];
    if (!days && !months) return;
    event.preventDefault();
    const month = reachable.slice(0, 7);
    onMove(months ? dayInMonth(reachable, shiftMonth(month, months)) : addDays(reachable, days!));
    setMoves((count) => count + 1);
  };
}
