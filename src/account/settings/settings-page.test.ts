/*
 * Drives the state of the settings page without its screen, against a service that each test
 * writes as a function from request to answer. The page acts on the app that testSettingsApp
 * builds, which also records the requests, so a test can compare both what the signals show and
 * what was sent. A deferred answer holds requests open, which fixes the order of saving, reading,
 * closing and signing in. Snack messages land in one array that outlives a test, so a test that
 * compares them empties it first.
 */
import { expect, test, vi } from 'vitest';
import { testTokens } from '../../net/test-client.ts';
import { deferred, type TestAnswer, type TestService } from '../../platform/test-dependencies.ts';
import type { SettingsView } from './settings-frame-state.ts';
import { SettingsPageState } from './settings-page-state.ts';
import { refused, testSettingsApp } from './test-app.ts';

/**
 * Vitest moves vi.mock above the imports, and vi.hoisted moves the array along with it, so that it
 * exists before the mocked module is put to use.
 */
const said = vi.hoisted(() => [] as string[]);
vi.mock('../../ui/layers/messages.tsx', () => ({ showSnackMessage: (text: string) => void said.push(text) }));

/**
 * The third argument is the view that the page starts at; left out, it starts at the home view.
 * What testSettingsApp returns is passed on, so that a test can take the phone, the tokens or the
 * list of changes from the same call.
 */
async function settingsPage(service: TestService, first?: SettingsView) {
  const test = await testSettingsApp(service);
  const onClose = vi.fn();
  const page = new SettingsPageState(test.app, onClose, first);
  return { ...test, page, onClose };
}

/**
 * A reply with the notifications alone. Tests that are not about reading use it as an answer to
 * every request, so the page has to cope with replies that lack the field it asked for.
 */
const notifications = (changes = {}) => ({ json: { ok: true, settings: { notifications: changes } } });

test('back walks through the views and on the home leaves with what was changed', async () => {
  const { page, onClose } = await settingsPage(() => notifications());
  page.openView('display');
  page.openView('nav');
  // The views form a stack: home, display, nav. The first back uncovers display and the second
  // uncovers home; a third one has no view left to uncover, so it closes the page and hands over
  // the result.
  page.goBack();
  expect(page.currentView.value).toBe('display');
  page.goBack();
  await page.updateDisplayName('林夏天');
  expect(page.displayName.value).toBe('林夏天');
  await page.saveSettings('bio', { bio: '' }, '');
  page.goBack();
  expect(onClose).toHaveBeenCalledWith({ changed: true, profileChanged: true, route: undefined });
});

test('a name that was changed here gives way to one that another phone has set since', async () => {
  const { app, page } = await settingsPage(() => notifications());
  await page.updateDisplayName('林夏天');
  // The account gets a new object with another name, as it would after news from elsewhere. The
  // name saved on this page covers the account's name only until the account itself changes.
  app.account.value = { ...app.account.peek()!, displayName: '林秋天' };
  expect(page.displayName.value).toBe('林秋天');
});

test('back leads out of the view that the settings were opened at', async () => {
  const { page, onClose } = await settingsPage(() => notifications(), 'profile');
  page.openView('display');
  page.goBack();
  // The empty list of calls shows that the first back stayed inside the settings. The second one
  // closes them from profile, without passing through a home view that the user never saw.
  expect([page.currentView.value, onClose.mock.calls]).toEqual(['profile', []]);
  page.goBack();
  expect(onClose).toHaveBeenCalledOnce();
});

test('a load that fails leaves the others, and is tried again with the next view', async () => {
  let isDown = true;
  // Only the handle's address is refused, and only while isDown holds; the other loads get an
  // answer that says nothing of their own fields.
  const { page, phone } = await settingsPage(({ url }) =>
    isDown && url.pathname === '/api/user/handle'
      ? refused('busy', '识别码没有读到。', 503)
      : { json: { ok: true, handle: 'linxia' } },
  );
  await page.loadAll();
  expect([page.errorText.value, page.isIncomplete.value, page.handleStatus.value]).toEqual([
    '识别码没有读到。',
    true,
    undefined,
  ]);
  // The answer did not mention favorites at all, so this also fixes the default: without word from
  // the service they are shown as private.
  expect(page.profileSettings.value?.favoritesPrivate).toBe(true);
  isDown = false;
  page.openView('profile');
  await expect.poll(() => page.handleStatus.value?.handle).toBe('linxia');
  // loadAll sends six requests and opening the profile sends one more, which makes seven. Had the
  // next view repeated the loads that worked, the count would be higher.
  expect([page.errorText.value, page.isIncomplete.value, phone.requests.length]).toEqual(['', false, 7]);
});

