/*
 * Checks what QrScannerState does with codes, picked pictures, the app's life cycle and
 * permissions. The `scanner` helper builds a state on a test phone with a fake camera and reader,
 * and records routes, foreign codes and camera calls. Tests set what the reader finds, then let
 * frames or pictures be read. A foreign code leaves its sheet open until `goOn` closes it, so such
 * readings are started without awaiting them.
 */
import { expect, test, vi } from 'vitest';
import type { LiveCamera } from '../../platform/camera.ts';
import type { AppDependencies, PermissionAnswer, PickedImage } from '../../platform/dependencies.ts';
import { TestPhone } from '../../platform/test-dependencies.ts';
import { QrScannerState } from './qr-scanner-state.ts';

const own = 'https://tavlo.test/u/alice';
const frame = { close: () => {} } as VideoFrame;

/**
 * `changes` is spread last and so can replace the default camera. The `openCamera` given back is
 * then not the one in use.
 */
function scanner(changes: Partial<AppDependencies> = {}) {
  const stop = vi.fn();
  const keep = vi.fn();
  const camera = { picture: {}, stop, onEnded: () => {}, keep } as unknown as LiveCamera;
  const openCamera = vi.fn(async () => camera as LiveCamera | 'denied');
  const phone = new TestPhone(undefined, { openCamera, ...changes });
  /** The codes that the reader finds in live frames, and in picture files at each size. */
  const seen = { frame: [] as string[], pictures: {} as Record<number, string[]> };
  const foreign: string[] = [];
  const routes: string[] = [];
  let closeSheet = () => {};
  const state = new QrScannerState({
    deps: phone.deps,
    reader: {
      prepare: async () => {},
      readFrame: async () => seen.frame,
      // Answers by the requested side length, so a code can appear at one size and be missing at
      // another.
      scanQrFromImageFile: async (_, side) => seen.pictures[side] ?? [],
    },
    showForeignCode: (text) => {
      foreign.push(text);
      // Stays pending like an open sheet, until `closeSheet` is called.
      return new Promise<void>((resolve) => {
        closeSheet = resolve;
      });
    },
    onRoute: (path) => void routes.push(path),
  });
  const show = (...texts: string[]) => {
    seen.frame = texts;
    return state.readFrame(frame);
  };
  // The timeout gives the state a turn to carry on after the sheet has closed, before the test
  // looks at it.
  const goOn = async () => {
    closeSheet();
    await new Promise((done) => setTimeout(done));
  };
  return { state, phone, openCamera, stop, keep, seen, foreign, routes, show, goOn };
}

test("the service's own code wins over a foreign one, and leads away once", async () => {
  const { show, foreign, routes } = scanner();
  // The foreign code comes first in the frame and still loses.
  await show('https://evil.test', own);
  await show(own);
  // The second reading of the same code adds no route. The route is the path of the address with
  // `f=qr` added.
  expect([routes, foreign]).toEqual([['/u/alice?f=qr'], []]);
});

test('a foreign code shows once while it is held in view, and after three seconds again', async () => {
  const { show, goOn, foreign, phone } = scanner();
  const at = (ms: number) => phone.advance(ms);
  void show('a');
  await goOn();
  // 2900 ms is still under three seconds, so the second reading of "a" opens nothing.
  at(2900);
  void show('a');
  await goOn();
  expect(foreign).toEqual(['a']);
  void show('b');
  await new Promise((done) => setTimeout(done));
  // While the sheet for a foreign code is open, other codes are ignored.
  await show(own);
  // The time with the sheet open doesn't count. Only 2900 ms have passed since it closed, so "b"
  // is ignored; 200 ms later it is 3100 ms and "b" shows again. The ignored reading in between
  // doesn't start the wait anew.
  at(5000);
  await goOn();
  at(2900);
  await show('b');
  at(200);
  void show('b');
  await goOn();
  expect(foreign).toEqual(['a', 'b', 'b']);
});

