import { afterEach, expect, test, vi } from 'vitest';
import { systemServices } from './system-services.ts';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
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
  await vi.advanceTimersByTimeAsync(1000);
  expect(names.length).toBeLessThan(10);
  await vi.advanceTimersByTimeAsync(3000);
  expect(names).toEqual(saves.map((_, index) => `${index}`));
});
