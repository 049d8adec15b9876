/*
 * Runs the media state on fake timers and records when it begins to leave and when it is done.
 * `play` starts a state, and its `watch` steps the clock by 10 ms, so times are counted from the
 * call of `watch` and rounded up to that step.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { JsonObject } from '../../values/json.ts';
import { CardView } from '../model/card-view.ts';
import { IntroMediaState } from './intro-media-state.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function play(intro: JsonObject, canShow = true) {
  const onDone = vi.fn();
  // `intro` is spread last, so a case can replace the type 'photo' with its own.
  const state = new IntroMediaState(new CardView({ intro: { type: 'photo', ...intro } }), onDone);
  state.start(canShow, false);
  /** When it began to leave, and when it was gone. */
  const watch = () => {
    const times: number[] = [];
    // The limit ends the loop even if `onDone` is never called; the list is then too short and the
    // comparison fails.
    for (let ms = 0; ms <= 10_000 && !onDone.mock.calls.length; ms += 10) {
      if (state.phase.peek() === 'leaving') times[0] ??= ms;
      vi.advanceTimersByTime(10);
      if (onDone.mock.calls.length) times.push(ms + 10);
    }
    return times;
  };
  return { state, onDone, watch };
}

// A photo waits its duration plus 2500, then leaves for its fade plus 40: 3500 and 3890. A
// duration of 5 is cut to 2 s and its fade to 600, hence 5140. The film's fade is 525, so it is
// gone at 4165, seen at 4170.
test.each([
  ['a photo that never comes', {}, [3500, 3890]],
  ['the same, to be shown for long', { duration: 5 }, [4500, 5140]],
  ['a film that stalls', { type: 'video', duration: '1.5' }, [3600, 4170]],
])('%s', (_name, intro, times) => {
  expect(play(intro).watch()).toEqual(times);
});

test('a photo stays from the moment on that it is there', () => {
  const { state, watch } = play({ duration: 0.5 });
  vi.advanceTimersByTime(400);
  state.showPhoto();
  // 0.5 is raised to one second, and the wait begins anew with `showPhoto`: 1000 + 350, then 390
  // more.
  expect(watch()).toEqual([1350, 1740]);
});

test('it ends once, whoever ends it; nothing to show ends at once, and a closed card waits for nothing', () => {
  const skipped = play({});
  skipped.state.finishIntro();
  skipped.state.showPhoto();
  vi.advanceTimersByTime(200);
  skipped.state.finishIntro();
  // 200 of the 390 ms had passed before watching; the second call didn't restart the wait.
  expect(skipped.watch()).toEqual([0, 190]);
  vi.runAllTimers();
  expect(skipped.onDone).toHaveBeenCalledOnce();

  expect(play({}, false).watch()).toEqual([0, 390]);

  const closed = play({});
  closed.state.close();
  expect(vi.getTimerCount()).toBe(0);
});
