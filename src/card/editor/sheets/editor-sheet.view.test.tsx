/*
 * Checks the editor's bottom sheet in a real browser by measured geometry: its height under
 * flings, and what scrolls on a tall and on a low screen. Each test fills the window with a layer
 * host, opens a sheet and polls, because the sheet moves into place over time. Open layers, font
 * size and viewport belong to the whole page, so the tests that change them put them back.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { layers } from '../../../ui/layers/layer-stack.ts';
import { LayerHost } from '../../../ui/layers/layers.tsx';
import { dragFinger, showView } from '../../../ui/test-view.ts';
import { SheetScroller, showAppBottomSheet } from './editor-sheet.tsx';

test('a fling of the grab bar makes the sheet taller, shorter, and closes it at last', async () => {
  showView(
    <div style={{ position: 'fixed', inset: 0 }}>
      <LayerHost>card</LayerHost>
    </div>,
  );
  const closed = vi.fn();
  // The content is far taller than the window, so the sheet's own limit sets its height and not
  // what it holds.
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
  // The sheet is tall already, so this upward fling changes nothing; the one fling down after it
  // still only makes the sheet shorter.
  await fling(-60);
  await fling(60);
  await expect.poll(share).toBe(75);
  expect(closed).not.toHaveBeenCalled();
  // From the lower height the same downward fling leaves the layer, and the promise resolves to
  // undefined, as for any dismissal.
  await fling(60);
  await expect.poll(() => closed).toHaveBeenCalledWith(undefined);
});

test('below a long form the buttons stay in sight; with enlarged text they leave it the room', async () => {
  onTestFinished(() => {
    layers.closeAll();
    document.documentElement.style.removeProperty('font-size');
  });
  showView(
    <div style={{ position: 'fixed', inset: 0 }}>
      <LayerHost>card</LayerHost>
    </div>,
  );
  const open = () =>
    void showAppBottomSheet(() => (
      <>
        <SheetScroller>
          <div style={{ height: '3000px' }} />
        </SheetScroller>
        <button type="button">完成</button>
      </>
    ));
  const done = page.getByRole('button', { name: '完成' }).last();
  const bottomEdge = () => done.element().getBoundingClientRect().bottom;
  open();
  await expect.poll(bottomEdge).toBeLessThan(innerHeight);
  layers.closeAll();
  // With a usual root size of 16px this makes 32px, and the low limit becomes 34 × 32 = 1088px.
  // The sheet is opened anew so that a new observer measures with the larger text.
  document.documentElement.style.fontSize = '200%';
  open();
  // Now the button follows the whole 3000px form instead of standing below a scrolling list.
  await expect.poll(bottomEdge).toBeGreaterThan(2000);
  done.element().scrollIntoView();
  await expect.poll(bottomEdge).toBeLessThan(innerHeight);
});

test('what one sees of a long form stays in sight while the keyboard comes and goes', async () => {
  const { innerWidth: width, innerHeight: height } = window;
  onTestFinished(async () => {
    layers.closeAll();
    await page.viewport(width, height);
  });
  showView(
    <div style={{ position: 'fixed', inset: 0 }}>
      <LayerHost>card</LayerHost>
    </div>,
  );
  // The heading puts the list 60px below the sheet's top, so the carried position is wrong if that
  // offset is left out.
  void showAppBottomSheet(() => (
    <>
      <h2 style={{ flex: 'none', height: '60px' }}>价目表</h2>
      <SheetScroller>
        {Array.from({ length: 30 }, (_, row) => (
          <input key={row} aria-label={`第 ${row} 行`} style={{ display: 'block', height: '60px' }} />
        ))}
      </SheetScroller>
      <button type="button">完成</button>
    </>
  ));
  const topOf = (row: number) =>
    page.getByLabelText(`第 ${row} 行`, { exact: true }).element().getBoundingClientRect().top;
  const isSeen = (row: number) => topOf(row) > 0 && topOf(row) + 60 <= innerHeight;
  const form = page.getByTestId('editor-sheet');
  await expect.poll(() => form.element().getBoundingClientRect().bottom).toBe(height);
  const field = page.getByLabelText('第 12 行').element() as HTMLElement;
  field.scrollIntoView({ block: 'center' });
  // Focusing must not scroll by itself, or the list would leave the position just given to it.
  field.focus({ preventScroll: true });
  // At a root size of 16px the limit is 34 × 16 = 544px, so 460px counts as low.
  await page.viewport(width, 460);
  await expect.poll(() => form.element().hasAttribute('data-low')).toBe(true);
  await expect.poll(() => isSeen(12)).toBe(true);
  // Row 12 keeps the focus while row 22 is looked at: growing back must follow the scroll
  // position, not the focus.
  page.getByLabelText('第 22 行').element().scrollIntoView({ block: 'center' });
  await page.viewport(width, height);
  await expect.poll(() => form.element().hasAttribute('data-low')).toBe(false);
  // The sheet still grows for a moment.
  await expect.poll(() => [isSeen(22), isSeen(12)]).toEqual([true, false]);
});
