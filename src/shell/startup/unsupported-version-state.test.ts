/*
 * Checks that the steps of `UnsupportedVersionState` shut each other out: while one waits for the
 * host, further taps are dropped.
 */
import { signal } from '@preact/signals';
import { expect, test } from 'vitest';
import { testClient } from '../../net/test-client.ts';
import { deferred } from '../../platform/test-dependencies.ts';
import type { AppStage } from '../app-controller.ts';
import { UnsupportedVersionState } from './unsupported-version-state.ts';

test('while the host takes its time, a second tap opens no second download page', async () => {
  const { client: api, phone } = await testClient();
  const { deps } = phone;
  // Holds back the host's answer, so that the second and third tap meet a step that is still under
  // way.
  const answer = deferred<boolean>();
  const opened: string[] = [];
  const state = new UnsupportedVersionState({
    api,
    config: signal(undefined),
    deps: { ...deps, updateService: { ...deps.updateService, hasNewBuild: () => answer.promise } },
    openUpdateDownloadUrl: () => void opened.push('download'),
    stage: signal<AppStage>('updateRequired'),
    start: async () => void opened.push('check'),
  });
  const taps = [state.download(), state.download(), state.checkAgain()];
  expect(state.doing.value).toBe('download');
  // With false there is no newer build to take, so the first tap goes on to the download address.
  // Had another tap been queued, `opened` would hold more than one entry.
  answer.resolve(false);
  await Promise.all(taps);
  expect([opened, state.doing.value]).toEqual([['download'], undefined]);
});
