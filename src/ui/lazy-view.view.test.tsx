/*
 * Mounts a lazy view while its code is still on the way.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { lazyView } from './lazy-view.tsx';
import { showView } from './show-view.ts';

test('a view whose code arrives just after its first drawing is shown', async () => {
  const View = lazyView(async () => () => <p>Here</p>);
  // Not awaited, so the first drawing finds no code yet.
  void View.preload();
  showView(<View />);
  await expect.element(page.getByText('Here')).toBeVisible();
});