test('who has left the settings hears of a switch that was not saved, but not of what could not be read', async () => {
  said.length = 0;
  const answer = deferred<TestAnswer>();
  // Every request waits for the same promise, so the switch and the loads are all still open when
  // the page closes and then fail together.
  const { page, phone } = await settingsPage(() => answer.promise);
  const asked = [page.setConsent('training', false), page.loadAll()];
  // Seven are one consent and six loads. Closing before all of them are on their way would leave
  // some of them out of the test.
  await vi.waitFor(() => expect(phone.requests).toHaveLength(7));
  page.close();
  answer.resolve({ fault: 'socket' });
  await Promise.all(asked);
  // Seven requests failed but one message is said: a lost change matters to someone who has left,
  // a lost read does not.
  expect(said).toEqual(['网络连接失败，请检查网络后重试。']);
});

test('who comes back to the settings sees what another phone has set; without an answer all stays', async () => {
  let handle = 'linxia';
  // An empty handle stands for a service that cannot be reached, so the loop can switch between an
  // answer and a broken connection with one variable.
  const { page } = await settingsPage(() => (handle ? { json: { ok: true, handle } } : { fault: 'socket' }));
  await page.loadAll();
  // The rows build on each other. The first brings the new handle in, and the second, which gets
  // no answer, must still show it and raise no error text.
  for (const [now, shown] of [
    ['jiuhao', 'jiuhao'],
    ['', 'jiuhao'],
  ] as const) {
    handle = now;
    await page.comeBack();
    expect([page.handleStatus.value?.handle, page.errorText.value]).toEqual([shown, '']);
  }
});

test('six loads that are refused for the same reason offer a way on once', async () => {
  const gated = await settingsPage(() => refused('consent_required', '协议有更新。', 403));
  await gated.page.loadAll();
  // Six refusals with the same code reach the app's recovery once, so the user is not asked the
  // same question six times in a row.
  expect([gated.recovered, gated.page.errorText.value]).toEqual([['consent_required'], '协议有更新。']);
});

test('who says no to the way on is asked again by a tap, not by what the page tries itself', async () => {
  const { page, recovered } = await settingsPage(() => refused('consent_required', '协议有更新。', 403));
  await page.loadAll();
  // The argument tells whether the user tapped. An automatic retry is refused again but leaves the
  // count at one; the tapped retry makes it two, and a switch, which is the user's own act too,
  // makes it three.
  page.retry(false);
  await expect.poll(() => page.errorText.value).toBe('协议有更新。');
  expect(recovered).toHaveLength(1);
  page.retry(true);
  await expect.poll(() => recovered.length).toBe(2);
  await page.setConsent('training', true);
  expect(recovered).toHaveLength(3);
});

test('a handle whose saving was never answered counts as changed when it is sent again', async () => {
  let handle = 'jiuhao2026';
  // The service refuses every PUT, so only the handle that a GET returns can tell a change that
  // went through earlier from one that did not.
  const { page, onClose } = await settingsPage(({ method }) =>
    method === 'PUT' ? refused('handle_too_soon', '每个月只能改一次。', 409) : { json: { ok: true, handle } },
  );
  // This resolves in spite of the refusal, because the service already holds the very handle that
  // was sent. The next call gets the same refusal, but the service then holds linxia, so it
  // rejects and linxia is shown.
  await page.changeHandle('jiuhao2026');
  handle = 'linxia';
  await expect(page.changeHandle('jiuhao2027')).rejects.toThrow('每个月只能改一次。');
  expect(page.handleStatus.value?.handle).toBe('linxia');
  page.goBack();
  expect(onClose).toHaveBeenCalledWith({ changed: true, profileChanged: true, route: undefined });
});

