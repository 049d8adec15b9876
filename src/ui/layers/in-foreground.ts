/*
 * Turns the phone's pause and resume events into a signal, listening to them only while something
 * subscribes to it.
 */
import { type ReadonlySignal, signal } from '@preact/signals';
import { lifecycle } from '../../platform/phone-events.ts';

let stopFollowing: readonly (() => void)[] = [];

/** False while the app is hidden, as behind another one. */
export const isInForeground: ReadonlySignal<boolean> = signal(true, {
  watched() {
    const update = () => {
      this.value = lifecycle.isInForeground;
    };
    // Catches up with changes missed while nobody was watching.
    update();
    stopFollowing = [lifecycle.onResumed(update), lifecycle.onPaused(update)];
  },
  unwatched() {
    for (const stop of stopFollowing) stop();
  },
});
