import type { ReadonlySignal } from '@preact/signals';
import { onChange } from './on-change.ts';

/** Calls back when a guest signs in, for screens that then have more to show. Returns the undo. */
export function onSignIn(isGuest: ReadonlySignal<boolean>, listener: () => void): () => void {
  return onChange(isGuest, (isStillGuest) => {
    if (!isStillGuest) listener();
  });
}