test('a change whose reply leaves the record out is done, also when nothing can be read after it', async () => {
  let isDown = false;
  const { page } = await settingsPage(({ method }) => {
    // Changes are confirmed without the new record, so the page has to put what it sent into what
    // it has.
    if (method !== 'GET') return { json: { ok: true } };
    return isDown ? { fault: 'socket' } : notifications({ follows: false });
  });
  // The records must be loaded before the service goes down: the follows switch checked below
  // comes from this read and has to survive the merge with the engagement switch.
  await page.loadAll();
  isDown = true;
  said.length = 0;
  const city = { code: '330100', name: '杭州市', shortName: '杭州', parentName: '浙江省' };
  await page.changeHandle('jiuhao2026');
  await page.saveRegions([city], true);
  await page.updateProfile({ bio: '拍胶片', notifications: { engagement: false } });
  await page.setConsent('overseas', true);
  await page.saveUploadSetting({ watermark: 'id' });
  expect(page.handleStatus.value?.handle).toBe('jiuhao2026');
  expect(page.regionSettings.value).toMatchObject({ regions: [city], isPublic: true });
  expect(page.profileSettings.value).toMatchObject({
    bio: '拍胶片',
    notifications: { follows: false, engagement: false },
    favoritesPrivate: true,
  });
  expect(page.privacyGrants.value).toMatchObject({ overseasGranted: true, trainingGranted: false });
  expect(page.uploadPreferences.value?.settings.watermark).toBe('id');
  // No error text may remain, since the changes themselves went through and only the reading after
  // them could fail.
  expect([said, page.errorText.value]).toEqual([['已保存。', '已保存'], '']);
});

test('a switch is saved while a read stands still, whose late answer does not undo it', async () => {
  const granted = { training_granted: false, overseas_granted: false, photo_location_granted: false };
  const late = deferred<void>();
  let isSlow = false;
  const { page, changes } = await settingsPage(async ({ method, url }) => {
    // The answer is put together before the wait, so a read that started early carries the old
    // values, all false, even though it arrives after both switches were saved. Building it after
    // the wait would make the test pass for the wrong reason.
    const answer = { json: { ok: true, ...granted } };
    if (method === 'GET' && isSlow) await late.promise;
    if (method === 'GET') return answer;
    Object.assign(granted, {
      [url.pathname.includes('training') ? 'training_granted' : 'overseas_granted']: true,
    });
    return { json: { ok: true } };
  });
  await page.loadAll();
  isSlow = true;
  const back = page.comeBack();
  const saves = [page.setConsent('training', true), page.setConsent('overseas', true)];
  // Both changes reach the service while the read still hangs, which shows that saving does not
  // queue behind reading.
  await expect.poll(() => changes().length).toBe(2);
  late.resolve();
  await Promise.all([back, ...saves]);
  expect(page.privacyGrants.value).toMatchObject({ trainingGranted: true, overseasGranted: true });
});

test('the other devices count as signed out, also when their list cannot be read after it', async () => {
  // Device 1 is the one in use. Once the others are signed out it must be the only one left,
  // worked out from the list already held, since reading a new one fails.
  const devices = [{ device_id: 1, is_current: true }, { device_id: 2 }];
  let isDown = false;
  const { page } = await settingsPage(({ method }) =>
    method === 'GET' && isDown ? { fault: 'socket' } : { json: { ok: true, devices, count: 1 } },
  );
  page.openView('account');
  await expect.poll(() => page.devices.value?.length).toBe(2);
  isDown = true;
  said.length = 0;
  await page.signOutOtherDevices();
  expect([said, page.errorText.value]).toEqual([['已退出其他 1 台设备'], '']);
  expect(page.devices.value?.map(({ id }) => id)).toEqual([1]);
});

test('two switches saved at once both stay as chosen, and one that is refused goes back', async () => {
  const saved: Record<string, boolean> = {};
  const first = deferred<void>();
  const { page, changes } = await settingsPage(async ({ method, json }): Promise<TestAnswer> => {
    if (method === 'PATCH') {
      const change = (json as { notifications: Record<string, boolean> }).notifications;
      if ('announcements' in change) return refused('busy', '没有保存。', 503);
      Object.assign(saved, change);
      // The copy holds what was saved when this request came in. The reply to follows is then held
      // back, so it may know nothing of a switch saved after it and must not reset that one.
      const reply = notifications({ ...saved });
      if ('follows' in change) await first.promise;
      return reply;
    }
    return notifications();
  });
  await page.loadAll();
  const turnOff = (kind: string) =>
    page.saveSettings(`notify-${kind}`, { notifications: { [kind]: false } }, false);
  // The same switch is turned off twice on purpose. The second call is dropped while the first
  // runs, so three calls make two entries in running and two PATCH requests.
  const saves = [turnOff('follows'), turnOff('follows'), turnOff('engagement')];
  // Running maps the key of each control to the value it is being set to, which is the third
  // argument of saveSettings.
  expect([...page.running.value]).toEqual([
    ['notify-follows', false],
    ['notify-engagement', false],
  ]);
  first.resolve();
  await Promise.all(saves);
  expect(page.profileSettings.value?.notifications).toEqual({ follows: false, engagement: false });
  expect(changes()).toEqual([
    ['PATCH /api/user/settings', { notifications: { follows: false } }],
    ['PATCH /api/user/settings', { notifications: { engagement: false } }],
  ]);
  await turnOff('announcements');
  // The refused switch leaves no trace in the record, and its control is free again. The error
  // text stays until the next save, which clears it.
  expect(page.profileSettings.value?.notifications).not.toHaveProperty('announcements');
  expect([page.errorText.value, page.running.value.size]).toEqual(['没有保存。', 0]);
  await turnOff('follows');
  expect(page.errorText.value).toBe('');
});

