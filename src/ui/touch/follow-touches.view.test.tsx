/*
 * Runs one scenario for three gestures: the touched element is replaced during the drag, yet the
 * gesture and the `AxisDragListener` around it must both learn that the finger was lifted.
 */
import { createRef } from 'preact';
import { expect, test, vi } from 'vitest';
import { dragFinger, showView } from '../test-view.ts';
import { AxisDragListener, AxisDragTracker } from './drag-tracking.tsx';
import { followDrawerSwipe } from './drawer-swipe.ts';
import { followPull } from './pull-to-refresh.ts';
import { followSwipeDown } from './swipe-down.ts';

const nothing = () => {};
const isClosed = () => false;

// Each case wires its gesture so that the outcome calls `done`.
test.each([
  ['down refreshes a list', 'vertical', (list, done) => followPull(list, nothing, done)],
  ['down sends a sheet away', 'vertical', (sheet, done) => followSwipeDown(sheet, done)],
  [
    'aside opens a drawer',
    'horizontal',
    (frame, done) => followDrawerSwipe(frame, frame.firstElementChild as HTMLElement, isClosed, done),
  ],
] as const satisfies [string, string, (frame: HTMLElement, done: () => void) => void][])(
  'a finger that moves %s also when a picture comes in place of what it touched',
  async (_, axis, follow) => {
    const [done, dragged] = [vi.fn(), vi.fn()];
    const frame = createRef<HTMLDivElement>();
    const placeholder = createRef<HTMLSpanElement>();
    showView(
      <AxisDragListener tracker={new AxisDragTracker(axis)} onUpdate={nothing} onEnd={dragged}>
        <div ref={frame} style={{ height: '400px', overflow: 'auto' }}>
          <p style={{ height: '300px' }}>
            <span ref={placeholder} style={{ display: 'block', height: '300px' }} />
          </p>
        </div>
      </AxisDragListener>,
    );
    follow(frame.current!, done);
    const touched = placeholder.current!;
    // Listens on the placeholder itself, which goes at the first movement. The finger's later
    // events still go to it, but no longer bubble to the frame.
    touched.addEventListener('touchmove', () => touched.replaceWith('…'), { once: true });
    // Starting at 5 px keeps within the 20 px edge from which a closed drawer can be pulled.
    await dragFinger([5, 50], axis === 'vertical' ? [5, 350] : [350, 50]);
    // Without this, the test could pass though nothing was replaced.
    expect(touched.isConnected).toBe(false);
    expect(done).toHaveBeenCalledOnce();
    expect(dragged).toHaveBeenCalledOnce();
  },
);
