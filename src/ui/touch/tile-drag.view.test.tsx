/*
 * Touches a real grid and compares one list, `heard`, which gathers both taps and drops in their
 * order. A tile's number follows from its place: row times two plus column, both counted from 0.
 * The 700 ms given to the helpers are longer than the hold time of a tile.
 */
import { expect, test } from 'vitest';
import { carryWithFinger, dragFinger, showView } from '../test-view.ts';
import { followTileDrag } from './tile-drag.ts';

/** Twelve tiles in two columns, 100 px high each, in a place that shows three rows of them. */
function showTiles() {
  const heard: string[] = [];
  const view = showView(
    <div
      style={{ position: 'fixed', inset: '0 auto auto 0', width: '200px', height: '300px', overflow: 'auto' }}
    >
      <div style={{ display: 'grid', gridTemplateColumns: '100px 100px' }}>
        {Array.from({ length: 12 }, (_, index) => (
          <div key={index} data-tile={index}>
            <button
              type="button"
              style={{ width: '100px', height: '100px' }}
              onClick={() => heard.push(`tap ${index}`)}
            >
              {index}
            </button>
          </div>
        ))}
      </div>
    </div>,
  );
  const scroller = view.firstElementChild as HTMLElement;
  followTileDrag(scroller.firstElementChild as HTMLElement, (from, to) => heard.push(`${from} on ${to}`));
  return { heard, scroller };
}

test('a finger that rests carries a tile to another one, and neither taps nor scrolls', async () => {
  const { heard, scroller } = showTiles();
  await carryWithFinger(700, [
    [50, 50],
    [50, 80],
    [150, 150],
  ]);
  // The point 150, 150 is in row 1 and column 1, so tile 3. No tap on tile 0 may be in the list.
  expect([heard, scroller.scrollTop]).toEqual([['0 on 3'], 0]);
  // Without a rest it is a tap, and the drop before must not have swallowed it.
  await carryWithFinger(0, [[50, 150]]);
  await expect.poll(() => heard).toEqual(['0 on 3', 'tap 2']);
});

test('a swipe scrolls and lifts nothing', async () => {
  const { heard, scroller } = showTiles();
  await dragFinger([50, 250], [50, 100], 700);
  expect(scroller.scrollTop).toBeGreaterThan(50);
  expect(heard).toEqual([]);
});

test('a tile that is carried to the end of the screen goes on to those below', async () => {
  const { heard, scroller } = showTiles();
  await carryWithFinger(
    700,
    [
      [50, 50],
      [50, 150],
      [50, 290],
    ],
    1500,
  );
  // Six rows make 600 px, of which 300 show, so 300 is the end. The finger at y 290 is then at 590
  // of the content: row 5, column 0, tile 10.
  expect(scroller.scrollTop).toBe(300);
  expect(heard).toEqual(['0 on 10']);
});
