import { expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { uprightPhoto } from '../../images/pixels/test-photo.ts';
import { layers } from '../../ui/layers/layer-stack.ts';
import { LayerHost } from '../../ui/layers/layers.tsx';
import { dragFinger, showView } from '../../ui/layers/show-view.ts';
import { showCropPage } from './crop-page.tsx';
import type { CropRequest } from './crop-state.ts';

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
  const width = corner[0] - other[0];
  await dragFinger(corner, [corner[0] - width / 2, corner[1] - width / 3]);
  const held = middleOf('crop-handle-se');
  expect(Math.hypot(held[0] - corner[0] + width / 2, held[1] - corner[1] + width / 3)).toBeLessThan(1.5);
  (page.getByTestId('crop-box').element() as HTMLElement).focus();
  await userEvent.keyboard('{ArrowRight}{ArrowRight}');
  await userEvent.click(page.getByTestId('crop-apply'));
  const rect = (await choosing)!;
  expect([rect.x, rect.y]).toEqual([80, 0]);
  expect([Math.abs(rect.w - 1500), Math.abs(rect.h - 3000)].every((off) => off < 15)).toBe(true);
});

test('a file that shows nothing can only be left', async () => {
  const choosing = openCrop(async () => ({ picture: new Blob(['no picture']) }));
  await expect.element(page.getByText('图片读取失败，请重试。')).toBeVisible();
  await expect.element(page.getByTestId('crop-apply')).toBeDisabled();
  await userEvent.click(page.getByTestId('crop-cancel'));
  expect(await choosing).toBeUndefined();
});
