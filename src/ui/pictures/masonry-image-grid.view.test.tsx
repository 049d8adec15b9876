import { type Signal, signal } from '@preact/signals';
import { expect, test, vi } from 'vitest';
import { showView } from '../layers/show-view.ts';
import { MasonryImageGrid } from './masonry-image-grid.tsx';
import { NearViewportGate } from './near-viewport-gate.tsx';

const ratioOf = (id: number) => [1.4, 0.6, 0.8, 2, 0.75][id % 5];
const numbers = (count: number, from = 0) => Array.from({ length: count }, (_, index) => index + from);

/** A long list inside a page that scrolls. */
async function showGrid(items: Signal<number[]>, onTap: (id: number) => void = () => {}) {
  const drawn = vi.fn();
  const Page = () => (
    <div id="scroller" style={{ height: '700px', overflow: 'auto' }}>
      <div style={{ height: '120px' }} />
      <MasonryImageGrid
        items={items.value}
        idOf={String}
        ratioOf={ratioOf}
        columns={2}
        onTap={onTap}
        picture={(id) => {
          drawn(id);
          return <NearViewportGate>{(isNear) => (isNear ? <i data-picture={id} /> : null)}</NearViewportGate>;
        }}
      />
    </div>
  );
  const view = showView(<Page />);
  const scroller = view.querySelector('#scroller')!;
  const tile = (id: number) => view.querySelector<HTMLElement>(`[data-testid="masonry-${id}"]`)!;
  await vi.waitFor(() => expect(drawn).toHaveBeenCalled());
  return { view, scroller, tile, drawn };
}

test('a further page draws only its own tiles, and each tap reaches the tile under it', async () => {
  const items = signal(numbers(30));
  const tapped: number[] = [];
  const { drawn, scroller, tile } = await showGrid(items, (id) => tapped.push(id));
  expect(drawn).toHaveBeenCalledTimes(30);
  items.value = numbers(48);
  // The second block has grown, the first stays as it was.
  await vi.waitFor(() => expect(drawn).toHaveBeenCalledTimes(30 + 24));
  // Where one block ends and the next begins, their boxes lie over each other.
  for (const id of numbers(8, 20)) {
    scroller.scrollTop += tile(id).getBoundingClientRect().top - 300;
    // A block that was skipped takes taps once it is drawn.
    await new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)));
    const { x, y, width, height } = tile(id).getBoundingClientRect();
    document
      .elementFromPoint(x + width / 2, y + height / 2)!
      .closest('button')!
      .click();
  }
  expect(tapped).toEqual(numbers(8, 20));
});

test('what is looked at stays in its place when a tile far above it goes', async () => {
  const items = signal(numbers(200));
  const { scroller, tile, view } = await showGrid(items);
  scroller.scrollTop = 9000;
  const box = scroller.getBoundingClientRect();
  const seen = numbers(200).find((id) => tile(id).getBoundingClientRect().bottom > box.top + 1)!;
  const { top } = tile(seen).getBoundingClientRect();
  items.value = items.value.filter((id) => id !== 3);
  await vi.waitFor(() => expect(view.querySelector('[data-testid="masonry-3"]')).toBeNull());
  expect(Math.abs(tile(seen).getBoundingClientRect().top - top)).toBeLessThan(2);
});

test('only what is near the screen holds its picture, and keeps it behind another screen', async () => {
  const { scroller, view } = await showGrid(signal(numbers(300)));
  const held = () =>
    [...view.querySelectorAll<HTMLElement>('[data-picture]')].map((one) => Number(one.dataset.picture));
  await vi.waitFor(() => expect(held()).toContain(0));
  expect(held().length).toBeLessThan(40);
  scroller.scrollTop = 20_000;
  await vi.waitFor(() => expect(held()).not.toContain(0));
  const before = held();
  expect(before.length).toBeGreaterThan(3);
  view.style.contentVisibility = 'hidden';
  await new Promise((done) => setTimeout(done, 200));
  expect(held()).toEqual(before);
});
