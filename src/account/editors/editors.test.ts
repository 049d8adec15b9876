/*
 * Tests the state objects behind the profile editors and the password form, without drawing a
 * page. A fake server answers their requests, and spies stand for `save`, `confirm` and `onDone`.
 * Several tests change the server's data after an editor has opened, which plays the part of a
 * second phone, and then check what is handed to `save`. Messages shown outside a form are
 * collected in `said`.
 */
import { expect, test, vi } from 'vitest';
import { ContentApi } from '../../feed/content-api.ts';
import { ApiError } from '../../net/api-error.ts';
import type { TokenStore } from '../../net/token-store.ts';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import { PasswordChangeState } from '../settings/password-change-state.ts';
import { SettingsApi } from '../settings/settings-api.ts';
import { refused, testSettingsApp } from '../settings/test-app.ts';
import { IdentityEditorState } from './choice-editor-state.ts';
import { cleanHandle, HandleEditorState } from './handle-editor-state.ts';
import { RegionEditorState } from './region-editor-state.ts';
import { activeRegionsText, parseRegionSettings, type Region } from './regions.ts';
import { TextEditorState } from './text-editor-state.ts';

/**
 * Created before the hoisted mock below, which writes to it.
 */
const said = vi.hoisted(() => [] as string[]);
vi.mock('../../ui/layers/messages.tsx', () => ({ showSnackMessage: (text: string) => void said.push(text) }));

test('a text is saved trimmed, closes unchanged without a request, and is still there after a refusal', async () => {
  const { app } = await testSettingsApp();
  const onDone = vi.fn();
  const save = vi.fn(async (_: string) => {});
  const editor = new TextEditorState(app, { initial: '林夏', save }, onDone);
  editor.text.value = '  ';
  await editor.save();
  expect([editor.canSave.value, onDone.mock.calls.length]).toEqual([false, 0]);
  // Refuses one call; the next save of the same text goes through.
  save.mockRejectedValueOnce(new ApiError(400, 'taken', '这个昵称已被使用。'));
  editor.text.value = ' 林夏天 ';
  await editor.save();
  expect([editor.errorText.value, editor.text.value, editor.busy.value]).toEqual([
    '这个昵称已被使用。',
    ' 林夏天 ',
    false,
  ]);
  await editor.save();
  expect(save).toHaveBeenLastCalledWith('林夏天');
  editor.text.value = ' 林夏 ';
  await editor.save();
  // `save` ran for the refused and the accepted try. `onDone` ran for the accepted one and for '
  // 林夏 ', which trims to the initial text and so closes without a request.
  expect([save.mock.calls.length, onDone.mock.calls.length]).toEqual([2, 2]);
});

test('who has left a form hears that the change was refused; who has signed in since does not', async () => {
  type TestApp = Awaited<ReturnType<typeof testSettingsApp>>['app'];
  const name = (app: TestApp) => {
    const save = async () => void (await app.api.requestJson('PATCH', '/profile'));
    const editor = new TextEditorState(app, { initial: '', save }, () => {});
    editor.text.value = '林夏天';
    return editor;
  };
  const password = (app: TestApp) => new PasswordChangeState(app, () => {});
  const leaveWhileSaving = async (
    open: typeof name | typeof password,
    meanwhile: (tokens: TokenStore) => unknown = () => {},
  ) => {
    // Emptied in place, because the mock holds on to this very array.
    said.length = 0;
    const answer = deferred<TestAnswer>();
    const { app, changes, tokens } = await testSettingsApp(() => answer.promise);
    const form = open(app);
    const saving = form.save();
    // The request must be on its way before the form closes, or there would be no refusal to
    // report afterwards.
    await vi.waitFor(() => expect(changes()).toHaveLength(1));
    form.close();
    await meanwhile(tokens);
    answer.resolve(refused('wrong', '不对。'));
    await saving;
    // A copy, since the next run empties the array.
    return [...said];
  };
  expect(await leaveWhileSaving(name)).toEqual(['不对。']);
  expect(await leaveWhileSaving(password)).toEqual(['不对。']);
  // Clearing the tokens ends the session that sent the request, so its refusal is not shown to
  // whoever uses the app next.
  expect(await leaveWhileSaving(password, (tokens) => tokens.clear())).toEqual([]);
});

