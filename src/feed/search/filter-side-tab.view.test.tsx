/*
 * Checks in a browser that a drag from the screen's left edge moves just one of two drawers, the
 * filter panel or the app's own. Both states live outside the rendered screen, and each drag
 * starts from what the step before it left, so the order of steps matters.
 */
import { signal } from '@preact/signals';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { SideDrawer } from '../../ui/layers/side-drawer.tsx';
import { dragFinger, showView } from '../../ui/test-view.ts';
import { FilterDrawer } from '../tag-filter/filter-drawer.tsx';
import { FilterDrawerState } from '../tag-filter/filter-drawer-state.ts';
import { FilterSideTab } from './filter-side-tab.tsx';

/** After each opening and closing the screen ignores touches for a moment. */
const takesTouches = () => vi.waitUntil(() => !document.querySelector('[class*="shield"]'));

test('a finger on the tab pulls in the panel alone; beside it, the drawer of the app', async () => {
  const drawer = new FilterDrawerState();
  const isAppDrawerOpen = signal(false);
  const setAppDrawer = (open: boolean) => {
    isAppDrawerOpen.value = open;
  };
  const Screen = () => (
    <div style="position: fixed; inset: 0">
      <FilterSideTab drawer={drawer} count={2} />
      <FilterDrawer drawer={drawer}>标签</FilterDrawer>
      <SideDrawer open={isAppDrawerOpen.value} onChange={setAppDrawer} label="菜单">
        菜单
      </SideDrawer>
    </div>
  );
  showView(<Screen />);
  const tab = page.getByTestId('filter-open').element().getBoundingClientRect();
  const middle = tab.y + tab.height / 2;
  // Starts 10 px from the left edge at the tab's height, where both drawers could take the touch.
  await dragFinger([10, middle], [250, middle]);
  expect([drawer.isOpen.value, isAppDrawerOpen.value]).toEqual([true, false]);
  await takesTouches();
  // While the panel is open, the screen's edge pulls out no other drawer.
  await dragFinger([10, 100], [250, 100]);
  expect(isAppDrawerOpen.value).toBe(false);

  await page.getByTestId('filter-dim').click({ position: { x: 400, y: 300 } });
  await expect.element(page.getByTestId('filter-drawer')).not.toBeInTheDocument();
  await takesTouches();
  // The same drag left the app's drawer shut before; now that the panel is gone, it opens it.
  await dragFinger([10, 100], [250, 100]);
  expect([drawer.isOpen.value, isAppDrawerOpen.value]).toEqual([false, true]);
});
