/*
 * Tests how PictureRow divides touches and keys between turning to another picture and zooming or
 * moving the present one. openRow builds a row that records its turns and gives functions that
 * play fingers against a clock of its own, so speeds are exact and nothing has to be waited for. A
 * touch begins and drags; `leave` ends it after a rest, and without that the touch stays open.
 * Results are read from the recorded steps, the offset of the swipe and the placement of the zoom.
 */
import { expect, test } from 'vitest';
import type { Grip } from '../../ui/touch/follow-grips.ts';
import { PictureRow } from './picture-row.ts';

/**
 * The state without swipe or zoom, used both as the start of a touch and as an expected result.
 */
const resting = { offset: 0, placement: { scale: 1, x: 0, y: 0 } };

/** A row in the middle of a long list, on a stage of 400 × 800 with a picture of 4:3. */
function openRow(turnsBySpeedAlone = false) {
  const turned: number[] = [];
  // There is a next picture but none before, so a single row shows both a free side and an end.
  const row = new PictureRow({
    has: (step) => step === 1,
    turn: (step) => turned.push(step),
    turnsBySpeedAlone,
  });
  // The picture fits as 400 × 300, which leaves room above and below; the limits in the tests
  // below follow from this.
  row.zoom.layOut({ width: 400, height: 800 }, { width: 4000, height: 3000 });
  let time = 0;
  /** Fingers by their middle and span, 10 ms apart; the last place is where all leave. */
  const touch = (...grips: readonly (readonly [x: number, y: number, span?: number])[]) => {
    const all = grips.map(([x, y, span = 0]): Grip => ({ x, y, span }));
    // The touch starts from the present zoom, so several touches in one test build on each other.
    row.begin(all[0]!, time, { ...resting, placement: row.zoom.placement.value });
    // `index` counts from the second grip, so all[index] is the one before `grip`.
    for (const [index, grip] of all.slice(1).entries()) {
      time += 10;
      // A finger that comes or goes moves nothing.
      if (grip.span > 0 === all[index]!.span > 0) row.drag(all[index]!, grip, time);
    }
  };
  const leave = (restMs = 5) => {
    time += restMs;
    row.end(time);
  };
  return { row, turned, touch, leave };
}

// Each row gives the x positions, the rest in ms before leaving, and the turns. The flick covers
// 20 pixels in 10 ms, the slow look only 1. After a long rest only the distance counts, against
// half of the stage, 200: a way of 200 is not enough, as its first 8 pixels do not move the row,
// while 250 is. In the fifth row the picture is past the middle, but the finger is moving back.
test.each([
  ['a flick to the left goes on', [300, 280, 260], 5, [1]],
  ['a slow look does not', [300, 299, 298, 297, 296, 295, 294, 293, 292, 291, 290], 5, []],
  ['nor does a finger that rests before it leaves', [300, 200, 100], 200, []],
  ['unless the picture is past the middle by then', [350, 200, 100], 200, [1]],
  ['nor one that throws the picture back', [390, 200, 20, 30, 40, 50, 60, 70, 80, 90, 100, 110], 5, []],
  ['nor is there anything before the first one', [100, 200, 300], 5, []],
])('%s', (_, way, restMs, expected) => {
  const { row, turned, touch, leave } = openRow();
  touch(...way.map((x) => [x, 400] as const));
  leave(restMs);
  expect([turned, row.swipe.offset.value]).toEqual([expected, 0]);
});

test('a picture past the middle stays when the touch is cancelled, and where only speed counts', () => {
  const { row, turned, touch } = openRow();
  touch([390, 400], [200, 400], [20, 400]);
  // Ending without a time stands for a cancelled touch, which turns nothing however far the
  // picture was moved.
  row.end();
  const bySpeed = openRow(true);
  bySpeed.touch([390, 400], [200, 400], [20, 400]);
  bySpeed.leave(200);
  expect([turned, bySpeed.turned]).toEqual([[], []]);
});

