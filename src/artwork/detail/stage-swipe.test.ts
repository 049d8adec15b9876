/*
 * Drives the swipe logic with made-up pointer events and fake timers, without a browser. A small
 * stage of three works keeps the shown index, which changes when the swipe calls `show`. The tests
 * therefore check two things together: which work is shown and where the picture rests.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { StageSwipe } from './stage-swipe.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** The second of three works, on a screen of that width. */
function stageOf(width = 360, index = 1) {
  let shown = index;
  const stage = new StageSwipe({
    has: (step) => shown + step >= 0 && shown + step < 3,
    show: (step) => {
      shown += step;
    },
    // Plays the part of a drawn frame: 16 ms after the arrival the picture starts on its last
    // slide to 0.
    afterDrawing: (listener) => void setTimeout(listener, 16),
  });
  const press = (id = 1, isFirst = true, drawnAt = 0) =>
    stage.press({ id, x: 100, y: 300, time: 0 }, isFirst, width, drawnAt);
  const move = (dx: number, dy = 0, time = 100) => stage.move({ id: 1, x: 100 + dx, y: 300 + dy, time });
  const lift = (dx: number, time: number, isCancelled = false) =>
    stage.lift({ id: 1, x: 100 + dx, y: 300, time }, isCancelled);
  return { stage, press, move, lift, shown: () => shown };
}

// A slow swipe needs 18% of the width, but at least 60 px: 64.8 px at width 360, so 60 falls
// short, while at width 300 the minimum of 60 is enough and 59 is not. A fling needs more than 30
// px at over 0.5 px/ms: 40 px in 50 ms is 0.8, but 25 px is too short at any speed.
test.each([
  { way: -70, ms: 1000, leadsTo: 2 },
  { way: 70, ms: 1000, leadsTo: 0 },
  { way: -60, ms: 1000, leadsTo: 1 },
  { way: -59, ms: 1000, width: 300, leadsTo: 1 },
  { way: -60, ms: 1000, width: 300, leadsTo: 2 },
  { way: -40, ms: 50, leadsTo: 2 },
  { way: -25, ms: 10, leadsTo: 1 },
  { way: -300, ms: 100, isCancelled: true, leadsTo: 1 },
  { way: 300, ms: 100, index: 0, leadsTo: 0 },
])('a swipe of $way px in $ms ms', ({ way, ms, width, index, isCancelled, leadsTo }) => {
  const { stage, press, move, lift, shown } = stageOf(width, index);
  press();
  move(way);
  // At index 0 nothing lies to the left, so a pull of 300 px moves the picture only 90.
  expect(stage.offset.value.px).toBe(index === 0 ? way * 0.3 : way);
  lift(way, ms, isCancelled);
  vi.runAllTimers();
  expect([shown(), stage.offset.value.px]).toEqual([leadsTo, 0]);
});

test('one finger swipes: a second one ends it, and nothing begins before both have left', () => {
  const { stage, press, move, lift, shown } = stageOf();
  press();
  move(-100);
  press(2, false);
  expect(stage.offset.value).toEqual({ px: 0, ms: 160 });
  lift(-200, 200);
  // Finger 2 still counts as down, so this press makes two and starts no swipe.
  press(1, false);
  move(-200);
  expect([shown(), stage.offset.value.px]).toEqual([1, 0]);
  // The second finger has left without an event.
  press();
  move(-100);
  expect(stage.offset.value.px).toBe(-100);
});

test('a finger that moves up or down first moves nothing aside', () => {
  const { stage, press, move } = stageOf();
  press();
  move(3, 12);
  // The 12 px downwards have already ended the swipe, so even 200 px sideways find nothing to
  // move.
  move(-200, 12);
  expect(stage.offset.value.px).toBe(0);
});

test('no new swipe while the picture slides out; the one that comes in can be caught', () => {
  const { stage, press, move, lift, shown } = stageOf(400, 0);
  press();
  move(-100);
  lift(-100, 100);
  // The slide of 160 ms is still running: this press is ignored, or the swipe would skip a work.
  press();
  move(-100);
  lift(-100, 100);
  vi.advanceTimersByTime(160);
  // The next work enters at 35% of the width: 400 * 0.35 = 140.
  expect([shown(), stage.offset.value]).toEqual([1, { px: 140, ms: 0 }]);
  press(1, true, 80);
  vi.runAllTimers();
  move(-50);
  // Caught at 80 and pulled by -50, it stands at 30; the pending slide to 0 has given way to the
  // finger.
  expect(stage.offset.value).toEqual({ px: 30, ms: 0 });
  lift(-50, 1000);
  expect([shown(), stage.offset.value]).toEqual([1, { px: 0, ms: 220 }]);
});
