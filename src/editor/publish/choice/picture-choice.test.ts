/*
 * Checks that two overlapping requests for device photos open the phone's picker once, because the
 * second call returns while the first still waits for its files.
 */
import { signal } from '@preact/signals';
import { expect, test, vi } from 'vitest';
import { PictureChoice } from './picture-choice.ts';

test('a double tap opens one picker', async () => {
  const pickImages = vi.fn(async () => []);
  const api = { fetchProfileWorks: async () => ({ items: [] }) };
  const choice = new PictureChoice({
    api,
    phone: { pickImages },
    maxImages: signal(9),
    recover: () => false,
  });
  await Promise.all([choice.addDeviceImages(), choice.addDeviceImages()]);
  expect(pickImages).toHaveBeenCalledOnce();
});
