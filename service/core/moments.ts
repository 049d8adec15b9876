import type { ServiceContext } from './area.ts';

/** The present time in milliseconds, but always later than the last one, so that entries keep their order. */
export function nextMoment({ store, now }: Pick<ServiceContext, 'store' | 'now'>): number {
  const clock = store.section('moments', () => ({ last: 0 }));
  clock.last = Math.max(now().getTime(), clock.last + 1);
  return clock.last;
}

/** Whether a time is at most `within` milliseconds ago. Future ones are not: the clock was set back since. */
export const isRecent = (time: number, now: number, within: number): boolean =>
  time <= now && time > now - within;
