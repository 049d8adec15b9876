/*
 * The first test feeds the tracker invented positions and times; the second sends a real finger
 * over a list that scrolls within the listener.
 */
import { expect, test, vi } from 'vitest';
import { dragFinger, showView } from '../test-view.ts';
import { AxisDragListener, AxisDragTracker } from './drag-tracking.tsx';

test('a drag starts after 6 px, tells its way from the start, and ends with its speed', () => {
  const tracker = new AxisDragTracker('vertical', true);
  expect(tracker.begin(1, 100, 0)).toBe(true);
  expect(tracker.begin(2, 100, 0)).toBe(false);
  // 90 lies backwards, and 105 is only 5 px forwards.
  expect([tracker.move(1, 90, 10), tracker.move(1, 105, 20)]).toEqual([undefined, undefined]);
  expect([tracker.move(1, 106, 30), tracker.move(1, 116, 30.5), tracker.move(2, 300, 40)]).toEqual([
    6,
    16,
    undefined,
  ]);
  // The last samples are 10 px and half a millisecond apart. The tracker divides by at least 1 ms,
  // which gives 10 and not 20.
  expect(tracker.end(1, 40)).toEqual({ velocity: 10 });
  expect([tracker.dragging, tracker.justEnded]).toEqual([false, true]);
  expect(tracker.begin(3, 0, 50)).toBe(true);
  expect(tracker.justEnded).toBe(false);
  expect([tracker.move(3, 5, 60), tracker.end(3, 60)]).toEqual([undefined, undefined]);
});

test('a finger is followed while the content under it scrolls, also after it lost an end', async () => {
  const tracker = new AxisDragTracker('vertical');
  const seen = { onUpdate: vi.fn(), onEnd: vi.fn() };
  const place = showView(
    <AxisDragListener tracker={tracker} {...seen}>
      <div style={{ height: '300px', overflow: 'auto' }}>
        <div style={{ height: '2000px' }} />
      </div>
    </AxisDragListener>,
  );
  const scroller = place.querySelector<HTMLElement>('div > div > div')!;
  // This pointer never ends. The real finger can take over because it is the only touch on the
  // screen.
  tracker.begin(99, 0, 0);
  await dragFinger([50, 200], [50, 60]);
  expect(scroller.scrollTop).toBeGreaterThan(50);
  expect(seen.onUpdate.mock.lastCall![0]).toBeCloseTo(-140, 0);
  expect(seen.onEnd).toHaveBeenCalledOnce();
});
