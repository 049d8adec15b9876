/*
 * Runs `pickImagesWithCameraPermission` in a browser page against a phone with a scripted camera
 * answer, and checks the banner, the messages and the mark that remembers the asking. `openPhone`
 * leaves the picking open until the test resolves it, so that the banner can be looked at in the
 * meantime.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { PermissionAnswer, PickedImage } from '../platform/dependencies.ts';
import { deferred, TestPhone } from '../platform/test-dependencies.ts';
import { layers } from '../ui/layers/layer-stack.ts';
import { LayerHost } from '../ui/layers/layers.tsx';
import { showView } from '../ui/layers/show-view.ts';
import { pickImagesWithCameraPermission } from './take-picture.ts';

const photo = { name: 'photo.jpg' } as PickedImage;
const banner = page.getByTestId('permission-banner');

/** A phone whose camera the user has answered about like this; the test ends each picking. */
function openPhone(answer: PermissionAnswer | undefined) {
  showView(<LayerHost>{null}</LayerHost>);
  onTestFinished(() => layers.closeAll());
  // One promise serves every call: once it is resolved, later pickings end at once with the same
  // pictures.
  const picking = deferred<PickedImage[]>();
  const pickImages = vi.fn(() => picking.promise);
  const queryPermission = vi.fn(async () => answer);
  const phone = new TestPhone(undefined, { pickImages, queryPermission });
  const take = (fromCamera = true, closed?: AbortSignal) =>
    pickImagesWithCameraPermission(phone, fromCamera, false, closed);
  // Any value in the phone's storage counts as the mark that the camera was asked for.
  return { take, picking, pickImages, queryPermission, asked: () => phone.storage.values.size > 0 };
}

test('the gallery, and a camera that nobody has refused, open at once', async () => {
  for (const answer of ['granted', 'prompt', undefined] as const) {
    const { take, picking, queryPermission, asked } = openPhone(answer);
    picking.resolve([photo]);
    // No query at all: the gallery is opened before the camera permission is looked at.
    expect([await take(false), queryPermission.mock.calls.length]).toEqual([[photo], 0]);
    expect([await take(), asked()]).toEqual([[photo], false]);
  }
});

test('the first time the app says what the camera is for; who refuses is told, and then led to the settings', async () => {
  const { take, picking, pickImages, asked } = openPhone('denied');
  // With a signal that is already aborted the call ends before the banner and leaves no mark, so
  // the next one still counts as the first.
  const gone = AbortSignal.abort();
  expect([await take(true, gone), asked()]).toEqual([[], false]);

  const taking = take();
  await expect.element(banner).toHaveTextContent('用于拍照后上传作品、头像或灯位图。');
  // No pictures while the phone still answers `denied` is taken as a refusal, which sets the mark
  // and shows the message.
  picking.resolve([]);
  expect([await taking, asked()]).toEqual([[], true]);
  await expect.element(page.getByTestId('snack-message')).toHaveTextContent('没有相机权限，无法拍照。');
  expect(banner.elements()).toEqual([]);

  const again = take();
  await userEvent.click(page.getByTestId('permission-open-settings'));
  // Still one call in total: the second attempt led to the settings without opening the camera.
  expect([await again, pickImages.mock.calls.length]).toEqual([[], 1]);
  await expect.element(page.getByTestId('snack-message')).toHaveTextContent('没能打开系统设置');
});

test('a phone that speaks of a refusal and takes pictures all the same goes on taking them', async () => {
  const { take, picking, asked } = openPhone('denied');
  picking.resolve([photo]);
  // The second round matters: a mark left by the first would lead to the settings instead of the
  // camera.
  for (let time = 0; time < 2; time++) expect([await take(), asked()]).toEqual([[photo], false]);
});
