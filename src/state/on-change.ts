import type { ReadonlySignal } from '@preact/signals';

/** Calls back with each new value, but not with the present one. Returns the undo. */
export function onChange<T>(value: ReadonlySignal<T>, listener: (now: T) => void): () => void {
  let isKnown = false;
  return value.subscribe((now) => {
    if (isKnown) listener(now);
    isKnown = true;
  });
}
