/*
 * Plays finger drags against a sheet that begins 200 px down, with a 300 px scroller above a 100
 * px strip. A drag that starts at y 250 or 450 is therefore on the scroller, one at 510 or 520 on
 * the strip. The sheet is built anew and `pushedAway` cleared before each test, so calls don't add
 * up from one test to the next.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { dragFinger, showView } from '../test-view.ts';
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
  return followSwipeDown(sheet, pushedAway);
});

const drag = (from: number, to: number, restMs = 0) => dragFinger([100, from], [100, to], restMs);

test('pulled far enough the sheet goes away, else it returns to its place', async () => {
  // 60 px are too short a pull; the 350 px further down are enough.
  await drag(250, 310, 120);
  expect(pushedAway).not.toHaveBeenCalled();
  await vi.waitFor(() => expect(sheet.style.translate).toBe(''));
  await drag(250, 600);
  expect(pushedAway).toHaveBeenCalledOnce();
});

test('content that is scrolled scrolls back first', async () => {
  await drag(450, 250);
  await vi.waitFor(() => expect(scroller.scrollTop).toBeGreaterThan(100));
  await drag(250, 600);
  expect(pushedAway).not.toHaveBeenCalled();
  // Back at the top, the same 350 px pull the sheet instead of the content.
  scroller.scrollTop = 0;
  await drag(250, 600);
  expect(pushedAway).toHaveBeenCalledOnce();
});

test('a view that follows the finger itself keeps it', async () => {
  await drag(520, 590);
  await drag(510, 700);
  expect(pushedAway).not.toHaveBeenCalled();
});
