/*
 * Covers lazy views whose code arrives late or never, with unsaved work at stake in the second
 * case.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { LayerHost, useUnsavedWork } from '../layers/layers.tsx';
import { showView } from '../test-view.ts';
import { lazyView } from './lazy-view.tsx';

test('a view whose code arrives just after its first drawing is shown', async () => {
  const View = lazyView(async () => () => <p>Here</p>);
  // The load is still pending at the first render, so only the later state change draws the view.
  void View.preload();
  showView(<View />);
  await expect.element(page.getByText('Here')).toBeVisible();
});

test('a file missing after an update costs nobody their unsaved words', async () => {
  const startPage = '<script id="tavlo-host"></script><script src="newer.js"></script>';
  vi.spyOn(window, 'fetch').mockImplementation(async () => new Response(startPage));
  const Missing = lazyView(() => Promise.reject(new Error('404')));
  const isUnsaved = () => true;
  function Form() {
    useUnsavedWork(isUnsaved);
    return <Missing />;
  }
  showView(
    <LayerHost>
      <Form />
    </LayerHost>,
  );
  // The load fails again, so unsaved work brings up the question; declining it restores the state
  // before the retry, 'outdated'.
  await page.getByRole('button', { name: '重新加载' }).click();
  await page.getByRole('button', { name: '继续填写' }).click();
  await expect.element(page.getByText('有新版本')).toBeVisible();
});