test.each<[string, TestAnswer]>([
  ['was lost', { fault: 'socket' }],
  ['says nothing of it', { json: { ok: true } }],
])('a switch whose answer %s shows what the service holds', async (_, answer) => {
  let isGranted = false;
  const { page } = await settingsPage(({ method, url }) => {
    const isChange = method === 'POST' && url.pathname.endsWith('training-consent');
    // The service takes the change before its answer is chosen, so it holds the consent even in
    // the case where the answer gets lost. The page can learn that only by reading again.
    if (isChange) isGranted = true;
    return isChange ? answer : { json: { ok: true, training_granted: isGranted } };
  });
  await page.loadAll();
  await page.setConsent('training', true);
  await expect.poll(() => page.privacyGrants.value?.trainingGranted).toBe(true);
});

test('a failure that nobody expected frees the control and says so', async () => {
  const { page } = await settingsPage(() => notifications());
  // saveOnce still rejects with the original error after it has freed the control and set a
  // general text, so the failure is not hidden from the caller.
  const save = page.saveOnce('x', true, () => Promise.reject(new Error('storage is full')));
  await expect(save).rejects.toThrow('storage is full');
  expect([page.running.value.size, page.errorText.value]).toEqual([0, '操作失败，请稍后重试']);
});

test('consents and upload settings send their one value and keep the texts they came with', async () => {
  const { page, changes } = await settingsPage(({ method, url }) => {
    // Only reads bring texts. If a change replaced the whole record with its reply, the labels
    // would vanish from the page.
    const texts = method === 'GET' ? { training_label: '训练', saved: '存好了' } : undefined;
    const granted = method === 'POST';
    const others = { overseas_granted: false, photo_location_granted: false };
    const settings = { watermark: url.pathname.endsWith('upload-settings') && granted ? 'id' : 'logo' };
    return { json: { ok: true, training_granted: granted, ...others, texts, settings } };
  });
  await page.loadAll();
  // The service said logo, which the page does not offer as a watermark, so none is shown instead.
  expect(page.uploadPreferences.value?.settings.watermark).toBe('none');
  await page.setConsent('training', true);
  await page.saveUploadSetting({ watermark: 'id' });
  expect(changes()).toEqual([
    ['POST /api/account/training-consent', { granted: true, source: 'settings' }],
    ['POST /api/account/upload-settings', { source: 'settings', watermark: 'id' }],
  ]);
  expect(page.privacyGrants.value?.trainingGranted).toBe(true);
  expect(page.consentTexts.value.training_label).toBe('训练');
  expect(page.uploadPreferences.value).toMatchObject({
    settings: { watermark: 'id' },
    texts: { saved: '存好了' },
  });
});

test('a switch that waits for its turn is not saved for whoever signs in meanwhile', async () => {
  const first = deferred<TestAnswer>();
  const { page, phone, tokens, changes } = await settingsPage(() => first.promise);
  const saves = [page.setConsent('training', true), page.setConsent('overseas', true)];
  // Two switches were asked for but one request is out: consents are saved one after the other,
  // and the second is still waiting here.
  await expect.poll(() => changes().length).toBe(1);
  page.close();
  // The other session has to begin before the first answer is released. The waiting switch then
  // finds a session that is not the one it was tapped in, and is given up.
  await tokens.startSession(testTokens(phone, 'other'));
  first.resolve({ json: { ok: true } });
  await Promise.all(saves);
  expect(changes()).toHaveLength(1);
});
