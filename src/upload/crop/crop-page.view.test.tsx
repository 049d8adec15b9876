/*
 * Drives the crop page in a real browser with simulated fingers and keys, and checks both what is
 * on the screen and the rectangle that the page's promise yields. Each test opens the page with
 * its own `load`, keeps the promise, acts, and awaits the promise after tapping a button.
 * Positions are read from the rendered elements, so the tests don't depend on the window's size.
 */
import { expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { uprightPhoto } from '../../images/pixels/test-photo.ts';
import { layers } from '../../ui/layers/layer-stack.ts';
import { LayerHost } from '../../ui/layers/layers.tsx';
import { dragFinger, moveFingers, showView } from '../../ui/test-view.ts';
import { showCropPage } from './crop-page.tsx';
import type { CropRequest } from './crop-state.ts';

/**
 * Returns the promise of the page without awaiting it: it settles when a button closes the page,
 * which the test has yet to tap.
 */
function openCrop(load: CropRequest['load'], start?: CropRequest['start']) {
  showView(<LayerHost>{null}</LayerHost>);
  onTestFinished(() => layers.closeAll());
  return showCropPage({ title: '裁剪', hint: '拖动裁切框', start, load });
}

const middleOf = (testId: string) => {
  const { x, y, width, height } = page.getByTestId(testId).element().getBoundingClientRect();
  return [x + width / 2, y + height / 2] as const;
};

test('a corner follows the finger; the part is counted in pixels of the whole picture', async () => {
  const picture = await uprightPhoto(400, 300);
  const choosing = openCrop(async () => ({ picture, size: { width: 3000, height: 4000 } }));
  await expect.element(page.getByTestId('crop-size')).toHaveTextContent('裁切尺寸：3000 × 4000');
  // The page comes in from the side.
  await new Promise((done) => setTimeout(done, 400));
  const [corner, other] = [middleOf('crop-handle-se'), middleOf('crop-handle-nw')];
  // The box still covers the whole picture, so this width on the screen stands for 3000 pixels.
  // Half of it to the left leaves 1500 of them, and a third of it upwards takes 1000 from the
  // height of 4000.
  const width = corner[0] - other[0];
  await dragFinger(corner, [corner[0] - width / 2, corner[1] - width / 3]);
  const held = middleOf('crop-handle-se');
  expect(Math.hypot(held[0] - corner[0] + width / 2, held[1] - corner[1] + width / 3)).toBeLessThan(1.5);
  (page.getByTestId('crop-box').element() as HTMLElement).focus();
  await userEvent.keyboard('{ArrowRight}{ArrowRight}');
  await userEvent.click(page.getByTestId('crop-apply'));
  const rect = (await choosing)!;
  // An arrow key moves by a hundredth of the longer side, here 40 pixels, so two presses make 80.
  expect([rect.x, rect.y]).toEqual([80, 0]);
  expect([Math.abs(rect.w - 1500), Math.abs(rect.h - 3000)].every((off) => off < 15)).toBe(true);
});

test('two fingers enlarge a long picture, and its box stays as it was until one finger moves it', async () => {
  const picture = await uprightPhoto(108, 1200);
  const choosing = openCrop(async () => ({ picture, size: { width: 1080, height: 12_000 } }));
  await expect.element(page.getByTestId('crop-size')).toHaveTextContent('裁切尺寸：1080 × 12000');
  // The page comes in from the side.
  await new Promise((done) => setTimeout(done, 400));
  const box = () => page.getByTestId('crop-box').element().getBoundingClientRect();
  const before = box();
  // The fingers' middle lies 20 px below the top of the box; enlarged tenfold, that distance
  // becomes 200 px.
  const [middle, top] = [middleOf('crop-box')[0], before.y + 20];
  // Two points on a diagonal around the middle. Going from 8 to 80 makes their distance ten times
  // as long.
  const fingers = (apart: number, right = 0, down = 0) =>
    [-apart, apart].map((away) => [middle + right + away, top + down + away] as const);
  await moveFingers(fingers(8).slice(0, 1), fingers(8), fingers(80));
  const enlarged = box();
  expect(enlarged.width / before.width).toBeCloseTo(10, 0);
  // The point between the fingers stays there while the picture grows.
  expect(enlarged.y + 200).toBeCloseTo(top, 0);
  // The pinch changed the view and not the crop.
  await expect.element(page.getByTestId('crop-size')).toHaveTextContent('裁切尺寸：1080 × 12000');

  // The picture moves until its corner shows, and no further.
  const way = Array.from({ length: 26 }, (_, step) => fingers(40, step * 10, step * 10));
  // The fingers keep their distance and go 250 px down, though the top of the picture is just 180
  // px above its first place.
  await moveFingers(fingers(40).slice(0, 1), ...way);
  expect(box().y).toBeCloseTo(before.y, 0);
  const corner = middleOf('crop-handle-nw');
  await dragFinger(corner, [corner[0], corner[1] + 100]);
  await userEvent.click(page.getByTestId('crop-apply'));
  // Pixels of the whole picture for one pixel on the screen, after the enlargement.
  const scale = 1080 / enlarged.width;
  const rect = (await choosing)!;
  expect([rect.x, rect.w, rect.y + rect.h]).toEqual([0, 1080, 12_000]);
  expect(Math.abs(rect.y - 100 * scale)).toBeLessThan(3);
});

test('a file that shows nothing can only be left', async () => {
  // No size is given, and the browser can't decode the blob to find one, so the image's error
  // handler reports the failure.
  const choosing = openCrop(async () => ({ picture: new Blob(['no picture']) }));
  await expect.element(page.getByText('图片读取失败，请重试。')).toBeVisible();
  await expect.element(page.getByTestId('crop-apply')).toBeDisabled();
  await userEvent.click(page.getByTestId('crop-cancel'));
  expect(await choosing).toBeUndefined();
});
