import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { TestPhone } from '../platform/test-dependencies.ts';
import { LayerHost } from '../ui/layers/layers.tsx';
import { showView } from '../ui/layers/show-view.ts';
import { takeNewBuild } from './take-new-build.ts';

test('running uploads are asked about before the app loads its newer build', async () => {
  showView(<LayerHost>.</LayerHost>);
  const { deps } = new TestPhone();
  const loadNewBuild = vi.fn(async () => false);
  const askBeforeLeaving = vi.fn();
  const take = () =>
    takeNewBuild({
      updateService: { ...deps.updateService, hasNewBuild: async () => true, loadNewBuild },
      unfinishedWork: { ...deps.unfinishedWork, askBeforeLeaving, asksBeforeLeaving: true },
    });
  const refused = take();
  await page.getByRole('button', { name: '先不更新' }).click();
  expect([await refused, loadNewBuild.mock.calls.length]).toEqual([true, 0]);

  const agreed = take();
  // The first question may still be on its way out.
  await page.getByRole('button', { name: '现在更新' }).last().click();
  await agreed;
  // The host was out of reach: the uploads go on, and whoever leaves is asked again.
  expect(loadNewBuild).toHaveBeenCalledTimes(1);
  expect(askBeforeLeaving.mock.calls).toEqual([[false], [true]]);
  await expect.element(page.getByText('网络连接失败')).toBeVisible();
});