test('a handle loses its "@" before it is compared, is asked about, and a refusal names the day', async () => {
  const { app } = await testSettingsApp();
  const save = vi.fn(async (_: string) => {});
  const confirm = vi.fn(async (_: string) => false);
  const status = { handle: 'linxia', canChange: true };
  const editor = new HandleEditorState(app, { status, save, confirm, onDone: () => {} });
  for (const [typed, canSave] of [
    ['@linxia', false],
    [' ＠', false],
    ['@ linxia2', true],
  ] as const) {
    editor.handle.value = cleanHandle(typed);
    expect(editor.canSave.value, typed).toBe(canSave);
  }
  await editor.save();
  expect(confirm).toHaveBeenCalledWith('linxia2');
  expect(save).not.toHaveBeenCalled();
  confirm.mockResolvedValue(true);
  // 16:30 UTC on 5 March is already 00:30 on 6 March at UTC+8, the day that the message names.
  const details = { next_change_at: '2026-03-05T16:30:00Z' };
  save.mockRejectedValueOnce(new ApiError(409, 'handle_too_soon', '每个月只能改一次。', details));
  await editor.save();
  expect(editor.errorText.value).toBe('每个月只能改一次。下次可修改：2026-03-06');
});

test('identities are saved in the order of the catalogue, without unknown ones, over those of now', async () => {
  // Another phone has added one identity and removed another.
  const identities = ['other', 'photographer', 'drone'];
  const { app } = await testSettingsApp(() => ({ json: { ok: true, settings: { identities } } }));
  const save = vi.fn(async () => {});
  const current = ['model', 'drone', 'photographer'];
  const api = new SettingsApi(app.api);
  const editor = new IdentityEditorState(app, { api, current, save, onDone: () => {} });
  // 'drone' is not in the catalogue, so it is missing from the start.
  expect(editor.chosen.value).toEqual(['photographer', 'model']);
  editor.toggle('cosplayer');
  await editor.save();
  // 'model' goes because the other phone removed it, 'other' comes because that phone added it,
  // and 'cosplayer' was chosen here. 'drone' is still on the server but is left out of what is
  // saved.
  expect(save).toHaveBeenCalledWith(['photographer', 'cosplayer', 'other']);
});

const region = (code: string, name: string, parent_name = '') => ({ code, name, parent_name });
/**
 * The third name consists of nothing but the ending that is cut from 杭州市, and must not become
 * empty when shortened.
 */
const cities = [region('1', '杭州市', '浙江省'), region('2', '香港特别行政区'), region('3', '市')];

async function regionEditor(reply: object, pick: readonly string[] = []) {
  // Spread into the reply at each request, so a test can change these fields later and the
  // editor's next read sees them.
  const stored = { regions: cities, public: false };
  const save = vi.fn(async (_regions: readonly Region[], _isPublic: boolean) => {});
  const service = await testSettingsApp(({ url }) => {
    if (url.pathname === '/api/settings/active-regions') return { json: { ok: true, ...stored } };
    const query = url.searchParams.get('q');
    if (query === 'fail') return refused('busy', '搜索太忙。', 503);
    // Nine cities, one more than the editor shows.
    if (query) return { json: { ok: true, items: Array(9).fill(region(query, query)) } };
    if (url.searchParams.has('parent')) return { json: { ok: true, items: [region('9', '北京市')] } };
    return { json: { ok: true, provinces: [region('11', '北京市')], overseas: [region('jp', '日本')] } };
  });
  // Picks are taken from a copy. When they run out, `shift` gives undefined, which stands for a
  // picker closed without a choice.
  const picks = [...pick];
  const editor = new RegionEditorState(service.app, {
    api: new SettingsApi(service.app.api),
    findRegions: (text, signal) => new ContentApi(service.app.api).fetchRegions(text, signal),
    settings: parseRegionSettings({ regions: cities, ...reply } as never),
    save,
    onDone: () => {},
    pickOption: async () => picks.shift(),
  });
  return {
    ...service,
    stored,
    save,
    editor,
    names: () => activeRegionsText({ regions: editor.regions.value } as never),
  };
}

