import type { ReadonlySignal } from '@preact/signals';
import { onChange } from './on-change.ts';

/** A guest who signs in, wherever they are asked to, sees more than before. Gives the undo. */
export function onSignIn(isGuest: ReadonlySignal<boolean>, listener: () => void): () => void {
  return onChange(isGuest, (isStillGuest) => {
    if (!isStillGuest) listener();
  });
}
