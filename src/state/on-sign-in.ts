import type { ReadonlySignal } from '@preact/signals';

/** A guest who signs in, wherever they are asked to, sees more than before. Gives the undo. */
export function onSignIn(isGuest: ReadonlySignal<boolean>, listener: () => void): () => void {
  let wasGuest = false;
  return isGuest.subscribe((now) => {
    if (wasGuest && !now) listener();
    wasGuest = now;
  });
}
