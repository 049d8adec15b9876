/*
 * Checks followLongPress with a simulated finger: when the press counts, and what becomes of the
 * click that lifting the finger makes. Handlers write to a list in the order in which they are
 * called, so a press that also taps would show as an extra entry.
 */
import { expect, test } from 'vitest';
import { dragFinger, showView } from '../test-view.ts';
import { followLongPress } from './long-press.ts';

test('a finger that rests presses long, and does not tap as well', async () => {
  const heard: string[] = [];
  const view = showView(
    <div style={{ height: '300px', overflow: 'auto' }}>
      <button type="button" style={{ height: '900px', width: '200px' }} onClick={() => heard.push('tap')}>
        …
      </button>
    </div>,
  );
  followLongPress(view.querySelector('button')!, () => heard.push('long'));
  await dragFinger([50, 100], [50, 100]);
  await expect.poll(() => heard).toEqual(['tap']);
  await dragFinger([50, 100], [50, 100], 700);
  // Moving 100 px goes beyond the slop of 10 px, which cancels the timer, so neither a press nor a
  // tap is added.
  await dragFinger([50, 200], [50, 100], 700);
  expect(heard).toEqual(['tap', 'long']);
});

test('lifting the finger does not tap on what the long press has opened there', async () => {
  const heard: string[] = [];
  const view = showView(<div style={{ height: '300px' }}>…</div>);
  // This runs while the finger is still down, so the menu covers the place where it is lifted.
  followLongPress(view, () => {
    const menu = document.createElement('button');
    menu.style.cssText = 'position: fixed; inset: 0';
    menu.addEventListener('click', () => heard.push('tap'));
    view.append(menu);
  });
  await dragFinger([50, 100], [50, 100], 700);
  await expect.poll(() => view.querySelector('button')).toBeTruthy();
  expect(heard).toEqual([]);
  // Only one click is dropped, and a new touch ends the dropping too: this tap must reach the
  // menu.
  await dragFinger([50, 100], [50, 100]);
  await expect.poll(() => heard).toEqual(['tap']);
});
