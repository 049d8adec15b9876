import { type ReadonlySignal, signal } from '@preact/signals';
import { PictureRow } from './picture-row.ts';

interface PicturesInRow {
  readonly row: PictureRow;
  /** The index of the picture in view. */
  readonly place: ReadonlySignal<number>;
}

/** A row of so many pictures. The one at `start` is seen first; the nearest one where there is none. */
export function rowOfPictures(
  count: number,
  start: number,
  largestScale: number,
  leastScale?: number,
): PicturesInRow {
  const place = signal(Math.max(Math.min(start, count - 1), 0));
  const row = new PictureRow(
    {
      has: (step) => place.peek() + step >= 0 && place.peek() + step < count,
      turn: (step) => {
        place.value += step;
      },
    },
    largestScale,
    leastScale,
  );
  return { place, row };
}
