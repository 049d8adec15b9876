import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { showView } from '../layers/show-view.ts';
import { lazyView } from './lazy-view.tsx';

test('a view whose code arrives just after its first drawing is shown', async () => {
  const View = lazyView(async () => () => <p>Here</p>);
  void View.preload();
  showView(<View />);
  await expect.element(page.getByText('Here')).toBeVisible();
});
