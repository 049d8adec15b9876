/*
 * Calls `takeNewBuild` with a stubbed update service and counts how often it loads a build. One
 * test goes through the real dialog, first declining and then agreeing; the other closes the
 * screen while the host's answer is still open.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { deferred, TestPhone } from '../platform/test-dependencies.ts';
import { LayerHost } from '../ui/layers/layers.tsx';
import { showView } from '../ui/test-view.ts';
import { takeNewBuild } from './take-new-build.ts';

test('what would be lost is asked about before the app loads its newer build', async () => {
  // The dialog and the message need a host on the page to appear in.
  showView(<LayerHost>.</LayerHost>);
  const { deps } = new TestPhone();
  // False stands for a load that failed, which leads to the message at the end.
  const loadNewBuild = vi.fn(async () => false);
  const phone = {
    updateService: { ...deps.updateService, hasNewBuild: async () => true, loadNewBuild },
    unfinishedWork: { ...deps.unfinishedWork, losses: ['上传会中断。', '修的图会丢失。'] },
  };
  const take = () => takeNewBuild(phone, new AbortController().signal);
  const refused = take();
  await expect.element(page.getByText('修的图会丢失。')).toBeVisible();
  await page.getByRole('button', { name: '先不更新' }).click();
  // Declining also gives true, so only the call count shows that nothing was loaded.
  expect([await refused, loadNewBuild.mock.calls.length]).toEqual([true, 0]);

  const agreed = take();
  // The first dialog may still be fading out.
  await page.getByRole('button', { name: '现在更新' }).last().click();
  await agreed;
  expect(loadNewBuild).toHaveBeenCalledTimes(1);
  await expect.element(page.getByText('网络连接失败')).toBeVisible();
});

test.each([true, false])(
  'whoever has left the screen before the host has answered goes on undisturbed: %s',
  async (hasNewBuild) => {
    const { deps } = new TestPhone();
    const answer = deferred<boolean>();
    const loadNewBuild = vi.fn(async () => true);
    const updateService = { ...deps.updateService, hasNewBuild: () => answer.promise, loadNewBuild };
    const screen = new AbortController();
    const taking = takeNewBuild({ ...deps, updateService }, screen.signal);
    // The order matters: the screen closes first, then the answer arrives.
    screen.abort();
    answer.resolve(hasNewBuild);
    // True even for the answer false, as the closed screen is looked at before the answer.
    expect([await taking, loadNewBuild.mock.calls.length]).toEqual([true, 0]);
  },
);
