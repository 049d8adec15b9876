/*
 * Renders the settings page in a real browser over canned replies and checks what the user reads
 * in its rows. Each test calls openSettings, which mounts the page with an app scope and a layer
 * host, and then moves about with open and back. The row helper waits for the content, since the
 * replies arrive after the page is first shown.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { type AppScope, AppScopeContext } from '../../app-scope.ts';
import { layers } from '../../ui/layers/layer-stack.ts';
import { LayerHost } from '../../ui/layers/layers.tsx';
import { showView } from '../../ui/test-view.ts';
import { SettingsPage } from './settings-page.tsx';
import { testSettingsApp } from './test-app.ts';

/**
 * The values cover the edges of the wording. The regions lose their endings, so 苏州市 becomes 苏州,
 * but a name that is nothing except 市 stays whole; and drone, an identity without a label of its
 * own, is shown as it came.
 */
const replies: Record<string, object> = {
  '/api/user/settings': { settings: { gender: 'other', bio: '', identities: ['model', 'drone'] } },
  '/api/user/handle': { handle: 'linxia' },
  '/api/settings/active-regions': {
    regions: [{ name: '苏州市' }, { name: '香港特别行政区' }, { name: '市' }],
  },
  '/api/account/consents': { texts: { training_label: '允许训练', training_hint: '只训练标签。' } },
  '/api/account/upload-settings': { texts: { watermark_id: '' } },
};

async function openSettings() {
  // The layer stack is shared by the whole module, so an editor left open by one test would
  // otherwise lie over the page of the next.
  onTestFinished(() => layers.closeAll());
  // A path without an entry in replies is answered with ok alone, which the page has to accept as
  // a record with nothing set.
  const { app } = await testSettingsApp(({ url }) => ({ json: { ok: true, ...replies[url.pathname] } }));
  const onClose = vi.fn();
  const shell = {
    takeNewBuild: vi.fn(async () => false),
    reloadConfig: vi.fn(),
    showUpdateSheet: vi.fn(),
    openLegalDocument: vi.fn(),
    navSettings: null,
    onClose,
  };
  showView(
    <AppScopeContext.Provider value={app as unknown as AppScope}>
      <LayerHost>
        <SettingsPage {...shell} />
      </LayerHost>
    </AppScopeContext.Provider>,
  );
  return { onClose };
}

const open = (view: string) => userEvent.click(page.getByTestId(`settings-tab-${view}`));
const back = () => userEvent.click(page.getByTestId('settings-back'));
/**
 * This returns an expectation that has not been checked yet; expect.element repeats the matcher
 * until it holds or time runs out, so callers must await it.
 */
const row = (id: string) => expect.element(page.getByTestId(id));

test('the profile says what is set and what is not, and an editor opens over it', async () => {
  await openSettings();
  await open('profile');
  await row('set-nickname').toHaveTextContent('昵称林夏');
  await row('set-bio').toHaveTextContent('简介未填写');
  await row('set-gender').toHaveTextContent('性别未设置');
  await row('set-identities').toHaveTextContent('身份模特、drone');
  await row('set-regions').toHaveTextContent('苏州 · 香港 · 市');
  await userEvent.click(page.getByTestId('set-nickname'));
  await expect.element(page.getByTestId('edit-text')).toHaveFocus();
  await expect.element(page.getByTestId('edit-text')).toHaveValue('林夏');
});

test('only what the service offers is there, in its own words or else in ours', async () => {
  const { onClose } = await openSettings();
  await open('privacy');
  await row('set-training').toHaveTextContent('允许训练已关闭');
  await expect.element(page.getByText('只训练标签。')).toBeVisible();
  // elements() looks once and does not wait. The check means something because the training row,
  // which comes from the same reply, was awaited above.
  expect(page.getByTestId('set-overseas').elements()).toEqual([]);
  await back();
  await open('upload');
  await row('set-upload-wm-id').toHaveTextContent('ID');
  expect(page.getByTestId('set-upload-location-link').elements()).toEqual([]);
  await back();
  await userEvent.click(page.getByTestId('settings-help'));
  // The help row leaves the settings by the same onClose as back does, only with a route to go on
  // to.
  expect(onClose).toHaveBeenCalledWith({ route: '/about', changed: false, profileChanged: false });
});
