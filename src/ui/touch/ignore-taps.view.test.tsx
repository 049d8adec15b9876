/*
 * Puts the shield of ignoreTaps before a tap and a scroll, once called directly and once set off
 * by an element that grows. Both tests stop the clock before a shield appears, so its removal
 * after 300 ms can't come before the taps do.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { dragFinger, showView, tapTwice } from '../test-view.ts';
import { ignoreTaps, ignoreTapsOnGrowth } from './ignore-taps.ts';

test('what has just come lets taps pass and scrolls all the same', async () => {
  const heard = vi.fn();
  const view = showView(
    <div style={{ height: '400px', overflow: 'auto' }}>
      <button type="button" style={{ height: '2000px', width: '200px' }} onClick={heard}>
        …
      </button>
    </div>,
  );
  const list = view.firstElementChild!;
  stopClock();
  ignoreTaps();
  await dragFinger([100, 300], [100, 100]);
  expect(list.scrollTop).toBeGreaterThan(100);
  // The first shield is still there, as its timer stands still; this adds another.
  ignoreTaps();
  await tapTwice([100, 300]);
  expect(heard).not.toHaveBeenCalled();
});

/** So that taps come within the moment in which they are ignored, however slow the machine is. */
function stopClock(): void {
  // Animation frames must stay real, or drawn() would never resolve.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  // Running the waiting timers removes the shields, which would otherwise stay in the body for the
  // next test.
  onTestFinished(() => void vi.runAllTimers().useRealTimers());
}

test('a button that something late has moved under the finger is not pressed', async () => {
  const heard = vi.fn();
  const view = showView(
    <div ref={ignoreTapsOnGrowth}>
      <p />
      <button type="button" style={{ display: 'block', height: '80px', width: '200px' }} onClick={heard} />
    </div>,
  );
  stopClock();
  const drawn = () => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)));
  // The observer's first call only notes the height. Had the paragraph grown before it, no change
  // would be seen and no shield would come.
  await drawn();
  view.querySelector('p')!.style.height = '80px';
  await drawn();
  await tapTwice([100, 120]);
  expect(heard).not.toHaveBeenCalled();
});