test('cities change places, and a full list takes no more until one is removed', async () => {
  const { editor, names } = await regionEditor({ max: 3, public: '1', edits_left: 0 });
  // The text '1' does not count as public; the flag stays false.
  expect([names(), editor.isPublic.value]).toEqual(['杭州 · 香港 · 市', false]);
  // The first city cannot move further up, so this changes nothing. The next call swaps the first
  // two.
  editor.move(editor.regions.value[0]!, -1);
  editor.move(editor.regions.value[1]!, -1);
  expect(names()).toBe('香港 · 杭州 · 市');
  const other = { code: '4', name: '苏州市', shortName: '', parentName: '' } satisfies Region;
  editor.addRegion(other);
  expect(editor.isAtMax.value).toBe(true);
  editor.removeRegion(editor.regions.value[2]!);
  editor.addRegion(other);
  // The list is full again after the first of these two calls, so the second one adds nothing.
  editor.addRegion(other);
  expect(names()).toBe('香港 · 杭州 · 苏州');
});

test('the cities of both phones are saved; too many are shown to choose from', async () => {
  const { editor, names, stored, save } = await regionEditor({ max: 3 });
  stored.regions = [region('3', '市'), region('4', '苏州市', '江苏省')];
  stored.public = true;
  editor.removeRegion(editor.regions.value[1]!);
  editor.addRegion({ code: '5', name: '无锡市', shortName: '', parentName: '' });
  save.mockRejectedValueOnce(new ApiError(400, 'bad_request', '最多添加 3 个城市。'));
  // By the time of saving, the server has cities 1, 3 and 4. This phone removed 2 and added 5, so
  // the merged list is 1, 3, 4, 5, one above the limit of 3.
  stored.regions = [region('1', '杭州'), ...stored.regions];
  await editor.save();
  // After the refusal the form shows the merged list, so the user can decide which city to drop.
  expect([names(), editor.errorText.value]).toEqual(['杭州 · 市 · 苏州 · 无锡', '最多添加 3 个城市。']);
  editor.removeRegion(editor.regions.value[1]!);
  await editor.save();
  const [saved, isPublic] = save.mock.lastCall!;
  // Nobody touched the public switch here, so the other phone's true is kept.
  expect([saved.map(({ code }) => code), isPublic]).toEqual([['1', '4', '5'], true]);
});

test('only the answer to the present text shows, eight cities at most', async () => {
  vi.useFakeTimers();
  try {
    const { editor, phone } = await regionEditor({ max: 0 });
    editor.onSearchChanged(' 苏 ');
    // One millisecond short of the delay. The next text starts it anew, so ' 苏 ' is never asked
    // about.
    await vi.advanceTimersByTimeAsync(249);
    editor.onSearchChanged('苏州');
    await vi.advanceTimersByTimeAsync(250);
    expect(phone.requests.map(({ url }) => url.searchParams.get('q'))).toEqual(['苏州']);
    expect(editor.results.value).toHaveLength(8);
    editor.onSearchChanged('无锡');
    const answered = vi.advanceTimersByTimeAsync(250);
    // Fires the delay at once, so the search for '无锡' has begun when the blank text replaces it.
    // Its late answer must not bring results back.
    vi.advanceTimersByTime(250);
    editor.onSearchChanged(' ');
    await answered;
    expect(editor.results.value).toBeUndefined();
    editor.onSearchChanged('fail');
    await vi.advanceTimersByTimeAsync(250);
    expect(editor.search.failure.value).toBe('搜索太忙。');
  } finally {
    // Later tests wait on real timers, so these are restored even after a failure.
    vi.useRealTimers();
  }
});

test.each([
  [['11', '9'], { code: '9', name: '北京市', parentName: '' }],
  [['overseas', 'jp'], { code: 'jp', name: '日本', parentName: '海外' }],
  [['11'], undefined],
])('a city picked by %s', async (picks, added) => {
  // The first two rows show that a `max` of 0 does not stop a city from being added. In the third
  // the picks end after the province, so the list stays empty.
  const { editor } = await regionEditor({ regions: [], max: 0 }, picks);
  await editor.pickByProvince();
  expect(editor.regions.value[0]).toEqual(added && { ...added, shortName: '' });
});