test('a picture is looked at more closely until it shows a code of the service', async () => {
  const picked = { blob: new Blob() } as PickedImage;
  const { state, seen, goOn, foreign, routes } = scanner({ pickImages: async () => [picked] });
  seen.pictures = { 1600: ['a'] };
  // The clock of the phone stands still, yet the same picture opens the sheet both times: the
  // three-second rule doesn't hold for picked pictures.
  for (let time = 0; time < 2; time++) {
    void state.scanPickedPicture();
    await vi.waitFor(() => expect(foreign).toHaveLength(time + 1));
    await goOn();
  }
  // The size of 1600 gives only a foreign code, so the search goes on to 4096. The service's code
  // there leads away, and no third sheet opens.
  seen.pictures = { 1600: ['a'], 4096: ['a', own] };
  await state.scanPickedPicture();
  expect([routes, foreign]).toEqual([['/u/alice?f=qr'], ['a', 'a']]);
});

test('a camera is kept for the next time when it has read a code itself', async () => {
  const picked = { blob: new Blob() } as PickedImage;
  const byPicture = scanner({ pickImages: async () => [picked] });
  await byPicture.state.load();
  byPicture.seen.pictures = { 1600: [own] };
  await byPicture.state.scanPickedPicture();
  const live = scanner();
  await live.state.load();
  await live.show(own);
  // Both scanners lead away once, but only the one that read the code from a live frame has called
  // `keep`.
  expect([byPicture, live].map(({ routes, keep }) => [routes.length, keep.mock.calls.length])).toEqual([
    [1, 0],
    [1, 1],
  ]);
});

test('the camera is on only while the screen is seen', async () => {
  const { state, phone, openCamera, stop } = scanner();
  await state.load();
  expect(state.camera.value).toBeDefined();
  // Stands for the app going to the background.
  for (const listener of phone.paused) listener();
  expect([state.camera.value, stop.mock.calls.length]).toEqual([undefined, 1]);
  for (const listener of phone.resumed) listener();
  await vi.waitFor(() => expect(state.camera.value).toBeDefined());
  // Another page covers the scanner, and the user comes back to the app on that page.
  state.setCovered(true);
  for (const listener of phone.resumed) listener();
  // Gives a start that shouldn't happen the time to show itself before the check.
  await new Promise((done) => setTimeout(done));
  expect([state.camera.value, stop.mock.calls.length]).toEqual([undefined, 2]);
  state.setCovered(false);
  await vi.waitFor(() => expect(state.camera.value).toBeDefined());
  state.close();
  // Three cameras were opened and three stopped, and closing has also removed the listener for
  // coming back.
  expect([stop.mock.calls.length, openCamera.mock.calls.length, phone.resumed.size]).toEqual([3, 3, 0]);
});

test('who has refused the camera is asked again by a tap alone', async () => {
  // Read anew at each query, so assigning it later acts like a change in the system settings.
  let answer: PermissionAnswer = 'prompt';
  const openCamera = vi.fn(async () => 'denied' as const);
  const { state, phone } = scanner({ queryPermission: async () => answer, openCamera });
  const explained: boolean[] = [];
  state.explains.subscribe((value) => explained.push(value));
  await state.load();
  // `subscribe` reports the current value at once, hence the first `false`. The explanation then
  // appears for the request and is gone after the refusal.
  expect([state.fault.value, state.canAskAgain.value, explained]).toEqual([
    'denied',
    true,
    [false, true, false],
  ]);
  const comeBack = async () => {
    for (const listener of phone.resumed) listener();
    await new Promise((done) => setTimeout(done));
  };
  // The permission would still have to be asked for, so merely coming back makes no second
  // request.
  await comeBack();
  expect(openCamera).toHaveBeenCalledTimes(1);
  // Once it has been granted elsewhere, coming back is enough to try the camera again.
  answer = 'granted';
  await comeBack();
  expect(openCamera).toHaveBeenCalledTimes(2);
  // After a permanent refusal the next opening doesn't even try the camera.
  answer = 'denied';
  // Shares the camera mock with the first scanner, so a count that stays at 2 proves that no
  // request was made.
  const next = scanner({ queryPermission: async () => answer, openCamera });
  await next.state.load();
  expect([next.state.fault.value, openCamera.mock.calls.length]).toEqual(['denied', 2]);
});
