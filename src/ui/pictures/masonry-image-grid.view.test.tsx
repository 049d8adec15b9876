/*
 * Runs the grid in a real scrolling page and checks which tiles are rendered, where taps land and
 * what stays in sight. Each test mounts the page through one helper, then changes the items
 * signal, the scroll position or the width. Those changes reach the screen later, so the tests
 * wait for a visible result before they measure.
 */
import { type Signal, signal } from '@preact/signals';
import { expect, test, vi } from 'vitest';
import { showView } from '../test-view.ts';
import { MasonryImageGrid } from './masonry-image-grid.tsx';

const ratioOf = (id: number) => [1.4, 0.6, 0.8, 2, 0.75][id % 5];
/** Pictures are drawn only after their tiles. */
const picturesCome = () => new Promise((done) => setTimeout(done, 150));
const numbers = (count: number, from = 0) => Array.from({ length: count }, (_, index) => index + from);

/** A long list inside a page that scrolls. */
async function showGrid(items: Signal<number[]>, onTap: (id: number) => void = () => {}) {
  // Each render of a tile asks for its id, so the calls tell which tiles were rendered.
  const drawn = vi.fn();
  const Page = () => (
    <div id="scroller" style={{ height: '700px', overflow: 'auto' }}>
      <div style={{ height: '120px' }} />
      <MasonryImageGrid
        items={items.value}
        idOf={(id) => {
          drawn(id);
          return String(id);
        }}
        ratioOf={ratioOf}
        columns={2}
        onTap={onTap}
        picture={(id) => <i data-picture={id} />}
      />
    </div>
  );
  const view = showView(<Page />);
  const scroller = view.querySelector('#scroller')!;
  const findTile = (id: number) => view.querySelector<HTMLElement>(`[data-testid="masonry-${id}"]`);
  const tile = (id: number) => findTile(id)!;
  // The first render has no tiles, because the grid's width is still 0.
  await vi.waitFor(() => expect(drawn).toHaveBeenCalled());
  return { view, scroller, tile, findTile, drawn };
}

test('a further page draws only its own tiles, and each tap reaches the tile under it', async () => {
  const items = signal(numbers(30));
  const tapped: number[] = [];
  const { drawn, scroller, tile } = await showGrid(items, (id) => tapped.push(id));
  // A tile renders again when it comes near; those calls have to be over before the spy is
  // cleared.
  await picturesCome();
  drawn.mockClear();
  items.value = numbers(48);
  // With 30 items the third block holds tiles 24 to 29; with 48 it is filled up to 35 and a fourth
  // follows.
  await vi.waitFor(() => expect(drawn).toHaveBeenCalledWith(47));
  // The last block has grown, those before it stay as they were.
  expect(Math.min(...drawn.mock.calls.flat())).toBe(24);
  // Where one block ends and the next begins, their boxes lie over each other.
  for (const id of numbers(8, 20)) {
    scroller.scrollTop += tile(id).getBoundingClientRect().top - 300;
    // A block that was skipped takes taps once it is drawn.
    await new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)));
    // Measured again after the scrolling, since `elementFromPoint` takes coordinates in the
    // window.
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
  const { scroller, tile, findTile } = await showGrid(items);
  scroller.scrollTop = 9000;
  // Tile 3 is taken away only once its block is emptied, so the change lies wholly above the
  // screen.
  await vi.waitFor(() => expect(findTile(3)).toBeNull());
  const { top: edge } = scroller.getBoundingClientRect();
  // A tile that is not drawn counts as ending at 0, and so is passed over.
  const seen = numbers(200).find((id) => (findTile(id)?.getBoundingClientRect().bottom ?? 0) > edge + 1)!;
  const { top } = tile(seen).getBoundingClientRect();
  const { scrollHeight } = scroller;
  items.value = items.value.filter((id) => id !== 3);
  await vi.waitFor(() => expect(scroller.scrollHeight).not.toBe(scrollHeight));
  expect(Math.abs(tile(seen).getBoundingClientRect().top - top)).toBeLessThan(2);
});

test('what is looked at stays in sight when the grid gets another width, also near its end', async () => {
  const { scroller, tile, findTile } = await showGrid(signal(numbers(200)));
  const { top: edge } = scroller.getBoundingClientRect();
  const turnTo = async (width: string) => {
    const { scrollHeight } = scroller;
    (scroller as HTMLElement).style.width = width;
    // The new width arrives through an observer, so a changed scroll height shows that the grid
    // was laid out again. Each call therefore needs a width that differs from the current one.
    await vi.waitFor(() => expect(scroller.scrollHeight).not.toBe(scrollHeight));
  };
  await turnTo('800px');
  scroller.scrollTop = scroller.scrollHeight - 1500;
  await vi.waitFor(() => expect(findTile(190)).not.toBeNull());
  const isSeen = (id: number) => (findTile(id)?.getBoundingClientRect().bottom ?? 0) > edge + 1;
  const seen = numbers(200).find(isSeen)!;
  // Both widths give two columns, but the tiles shrink from about 396 px to 146 px wide. The grid
  // gets much shorter, and the old scroll position would lie past its end.
  await turnTo('300px');
  await vi.waitFor(() => expect(findTile(seen)).not.toBeNull());
  const { top, bottom } = tile(seen).getBoundingClientRect();
  // The tile's size has changed, so it only has to overlap the scroller's 700 px.
  expect([top < edge + 700, bottom > edge]).toEqual([true, true]);
});

test('only what is near the screen is drawn, with its picture, and stays so behind another screen', async () => {
  const { scroller, view, findTile } = await showGrid(signal(numbers(300)));
  const held = () =>
    [...view.querySelectorAll<HTMLElement>('[data-picture]')].map((one) => Number(one.dataset.picture));
  await vi.waitFor(() => expect(held()).toContain(0));
  // Blocks reach 3000 px beyond the screen, but pictures wait for the tile's own, smaller margin.
  expect(held().length).toBeLessThan(40);
  scroller.scrollTop = 20_000;
  await vi.waitFor(() => expect(findTile(0)).toBeNull());
  await vi.waitFor(() => expect(held().length).toBeGreaterThan(3));
  await picturesCome();
  const before = held();
  view.style.contentVisibility = 'hidden';
  // Nothing should change here, so there is no result to wait for, only time in which a wrong
  // change could show.
  await new Promise((done) => setTimeout(done, 200));
  expect(held()).toEqual(before);
  view.style.contentVisibility = '';
  scroller.scrollTop = 0;
  await vi.waitFor(() => expect(held()).toContain(0));
});
