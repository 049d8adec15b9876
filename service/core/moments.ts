import type { ServiceContext } from './area.ts';

/** The present time, in milliseconds and later than any given before: what came first stays first. */
export function nextMoment({ store, now }: Pick<ServiceContext, 'store' | 'now'>): number {
  const clock = store.section('moments', () => ({ last: 0 }));
  clock.last = Math.max(now().getTime(), clock.last + 1);
  return clock.last;
}

/** Whether it lies that many milliseconds back at most. What lies ahead is from before the clock was set back. */
export const isRecent = (time: number, now: number, within: number): boolean =>
  time <= now && time > now - within;
