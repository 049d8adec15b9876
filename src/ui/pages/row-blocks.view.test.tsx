/*
 * Draws 5000 rows in a 600 px scroller and checks how few exist at first, then jumps to the end to
 * find the last.
 */
import { expect, test, vi } from 'vitest';
import { showView } from '../test-view.ts';
import { RowBlocks } from './row-blocks.tsx';

test('of a long list only what is near the screen is drawn, and scrolling finds every row', async () => {
  const rows = Array.from({ length: 5000 }, (_, index) => index);
  const view = showView(
    <div style={{ height: '600px', overflow: 'auto' }}>
      <RowBlocks rows={rows} rowHeight={3}>
        {(row) => (
          <p key={row} id={`row-${row}`} style={{ margin: 0, height: '48px' }}>
            {row}
          </p>
        )}
      </RowBlocks>
    </div>,
  );
  const scroller = view.firstElementChild!;
  // Also in the first frame, which draws no more than it must.
  const first = view.querySelectorAll('p');
  // At most one block of 20 rows, yet enough to fill the scroller: 13 × 48 = 624 px.
  expect(first.length).toBeLessThan(20 + 1);
  expect(first.item(first.length - 1).getBoundingClientRect().bottom).toBeGreaterThanOrEqual(
    scroller.getBoundingClientRect().bottom,
  );
  // Exact even with undrawn rows, because 3 rem at 16 px is the real height of 48 px.
  expect(scroller.scrollHeight).toBe(5000 * 48);
  expect(view.querySelectorAll('p').length).toBeLessThan(500);
  scroller.scrollTop = scroller.scrollHeight;
  await vi.waitFor(() => {
    const { bottom } = view.querySelector('#row-4999')!.getBoundingClientRect();
    expect(bottom).toBeCloseTo(scroller.getBoundingClientRect().bottom, 0);
  });
});
