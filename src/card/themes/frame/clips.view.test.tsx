/*
 * Checks the clip strings by their effect in a real layout: each is put on a box, and points that
 * should be seen or cut away are looked up there.
 */
import { expect, test } from 'vitest';
import { showView } from '../../../ui/test-view.ts';
import { leftFractionClip, topCutClip, tornClips } from './clips.ts';

// Of a box of 200 × 100 these points are seen, or not.
test.each([
  [
    'torn at the top',
    tornClips.atTop,
    [
      [4, 2],
      [196, 2],
      [100, 99],
    ],
    [
      [8, 2],
      [192, 5],
    ],
  ],
  [
    'torn at the bottom',
    tornClips.atBottom,
    [
      [4, 98],
      [196, 98],
      [100, 1],
    ],
    [
      [8, 98],
      [192, 95],
    ],
  ],
  ['cut from above', topCutClip(30), [[100, 31]], [[100, 29]]],
  ['not cut', topCutClip(-5), [[100, 1]], []],
  ['opened from the left', leftFractionClip(0.25), [[49, 50]], [[51, 50]]],
  ['opened too far', leftFractionClip(1.5), [[199, 50]], []],
  ['not opened', leftFractionClip(-1), [], [[1, 50]]],
] as const)('a box that is %s', (_, clipPath, seen, cut) => {
  const box = showView(<div style={{ width: '200px', height: '100px', clipPath }} />).firstElementChild!;
  const { left, top } = box.getBoundingClientRect();
  // A clipped-away point doesn't hit the box. The 50 steps of a torn edge are 4px wide here, so x
  // = 4 is a tip, seen at y = 2, while x = 8 is a notch 7px deep.
  const isSeen = ([x, y]: readonly [number, number]) => document.elementFromPoint(left + x, top + y) === box;
  expect([seen.map(isSeen), cut.map(isSeen)]).toEqual([seen.map(() => true), cut.map(() => false)]);
});
