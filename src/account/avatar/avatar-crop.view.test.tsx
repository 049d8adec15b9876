/*
 * Runs the avatar crop sheet in a real browser, from a photo to the blob that is handed over for
 * upload. Each test opens the sheet through openSheet, works its controls or sends touch and wheel
 * input to the stage, then saves. What was sent comes back through the promise `result`, so the
 * finished image can be checked and not just the page. The layer stack is shared by the tests and
 * is emptied after each of them.
 */
import { expect, onTestFinished, test } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { cornersOf, uprightPhoto } from '../../images/pixels/test-photo.ts';
import { connectionFailed } from '../../net/api-error.ts';
import { deferred } from '../../platform/test-dependencies.ts';
import { layers } from '../../ui/layers/layer-stack.ts';
import { LayerHost } from '../../ui/layers/layers.tsx';
import { dragFinger, showView } from '../../ui/test-view.ts';
import { showAvatarCropSheet } from './avatar-crop-sheet.tsx';

/** `result`: what is uploaded in the end, after as many failed tries as `failures` says. */
async function openSheet(photo: Blob, failures = 0) {
  showView(<LayerHost>{null}</LayerHost>);
  onTestFinished(() => layers.closeAll());
  const { promise: result, resolve } = deferred<{ action: 'save'; avatar: Blob | undefined }>();
  // With `failures` at 1 the first try throws and leaves the count at 0, so the second try
  // resolves `result`.
  const send = async (avatar: Blob | undefined) => {
    if (failures-- > 0) throw connectionFailed();
    resolve({ action: 'save', avatar });
  };
  const closing = showAvatarCropSheet(photo, { send, recover: () => false });
  await expect.element(page.getByTestId('avatar-crop-save')).toBeEnabled();
  // Waits until the sheet has slid in.
  await new Promise((done) => setTimeout(done, 300));
  // The promises travel inside an object; returned bare from an async function, a promise would be
  // awaited first.
  return { result, closing };
}

const save = () => userEvent.click(page.getByTestId('avatar-crop-save'));

test('what the circle shows becomes the avatar, turned as the photo was taken', async () => {
  const { result } = await openSheet(await uprightPhoto(400, 300));
  await save();
  const { avatar } = (await result) as { avatar: Blob };
  expect(avatar.type).toBe('image/png');
  // The fitted square covers the photo's whole shorter side, 300 pixels, so its corners lie in
  // four different quarters. A wrong turn or a mirrored picture would change the order of the four
  // values.
  expect(await cornersOf(avatar)).toEqual({ width: 512, height: 512, corners: [2, 0, 3, 1] });
});

test('without a network the photo stays as it was placed until it is saved', async () => {
  const { result, closing } = await openSheet(await uprightPhoto(400, 300), 1);
  await userEvent.click(page.getByRole('button', { name: '放大' }));
  const zoom = page.getByTestId('avatar-crop-zoom').element() as HTMLInputElement;
  const placed = zoom.valueAsNumber;
  await save();
  await expect.element(page.getByTestId('avatar-crop-error')).toHaveTextContent('网络连接失败');
  expect(zoom.valueAsNumber).toBe(placed);
  await save();
  expect([await closing, (await result).avatar?.type]).toEqual(['saved', 'image/png']);
});

test('two fingers zoom, one moves, and the wheel zooms where the mouse is', async () => {
  const { result } = await openSheet(await uprightPhoto(400, 300));
  const zoom = page.getByTestId('avatar-crop-zoom').element() as HTMLInputElement;
  const stage = page.getByTestId('avatar-crop-stage').element();
  const { left, top, width } = stage.getBoundingClientRect();
  const frame = frameElement!.getBoundingClientRect();
  // Touches are sent in the coordinates of the outer page, while the stage is measured inside the
  // test's iframe. A frame 800 wide there with an inner width of 1000 gives 0.8.
  const shrunk = frame.width / innerWidth;
  const touch = (type: string, ...spans: number[]) =>
    cdp().send('Input.dispatchTouchEvent', {
      type: type as 'touchMove',
      touchPoints: spans.map((span, id) => ({
        x: frame.x + (left + width / 2 + span) * shrunk,
        y: frame.y + (top + width / 2) * shrunk,
        id,
      })),
    });
  await touch('touchStart', -40, 40);
  for (const span of [50, 60, 70, 80]) await touch('touchMove', -span, span);
  // Without spans the list of touch points is empty, which lifts both fingers.
  await touch('touchEnd');
  // The fingers go from 40 to 80 pixels off the middle, so the scale doubles from 0.88 to 1.76.
  await expect.poll(() => zoom.valueAsNumber).toBeCloseTo(0.88 * 2, 1);
  // To the photo's upper left corner, further than it can go.
  await dragFinger([left + 20, top + 20], [left + 300, top + 300]);
  stage.dispatchEvent(
    new WheelEvent('wheel', { deltaY: -100, clientX: left, clientY: top, cancelable: true }),
  );
  // One notch multiplies the scale by exp(0.18), about 1.2: from 1.76 to about 2.1.
  await expect.poll(() => zoom.valueAsNumber).toBeGreaterThan(2);
  await save();
  const { avatar } = (await result) as { avatar: Blob };
  expect((await cornersOf(avatar)).corners).toEqual([2, 2, 2, 2]);
});

test('a file that is no picture says so and can still be sent', async () => {
  const broken = new Blob(['no picture'], { type: 'image/jpeg' });
  const { result } = await openSheet(broken);
  await expect.element(page.getByText('无法读取这张图片，请换一张。')).toBeVisible();
  await save();
  // An undefined avatar makes changeAvatar upload the picked file itself.
  expect(await result).toEqual({ action: 'save', avatar: undefined });
});
