/*
 * Runs the cutter with its real worker on a generated photo, from opening to trimming and cutting.
 */
import { expect, onTestFinished, test } from 'vitest';
import { cornersOf, uprightPhoto } from '../../images/pixels/test-photo.ts';
import { createCollageCutter } from './collage-cutter.ts';
import { rectsOfRow } from './collage-layout.ts';

function openCutter(file: Blob) {
  const cutter = createCollageCutter(file);
  onTestFinished(() => cutter.close());
  return cutter;
}

test('a collage is cut as the camera was held, with every pixel it has', async () => {
  const cutter = openCutter(await uprightPhoto(2400, 1600));
  const { layout, preview } = await cutter.open();
  // The preview keeps the proportions: 1600 × 2048 / 2400 is about 1365.
  expect(await cornersOf(preview)).toEqual({ width: 1365, height: 2048, corners: [2, 0, 3, 1] });
  const cells = layout.rows.flatMap(rectsOfRow);
  expect([layout.width, layout.height, cells]).toEqual([
    1600,
    2400,
    [
      { x: 0, y: 0, w: 800, h: 1200 },
      { x: 800, y: 0, w: 800, h: 1200 },
      { x: 0, y: 1200, w: 800, h: 1200 },
      { x: 800, y: 1200, w: 800, h: 1200 },
    ],
  ]);
  // The result counts from the cell's own corner, so x is 48 and not 848. The frame takes 48 on
  // both sides: 800 - 96 = 704.
  expect((await cutter.trim(cells))[1]).toEqual({ x: 48, y: 72, w: 704, h: 1056 });
  expect(await cornersOf(await cutter.cut(cells[2]!, 'image/png'))).toEqual({
    width: 800,
    height: 1200,
    corners: [3, 3, 3, 3],
  });
});

// The failure has to reach the caller through the worker as a rejected promise.
test('what is no whole picture fails', async () => {
  await expect(openCutter(new Blob(['no picture'])).open()).rejects.toThrow();
});
