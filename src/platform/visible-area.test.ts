import { expect, test } from 'vitest';
import { hiddenEdges } from './visible-area.ts';

test.each([
  ['nothing covers the page', { height: 800, offsetTop: 0, scale: 1 }, { top: 0, bottom: 0 }],
  ['the keyboard is open', { height: 500, offsetTop: 0, scale: 1 }, { top: 0, bottom: 300 }],
  ['the browser moved up to the field', { height: 500, offsetTop: 120, scale: 1 }, { top: 120, bottom: 180 }],
  ['the browser shows its address bar', { height: 744, offsetTop: 0, scale: 1 }, { top: 0, bottom: 0 }],
  ['the user has zoomed in', { height: 400, offsetTop: 50, scale: 2 }, { top: 0, bottom: 0 }],
])('%s', (_, viewport, edges) => {
  expect(hiddenEdges(800, viewport)).toEqual(edges);
});
