import { dayMinutes, formatClockMinutes, parseClockMinutes } from '../../values/hours.ts';

/** A stretch of one day, as "HH:MM" texts; either may still be empty. An end may be "24:00". */
export interface ClockSlot {
  readonly start: string;
  readonly end: string;
}

/** The indexes of so many slots, for a guest who can take all of them. */
export const allSlots = (count: number): readonly number[] =>
  Array.from({ length: count }, (_, index) => index);

/** Each slot ends after its start, and none begins before another one has ended. */
export function slotsAreValid(slots: readonly ClockSlot[]): boolean {
  const spans = slots.map(({ start, end }) => [parseClockMinutes(start), parseClockMinutes(end)] as const);
  if (spans.some(([start, end]) => start === undefined || end === undefined || start >= end)) return false;
  const sorted = spans.toSorted(([a], [b]) => a! - b!);
  return sorted.every(([start], index) => index === 0 || start! >= sorted[index - 1]![1]!);
}

/** Twenty minutes after the last slot. */
export function nextSlot(slots: readonly ClockSlot[]): ClockSlot {
  const start = parseClockMinutes(slots.at(-1)?.end ?? '') ?? 600;
  return {
    start: formatClockMinutes(Math.min(start, dayMinutes - 60)),
    end: formatClockMinutes(Math.min(start + 20, dayMinutes - 1)),
  };
}

/** Slots back to back, as many as the day holds. */
export function slotRun(start: number, length: number, count: number): ClockSlot[] {
  const run: ClockSlot[] = [];
  for (let from = start; run.length < count && from + length <= dayMinutes; from += length) {
    run.push({ start: formatClockMinutes(from), end: formatClockMinutes(from + length) });
  }
  return run;
}
