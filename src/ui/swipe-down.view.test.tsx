/*
 * Sends real touches through `cdp()` to a sheet that holds a scrolling list above a strip, and
 * checks when `followSwipeDown` calls `pushedAway`. `beforeEach` draws a new sheet and shares it,
 * its list and the cleared mock with the tests. Heights count from the top of the test's window:
 * the list covers 200 to 500, the strip 500 to 600.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { cdp } from 'vitest/browser';
import { showView } from './show-view.ts';
import { followSwipeDown } from './swipe-down.ts';

const pushedAway = vi.fn();
let sheet: HTMLElement;
let scroller: HTMLElement;

beforeEach(() => {
  pushedAway.mockClear();
  const place = showView(
    <div style={{ position: 'absolute', inset: '200px 0 0', overflow: 'hidden' }}>
      <div style={{ height: '300px', overflow: 'auto', overscrollBehavior: 'contain' }}>
        <div style={{ height: '2000px' }} />
      </div>
      <div data-testid="canvas" style={{ height: '100px', touchAction: 'none' }} />
    </div>,
  );
  sheet = place.firstElementChild as HTMLElement;
  scroller = sheet.firstElementChild as HTMLElement;
  // Vitest runs a function returned from here after the test.
  return followSwipeDown(sheet, pushedAway);
});

/** A finger that moves from one height to the other in steps of 20 px. */
async function drag(from: number, to: number, pause = 0): Promise<void> {
  // The runner shows a test in a frame of its page, made smaller where it does not fit.
  const frame = window.frameElement!.getBoundingClientRect();
  // In a frame drawn at half size, 250 px here are 125 px on the runner's page.
  const scale = frame.width / innerWidth;
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', y?: number) =>
    cdp().send('Input.dispatchTouchEvent', {
      type,
      touchPoints: y === undefined ? [] : [{ x: frame.x + 100 * scale, y: frame.y + y * scale }],
    });
  await touch('touchStart', from);
  const step = from < to ? 20 : -20;
  // A way that 20 does not divide ends short of `to`: 520 to 590 stops at 580.
  for (let y = from + step; step > 0 ? y <= to : y >= to; y += step) await touch('touchMove', y);
  if (pause) await new Promise((done) => setTimeout(done, pause));
  await touch('touchEnd');
}

test('pulled far enough the sheet goes away, else it returns to its place', async () => {
  await drag(250, 310, 120);
  expect(pushedAway).not.toHaveBeenCalled();
  await vi.waitFor(() => expect(sheet.style.translate).toBe(''));
  await drag(250, 600);
  expect(pushedAway).toHaveBeenCalledOnce();
});

test('content that is scrolled scrolls back first', async () => {
  // Upwards, so the list scrolls down.
  await drag(450, 250);
  expect(scroller.scrollTop).toBeGreaterThan(100);
  await drag(250, 600);
  expect(pushedAway).not.toHaveBeenCalled();
  // From the top of the list, the same drag moves the sheet.
  scroller.scrollTop = 0;
  await drag(250, 600);
  expect(pushedAway).toHaveBeenCalledOnce();
});

test('a view that follows the finger itself keeps it', async () => {
  // Both drags start on the strip.
  await drag(520, 590);
  await drag(510, 700);
  expect(pushedAway).not.toHaveBeenCalled();
});
