import type { ReadonlySignal } from '@preact/signals';

/** Hears each new value, but not the present one. Gives the undo. */
export function onChange<T>(value: ReadonlySignal<T>, listener: (now: T) => void): () => void {
  let isKnown = false;
  return value.subscribe((now) => {
    if (isKnown) listener(now);
    isKnown = true;
  });
}
