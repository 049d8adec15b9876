import type { ServiceContext } from './area.ts';

/** The present time, in milliseconds and later than any given before: what came first stays first. */
export function nextMoment({ store, now }: Pick<ServiceContext, 'store' | 'now'>): number {
  const clock = store.section('moments', () => ({ last: 0 }));
  clock.last = Math.max(now().getTime(), clock.last + 1);
  return clock.last;
}
