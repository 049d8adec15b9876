/*
 * Tests AppShellState without drawing it, by reading the layer stack and the account after links,
 * routes and returns to the app. openShell signs a user in and starts the controller, but leaves
 * shell.start to the tests that need links or returns to reach the shell.
 */
import { signal } from '@preact/signals';
import { expect, onTestFinished, test } from 'vitest';
import { storedForm } from '../net/session-tokens.ts';
import { testTokens } from '../net/test-client.ts';
import { TestPhone } from '../platform/test-dependencies.ts';
import { layers } from '../ui/layers/layer-stack.ts';
import { AppController } from './app-controller.ts';
import { AppShellState } from './app-shell-state.ts';
import type { ShellWebPage } from './navigation/shell-web-page.ts';

const webPage = {
  state: signal({ isLoading: false, isArriving: false, hasLoaded: true }),
  position: 0,
  load() {},
  close() {},
} as Partial<ShellWebPage> as ShellWebPage;

/**
 * The answer holds `user` itself, so a test that changes the object changes what the service says
 * from then on.
 */
async function openShell(user = { display_name: '' }) {
  const phone = new TestPhone(() => ({
    json: {
      ok: true,
      features: { native_settings: true, native_detail: true, native_miniapps: true },
      uid: 1,
      user,
    },
  }));
  phone.storage.values.set('privacy_consent_v1', '1');
  phone.storage.values.set('app_tokens_production', storedForm(testTokens(phone, 'first')));
  const controller = new AppController(phone.deps);
  await controller.start();
  onTestFinished(() => layers.closeAll());
  return Object.assign(new AppShellState(controller, () => webPage), { phone });
}

/**
 * Layers on their way out are still in the stack, so they are left out here.
 */
const openLayers = () => layers.layers.filter(({ leaving }) => !leaving).map(({ id }) => id);

test('the settings open over what leads to them, and in the place of those that lie under it already', async () => {
  const shell = await openShell();
  const openPage = () => {
    void layers.open('page', () => 'card editor');
    return openLayers().at(-1);
  };
  const first = openPage();
  shell.openRoute('/settings?section=profile');
  const [under, settings] = openLayers();
  expect([under, settings]).toEqual([first, expect.any(Number)]);
  // A link from outside leads to the editor once more.
  openPage();
  shell.openRoute('/settings?section=profile');
  // Ids count up by one: if the settings had 2, the second editor got 3 and the new settings 4,
  // the only layer left.
  expect(openLayers()).toEqual([settings! + 2]);
});

test.each(['artwork/7', `plan/${'a'.repeat(40)}`])(
  'a link from outside opens over the form in which somebody writes: %s',
  async (path) => {
    const shell = await openShell();
    onTestFinished(() => shell.close());
    shell.start();
    void layers.open('page', () => 'a work’s tags');
    void layers.open('sheet', () => 'a new to-do');
    const forms = openLayers();
    shell.controller.handleIncomingLink(`https://www.tavlo.test/${path}`);
    // Both forms stay in their order, and one new layer lies on top.
    expect(openLayers()).toEqual([...forms, expect.any(Number)]);
  },
);

test('who comes back to the app sees the name that another phone has given the account', async () => {
  const user = { display_name: '林夏' };
  const shell = await openShell(user);
  onTestFinished(() => shell.close());
  shell.start();
  const { account } = shell.controller.accounts;
  await expect.poll(() => account.value?.displayName).toBe('林夏');
  const told: unknown[] = [];
  // Calls back at once with the present name, which gives the first entry.
  account.subscribe((now) => told.push(now?.displayName));
  const comeBack = () => {
    for (const resumed of shell.phone.resumed) resumed();
  };
  comeBack();
  // This return finds the name unchanged and must add no entry; it is waited for before the name
  // changes.
  await shell.controller.accounts.follow();
  user.display_name = '林秋';
  comeBack();
  await expect.poll(() => told).toEqual(['林夏', '林秋']);
});
