import { type ReadonlySignal, signal } from '@preact/signals';
import { followPageZoom } from '../../platform/visible-area.ts';

let stopFollowing = () => {};

/**
 * Whether someone has enlarged the whole page with two fingers. Views must then leave that gesture to the browser: it
 * is the only way back.
 */
export const isPageZoomed: ReadonlySignal<boolean> = signal(false, {
  watched() {
    stopFollowing = followPageZoom((isZoomed) => {
      this.value = isZoomed;
    });
  },
  unwatched() {
    stopFollowing();
  },
});
