/*
 * Tries the downloads and the iPhone's picture sheet with a faked clock, a spied link and a
 * stubbed `navigator`, which `afterEach` puts back.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { systemServices } from './system-services.ts';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

test('many pictures go to the downloads one after another, so that the browser drops none', async () => {
  vi.useFakeTimers();
  const names: string[] = [];
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    names.push(this.download);
  });
  const picture = new Uint8Array(1);
  const saves = Array.from({ length: 18 }, (_, index) =>
    systemServices.saveImage(picture, `${index}`, 'image/png'),
  );
  // Downloads start 150 ms apart: at 0, 150 and so on up to 900, which makes 7 by now. The 18th
  // starts at 17 * 150 = 2550 ms, within the 4000 of both advances.
  await vi.advanceTimersByTimeAsync(1000);
  expect(names.length).toBeLessThan(10);
  await vi.advanceTimersByTimeAsync(3000);
  expect(names).toEqual(saves.map((_, index) => `${index}`));
});

const failing = (name: string) => () => Promise.reject(new DOMException('', name));

test.each([
  ['a sheet that the user has used', true, async () => {}, 'done'],
  ['one that was closed', true, failing('AbortError'), 'closed'],
  ['one that the phone refuses', true, failing('NotAllowedError'), 'unavailable'],
  ['a tap of long ago', false, async () => {}, 'late'],
] as const)("an iPhone's pictures go into its own sheet: %s", async (_, isActive, share, end) => {
  // `canShare` agrees in every case, so 'unavailable' can come only from the rejected `share`.
  const phone = { userAgent: 'iPhone', userActivation: { isActive }, canShare: () => true, share };
  vi.stubGlobal('navigator', phone);
  const picture = new File(['picture'], 'a.png', { type: 'image/png' });
  expect(await systemServices.openPictureSheet?.([picture])).toBe(end);
  // The property is a getter that checks the phone at each read, so the change shows at once.
  vi.stubGlobal('navigator', { userAgent: 'Android' });
  expect(systemServices.openPictureSheet).toBeUndefined();
});