test('the row follows the finger, unwillingly where it ends', () => {
  const { row, touch, leave } = openRow();
  touch([300, 400], [280, 400], [200, 400]);
  // The finger went 100 pixels, of which the first 8 do not count.
  expect(row.swipe.offset.value).toBe(-92);
  leave(200);
  touch([100, 400], [208, 400]);
  // 108 less 8 leaves 100, and towards the side without a picture the row follows by only 0.3 of
  // that.
  expect(row.swipe.offset.value).toBe(30);
});

test('once there were two fingers nothing is a swipe until all have left', () => {
  const { row, turned, touch, leave } = openRow();
  // The first two grips have one finger, the next two have two, and the last two have one again.
  // That final movement of 100 pixels would otherwise be a swipe.
  touch([300, 400], [280, 400], [290, 400, 50], [290, 400, 51], [200, 400], [100, 400]);
  leave();
  expect([turned, row.swipe.offset.value]).toEqual([[], 0]);
});

test('two fingers zoom where they are, up to five times; a zoomed picture follows one, up to its edges', () => {
  const { row, turned, touch, leave } = openRow();
  const { zoom } = row;
  touch([300, 400, 50], [300, 400, 100]);
  leave();
  // The point under the fingers, 100 to the right of the middle, has not moved.
  expect(zoom.placement.value).toEqual({ scale: 2, x: -100, y: 0 });
  // A zoomed picture follows from the first pixel on: -100 + 50 = -50. The rest before leaving
  // keeps it from sliding on.
  touch([100, 400], [150, 400]);
  leave(200);
  expect([turned, zoom.placement.value]).toEqual([[], { scale: 2, x: -50, y: 0 }]);
  touch([100, 400], [400, 700]);
  // At scale 2 the picture is 800 wide, so it can move (800 - 400) / 2 = 200 to a side. Its height
  // of 600 is less than the stage's 800, so y stays 0.
  expect(zoom.placement.value).toEqual({ scale: 2, x: 200, y: 0 });
  // Ten times the span would give scale 20, which is held at 5. The next touch would go far below
  // 1 and ends at the resting placement.
  touch([200, 400, 10], [200, 400, 100]);
  expect(zoom.placement.value.scale).toBe(5);
  touch([200, 400, 100], [200, 400, 1]);
  leave();
  expect([zoom.placement.value, zoom.isZoomed.value]).toEqual([resting.placement, false]);
});

test('a picture that is let go in the middle of a movement slides on, until a finger stops it', () => {
  const { row, touch, leave } = openRow();
  row.zoom.zoomBy(3);
  touch([100, 400], [110, 400], [120, 400]);
  leave(0);
  // The finger moved it by 20 at 1 pixel per ms, which carries it 160 further. The placement
  // already holds the end of the slide while isSliding is true.
  expect([row.zoom.isSliding.value, row.zoom.placement.value.x]).toEqual([true, 20 + 160]);
  // The caller says where the picture is at this moment, and the row takes that 90 in place of the
  // 180 it was sliding to.
  row.begin({ x: 100, y: 400, span: 0 }, 1000, { offset: 0, placement: { scale: 3, x: 90, y: 0 } });
  expect([row.zoom.isSliding.value, row.zoom.placement.value.x]).toEqual([false, 90]);
});

test('keys go on, zoom, and then move the picture', () => {
  const { row, turned } = openRow();
  for (const key of ['ArrowLeft', 'ArrowRight', '+', '+', 'ArrowRight']) row.press(key);
  // The first key finds no picture before, the second turns. Each plus enlarges by 1.25, giving
  // 1.5625, and from then on the arrow moves the picture by 64 instead of turning.
  expect([turned, row.zoom.placement.value]).toEqual([[1], { scale: 1.5625, x: -64, y: 0 }]);
});

test('a long picture, which is but a line as it fits, is enlarged beyond the width of the stage', () => {
  const { zoom } = openRow().row;
  zoom.layOut({ width: 400, height: 800 }, { width: 1080, height: 21_600 });
  zoom.zoomBy(1000);
  // It fits at 800 / 21,600 of its size and is then 40 wide. Five times that would be only half
  // the stage, so here the limit is five times the stage's width, a scale of 50.
  expect(zoom.placement.value.scale * 40).toBe(5 * 400);
});
