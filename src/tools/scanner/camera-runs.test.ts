/*
 * Checks that CameraRuns never leaves an unwanted camera on and asks again while another app holds
 * it. The tests answer each request by hand through a deferred promise, and fake timers carry the
 * code over its pauses.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CameraFault, LiveCamera } from '../../platform/camera.ts';
import { deferred } from '../../platform/test-dependencies.ts';
import { CameraRuns } from './camera-runs.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * `asked` collects the open requests in order, and `running` holds the cameras that nobody has
 * stopped yet.
 */
function cameras() {
  const asked: ReturnType<typeof deferred<LiveCamera | CameraFault>>[] = [];
  const running = new Set<LiveCamera>();
  const open = () => {
    const answer = deferred<LiveCamera | CameraFault>();
    asked.push(answer);
    return answer.promise;
  };
  const camera = () => {
    const one: LiveCamera = {
      picture: {} as MediaStream,
      stop: () => void running.delete(one),
      onEnded: () => {},
      keep: () => {},
    };
    running.add(one);
    return one;
  };
  return { asked, running, camera, runs: new CameraRuns(open) };
}

test('a camera that arrives after it was wanted is turned off, and the next one waits for it', async () => {
  const { asked, running, camera, runs } = cameras();
  const first = runs.start(() => {});
  // Advancing by 0 ms lets the waiting promises go on, so that the request is really made before
  // `stop`.
  await vi.advanceTimersByTimeAsync(0);
  runs.stop();
  const second = runs.start(() => {});
  await vi.advanceTimersByTimeAsync(0);
  // The second start is still waiting for the first request to settle.
  expect(asked).toHaveLength(1);
  asked[0]!.resolve(camera());
  await first;
  expect(running.size).toBe(0);
  await vi.advanceTimersByTimeAsync(0);
  asked[1]!.resolve(camera());
  expect(await second).toBeUndefined();
  // Only the second camera runs, and it is the one that `live` offers.
  expect([...running]).toEqual([runs.live.value]);
  runs.stop();
  expect([running.size, runs.live.value]).toEqual([0, undefined]);
});

test('a camera that another app holds is asked for four times', async () => {
  const { asked, runs } = cameras();
  const run = runs.start(() => {});
  // The first try comes at once and the others after the pauses of CameraRuns. Each round answers
  // the newest request, so a try that came late would leave `asked` too short.
  for (const pause of [0, 300, 1000, 2000]) {
    await vi.advanceTimersByTimeAsync(pause);
    asked.at(-1)!.resolve('busy');
  }
  expect([await run, asked.length]).toEqual(['busy', 4]);
});
