/*
 * Feeds made-up page and viewport sizes to `visibleArea`, with no browser, to pin down when a
 * keyboard counts as open and what it hides.
 */
import { expect, test } from 'vitest';
import { visibleArea } from './visible-area.ts';

const seen = (height: number, offsetTop = 0, scale = 1) => ({ height, offsetTop, scale });
const closed = { top: 0, bottom: 0, isKeyboardOpen: false };

// Moved to the field, 800 - 500 - 120 leaves 180 hidden below. A page that shrank to 500 hides
// nothing, yet 800 - 500 is over 100 and means a keyboard; 800 - 744 = 56 doesn't.
test.each([
  ['no keyboard', 800, true, seen(800), closed],
  ['the keyboard covers the page', 800, true, seen(500), { top: 0, bottom: 300, isKeyboardOpen: true }],
  [
    'the browser moved to the field',
    800,
    true,
    seen(500, 120),
    { top: 120, bottom: 180, isKeyboardOpen: true },
  ],
  ['the browser made the page smaller', 500, true, seen(500), { top: 0, bottom: 0, isKeyboardOpen: true }],
  ['only the address bar came', 744, true, seen(744), closed],
  ['another app shares the screen', 400, false, seen(400), closed],
  ['the user has zoomed in', 800, true, seen(400, 50, 2), closed],
])('%s', (_, pageHeight, isEditing, viewport, area) => {
  expect(visibleArea({ pageHeight, heightAtRest: 800, isEditing, viewport })).toEqual(area);
});
