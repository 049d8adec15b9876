/*
 * Drags the drawer part of the way in, lets go and checks on which side it settles.
 */
import { expect, test } from 'vitest';
import { FilterDrawerState } from './filter-drawer-state.ts';

// At exactly 0.6 px/ms the distance decides, and 150 / 300 is just enough to open.
test.each([
  [120, undefined, false],
  [120, 0.8, true],
  [150, 0.6, true],
  [290, -0.8, false],
])('pulled in by %i of 300 px and let go at %s px/ms it is open: %s', (way, velocity, isOpen) => {
  const drawer = new FilterDrawerState();
  drawer.dragFilterPanel(way, 300);
  // The drawer isn't open, but a finger still holds it, so this must not unmount it.
  drawer.leave();
  expect([drawer.progress.value, drawer.isMounted.value]).toEqual([way / 300, true]);
  drawer.endFilterPanelDrag(velocity);
  expect([drawer.isOpen.value, drawer.progress.value]).toEqual([isOpen, undefined]);
  drawer.leave();
  expect(drawer.isMounted.value).toBe(isOpen);
});
