/*
 * Checks that an unanswered question to the host leaves the update open for another try, and that
 * only a clear no ends it.
 */
import { expect, test } from 'vitest';
import type { AppScope } from '../app-scope.ts';
import { parseStartupConfig } from '../net/startup-config.ts';
import { testApp } from '../test-app.ts';
import { UpdateChoiceState } from './update-choice-state.ts';

test('a host that does not answer is not taken for one without the newer version', async () => {
  const { app } = await testApp();
  // `load` takes the first answer, undefined for a silent host; the tap takes the second.
  const answers = [undefined, false];
  const updateService = { ...app.deps.updateService, hasNewBuild: async () => answers.shift() };
  const scope = { ...app, deps: { ...app.deps, updateService } } as AppScope;
  const choice = new UpdateChoiceState(scope, parseStartupConfig({ latest_version: '1.01.12' }));
  await choice.load();
  expect([choice.notice.value, choice.canBegin.value]).toEqual(['网络连接失败，请检查网络后重试。', true]);
  // The tap asks once more.
  await choice.begin();
  // The host has no newer build and the config names only a version, so nothing is left to begin.
  expect([choice.notice.value, choice.canBegin.value]).toEqual([
    expect.stringContaining('下载地址暂未提供'),
    false,
  ]);
});
