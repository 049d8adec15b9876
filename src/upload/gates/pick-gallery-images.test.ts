/*
 * Tests which picker a tap on "choose photos" leads to, depending on the phone's answers about
 * access. The gallery's page is replaced, and both sources return a text that names them, so the
 * result tells which one was used.
 */
import { expect, test, vi } from 'vitest';
import type { GalleryPermission } from '../../platform/photo-library.ts';
import { testApp } from '../../test-app.ts';
import { pickGalleryImages } from './pick-gallery-images.ts';

vi.mock('../gallery/gallery-picker-page.tsx', () => ({
  showGalleryPicker: async () => ['from the gallery'],
}));

/**
 * `permission` and `choose` draw on the same list in the order of their calls: with 'denied',
 * 'limited' the check is refused and the question then granted. Once it is empty the answer is
 * 'denied'.
 */
async function openPhone(answers: readonly GalleryPermission[]) {
  const { app, phone } = await testApp();
  const left = [...answers];
  const choose = vi.fn(async () => left.shift() ?? 'denied');
  let canOpenPicker = true;
  Object.assign(phone.deps, {
    photoLibrary: { ...phone.deps.photoLibrary, permission: async () => left.shift() ?? 'denied', choose },
    pickImages: async () => ['from the system'],
    canOpenPicker: () => canOpenPicker,
  });
  // `isFresh` sets whether the browser would still open a picker for this tap.
  const tap = (isFresh = true) => {
    canOpenPicker = isFresh;
    return pickGalleryImages(app, undefined);
  };
  return { choose, tap };
}

test('who refuses the photos is asked once, and has the system picker from the next tap on', async () => {
  const { choose, tap } = await openPhone([]);
  // The browser opens a picker only right after a tap, and the question came in between.
  expect(await tap(false)).toBeUndefined();
  expect(await tap()).toEqual(['from the system']);
  // The second tap went to the system picker without asking again.
  expect(choose).toHaveBeenCalledOnce();
});

test.each<[string, readonly GalleryPermission[], string]>([
  ['granted at the question', ['denied', 'limited'], 'from the gallery'],
  ['granted before', ['full'], 'from the gallery'],
  ['a phone without such a way', ['unavailable'], 'from the system'],
])('%s', async (_, answers, source) => {
  const { tap } = await openPhone(answers);
  expect(await tap()).toEqual([source]);
});
