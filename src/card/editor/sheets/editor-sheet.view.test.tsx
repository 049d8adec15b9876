import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { LayerHost } from '../../../ui/layers/layers.tsx';
import { dragFinger, showView } from '../../../ui/layers/show-view.ts';
import { showAppBottomSheet } from './editor-sheet.tsx';

test('a fling of the grab bar makes the sheet taller, shorter, and closes it at last', async () => {
  showView(
    <div style={{ position: 'fixed', inset: 0 }}>
      <LayerHost>card</LayerHost>
    </div>,
  );
  const closed = vi.fn();
  void showAppBottomSheet(() => <div style={{ flex: 'none', height: '3000px' }} />).then(closed);
  const frame = page.getByTestId('editor-sheet');
  const share = () => Math.round((frame.element().getBoundingClientRect().height / innerHeight) * 100);
  const fling = async (way: number) => {
    const { x, y, width } = page.getByTestId('editor-sheet-grab').element().getBoundingClientRect();
    await dragFinger([x + width / 2, y + 14], [x + width / 2, y + 14 + way]);
  };
  await expect.poll(share).toBe(75);
  await page.getByTestId('editor-sheet-grab').click();
  await expect.poll(share).toBe(92);
  await fling(60);
  await expect.poll(share).toBe(75);
  await fling(-60);
  await expect.poll(share).toBe(92);
  await fling(-60);
  await fling(60);
  await expect.poll(share).toBe(75);
  expect(closed).not.toHaveBeenCalled();
  await fling(60);
  await expect.poll(() => closed).toHaveBeenCalledWith(undefined);
});
