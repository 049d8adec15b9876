/*
 * Real touches go to a stage 200 px high, and a mocked owner records the grips that `followGrips`
 * derives from them.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { dragFinger, moveFingers, showView } from '../test-view.ts';
import { followGrips } from './follow-grips.ts';

test('a finger counts no longer than it is down, also when what it touched is exchanged and it leaves outside', async () => {
  const place = showView(
    <div style={{ height: '200px' }}>
      <p style={{ height: '200px', margin: 0 }} />
    </div>,
  );
  const stage = place.firstElementChild as HTMLElement;
  const owner = { drag: vi.fn(), end: vi.fn(), zoomBy: vi.fn() };
  onTestFinished(followGrips(stage, owner));
  // The first movement removes the paragraph under the finger; pointer capture keeps later events
  // coming to the stage.
  owner.drag.mockImplementationOnce(() => stage.replaceChildren('…'));
  // Ends 200 px below the stage.
  await dragFinger([100, 100], [100, 400]);
  expect([owner.end.mock.calls.length, owner.drag.mock.lastCall![1]]).toEqual([
    1,
    { x: 100, y: 400, span: 0 },
  ]);
  await dragFinger([50, 50], [150, 50]);
  expect([owner.end.mock.calls.length, owner.drag.mock.lastCall![1]]).toEqual([
    2,
    { x: 150, y: 50, span: 0 },
  ]);
});

test('a second finger counts from when it is down, also one that rests', async () => {
  const stage = showView(<div style={{ height: '200px' }} />).firstElementChild as HTMLElement;
  const owner = { drag: vi.fn(), zoomBy: vi.fn() };
  onTestFinished(followGrips(stage, owner));
  // The second finger lands at 150 and never moves, so its `pointerdown` alone has to report the
  // new grip.
  await moveFingers(
    [[200, 100]],
    [[50, 100]],
    [
      [50, 100],
      [150, 100],
    ],
  );
  // The middle of 50 and 150 is 100, and the span is half their distance. Both grips are equal, so
  // joining does not make the picture jump.
  expect(owner.drag.mock.lastCall!.slice(0, 2)).toEqual(Array(2).fill({ x: 100, y: 100, span: 50 }));
});
