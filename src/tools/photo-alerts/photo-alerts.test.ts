/*
 * Runs the states of the list, the detail page and the editor against test services that are plain
 * functions. A test changes the service between its steps, by assigning another `answer` or by
 * setting flags in `store`, and then compares what the user would see. The order of the steps
 * matters, since later ones build on what earlier ones have stored. The last test checks the short
 * date texts alone.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { deferred, type TestService } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import { AlertDetailState } from './alert-detail-state.ts';
import { AlertListState } from './alert-list-state.ts';
import { photoAlertDateRange } from './news-texts.ts';
import { readPhotoAlert } from './photo-alert.ts';
import { SubscriptionEditorState } from './subscription-editor-state.ts';

// With fake timers a test can step over the editor's wait before it loads again.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const outage = { status: 502, json: { ok: false, message: '忙' } };

/** Three pages in each scope; each page begins with the last alert of the page before. */
const pages: TestService = ({ url }) => {
  const [scope, page] = ['scope', 'page'].map((key) => url.searchParams.get(key));
  // In `mine`, page 1 has 2, 3, 4 and page 2 has 4, 5, 6, so 4 comes twice. In `all`, page 1
  // starts at 102.
  const first = (scope === 'all' ? 100 : 0) + Number(page) * 2;
  const items = [first, first + 1, first + 2].map((id) => ({ id }));
  // The last page comes without a valid page number.
  return {
    json: { ok: true, items, subscribed: true, has_more: page !== '3', page: page === '3' ? 'x' : page },
  };
};

test('pages come without a double, and nothing of one choice stands under another', async () => {
  // Holds back the replies for the former scope until the test resolves it.
  const late = deferred<void>();
  let answer: TestService = pages;
  // The arrow looks up `answer` at each request, so a new assignment takes effect at once.
  const { app, phone } = await testApp((request) => answer(request));
  const list = new AlertListState(app);
  const ids = () => list.alerts.value?.map(({ id }) => id);
  await list.load();
  await list.loadMore(true);
  await list.loadMore(true);
  // Nine alerts arrive, but 4 and 6 come twice, which leaves seven.
  expect([ids(), list.hasMore.value]).toEqual([[2, 3, 4, 5, 6, 7, 8], false]);

  // A retry loads the page that failed, not the first one.
  await list.refresh();
  answer = () => outage;
  await list.loadMore(true);
  answer = pages;
  await list.retry();
  // The end at 6 proves that page 2 was loaded; a refresh would have ended at 4.
  expect(ids()).toEqual([2, 3, 4, 5, 6]);

  // A page of the former scope that arrives after the change of scope is ignored.
  await list.refresh();
  answer = async (request) => {
    if (request.url.searchParams.get('scope') === 'mine') await late.promise;
    return pages(request);
  };
  // Not awaited: this request must still be under way when the scope changes.
  const more = list.loadMore(true);
  const other = list.choose({ scope: 'all' });
  // Checked before any reply: `choose` changes the wanted query at once, and the alerts held
  // belong to another one.
  expect(ids()).toBeUndefined();
  await other;
  late.resolve();
  await more;
  // The late page held 4, 5 and 6, and none of them got in.
  expect(ids()).toEqual([102, 103, 104]);

  answer = () => outage;
  await list.choose({ group: 2 });
  // The new group has no page yet, so there are no alerts to show, only the error.
  expect([ids(), list.loadError.value]).toEqual([undefined, '忙']);
  expect(phone.requests.at(-1)?.url.search).toBe('?scope=all&page=1&group=2');
});

/** A service that stores the subscription, without the cities that it doesn't know. */
function subscriptionService() {
  // Of these types, '3' and 3 read as the same number and 'x' is dropped, which leaves 3 and 5.
  // `most` is what the service really accepts, apart from the limit of 3 that it tells the editor.
  // With `isLost` a change is stored but its reply fails; with `isShort` the reply only confirms
  // it.
  const store = {
    cities: ['330100'],
    types: ['3', 3, 'x', 5] as unknown[],
    most: 9,
    isLost: false,
    isShort: false,
    /** The network fails once a change has been stored. */
    failsAfterSaving: false,
    isOffline: false,
  };
  const answer: TestService = ({ url, method, json }) => {
    if (store.isOffline) return { fault: 'socket' };
    // Set after the check above, so the change itself still gets its answer and the requests after
    // it fail.
    if (method !== 'GET') store.isOffline = store.failsAfterSaving;
    const name = url.searchParams.get('q');
    if (name) {
      // 'hz' finds both cities; other texts must be the beginning of a name.
      const found = ['杭州市', '湖州市'].filter((one) => name === 'hz' || one.startsWith(name));
      return { json: { ok: true, items: found.map((one) => ({ code: one, name: one, level: 2 })) } };
    }
    // Lets an `AlertListState` run against the same service.
    if (!url.pathname.endsWith('/subscription')) return pages({ url } as never);
    const body = json as { city_codes: string[]; type_codes: number[] };
    // Refuses before anything is stored.
    if (method === 'PUT' && body.city_codes.length > store.most) {
      return { status: 400, json: { ok: false, message: '最多三个' } };
    }
    if (method === 'PUT') {
      // 'old' plays the city that the service doesn't know.
      store.cities = body.city_codes.filter((code) => code !== 'old');
      store.types = body.type_codes;
    } else if (method === 'DELETE') store.cities = [];
    // Must come after the changes above: the service has stored them, and only the reply gets
    // lost.
    if (store.isLost && method !== 'GET') return { fault: 'socket' };
    if (store.isShort && method !== 'GET') return { json: { ok: true } };
    const cities = store.cities.map((code) => ({ code, name: code }));
    return {
      json: { ok: true, subscription: { cities, type_codes: store.types }, options: { max_cities: '3' } },
    };
  };
  return { store, answer };
}

const city = (code: string) => ({ code, name: code, province: '' });

test('what is stored reads as saved although it cannot be loaded after it; what the service left out goes later', async () => {
  const { store, answer } = subscriptionService();
  const { app } = await testApp(answer);
  const editor = new SubscriptionEditorState(app);
  await editor.load();
  const shown = () => [
    editor.choices.value.cities.map(({ code }) => code),
    editor.savedText.value,
    editor.errorText.value,
    editor.isUnsaved,
  ];
  // The save gets a bare confirmation and the load after it fails, so the editor can't learn yet
  // that 'old' was dropped.
  Object.assign(store, { isShort: true, failsAfterSaving: true });
  editor.addCity(city('old'));
  await editor.save();
  expect(shown()).toEqual([['330100', 'old'], '已保存', '', false]);
  store.isOffline = false;
  // Long enough for the editor to load again, which brings the cities as stored.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(shown()).toEqual([['330100'], '已保存', '', false]);

  // `failsAfterSaving` still holds, so the service is offline again once this is stored.
  await editor.cancelSubscription();
  expect(shown()).toEqual([[], '已取消订阅', '', false]);
  // A city that is added before the subscription has loaded again is kept.
  editor.addCity(city('310100'));
  store.isOffline = false;
  await vi.advanceTimersByTimeAsync(10_000);
  // The reload brought no cities, yet the new one stays and counts as unsaved.
  expect(shown()).toEqual([['310100'], '', '', true]);
  editor.close();
});

test('a subscription is saved once it is stored, although the load after it stands still', async () => {
  const { store, answer } = subscriptionService();
  let standsStill = false;
  const { app } = await testApp((request) => {
    // A promise that never settles gives neither a result nor an error to react to.
    if (standsStill) return new Promise(() => {});
    // The change itself is still answered below; the requests after it hang.
    standsStill = request.method !== 'GET';
    return answer(request);
  });
  const editor = new SubscriptionEditorState(app);
  await editor.load();
  store.isShort = true;
  editor.addCity(city('310100'));
  // Not awaited, so that the test goes on whatever the call waits for.
  void editor.save();
  await vi.advanceTimersByTimeAsync(100);
  expect([editor.savedText.value, editor.busy.value]).toEqual(['已保存', false]);
  editor.close();
});

test('only what is stored reads as saved, and the list follows at once', async () => {
  const { store, answer } = subscriptionService();
  const { app, phone } = await testApp(answer);
  const list = new AlertListState(app);
  const editor = new SubscriptionEditorState(app);
  await editor.load();
  const codes = () => editor.choices.value.cities.map(({ code }) => code);
  // Counts the list's requests for pages; those of the editor carry no scope.
  const asked = () => phone.requests.filter(({ url }) => url.searchParams.get('scope') === 'mine').length;
  expect([codes(), [...editor.choices.value.types]]).toEqual([['330100'], [3, 5]]);

  // The second 310100 is ignored, and 110100 would be the fourth city where three are allowed.
  for (const code of ['old', '310100', '310100', '110100']) editor.addCity(city(code));
  expect([codes(), editor.errorText.value]).toEqual([['330100', 'old', '310100'], '最多订阅 3 个城市。']);
  // 9 and 2 are added, while 3 was chosen and is removed: 3, 5 becomes 2, 5, 9 once sorted.
  for (const type of [9, 2, 3]) editor.toggleType(type);
  // A reply that leaves out the subscription must not read as a cancelled one.
  store.isShort = true;
  await editor.save();
  // The reply was bare, so the cities without 'old' arrive only with a later load.
  await vi.waitFor(() => expect(codes()).toEqual(['330100', '310100']));
  expect([editor.savedText.value, store.types]).toEqual(['已保存', [2, 5, 9]]);
  // The test never loads the list itself, so this one request comes from the news of the save.
  await vi.waitFor(() => expect(asked()).toBe(1));

  editor.chooseRadius(50);
  expect(editor.savedText.value).toBe('');
  // When the reply to a save is lost, the list reloads to find out what the service has stored.
  store.isLost = true;
  await editor.cancelSubscription();
  // The service has cancelled, but the editor can't know it: it keeps its two cities and shows an
  // error.
  expect([codes().length, editor.savedText.value, editor.errorText.value !== '']).toEqual([2, '', true]);
  await vi.waitFor(() => expect(asked()).toBe(2));
  store.isLost = false;
  await editor.cancelSubscription();
  expect([codes(), editor.savedText.value]).toEqual([[], '已取消订阅']);
  list.close();
});

test('both phones keep their cities and types; more than the service takes are shown to choose from', async () => {
  const { store, answer } = subscriptionService();
  const { app } = await testApp(answer);
  const editor = new SubscriptionEditorState(app);
  await editor.load();
  const codes = () => editor.choices.value.cities.map(({ code }) => code);
  // Stands for another phone that has added 310100 and exchanged type 3 for 9 since this form was
  // loaded.
  Object.assign(store, { cities: ['330100', '310100'], types: [5, 9] });
  editor.toggleType(2);
  editor.addCity(city('110100'));
  await editor.save();
  // Changes from both sides count: 310100 and 9 from there, 110100 and 2 from here. Type 3 stays
  // out because it was removed there.
  expect([store.cities, store.types]).toEqual([
    ['330100', '310100', '110100'],
    [2, 5, 9],
  ]);

  // Another phone has cancelled the subscription: saving here stores all choices of this form.
  store.cities = [];
  editor.removeCity('310100');
  await editor.save();
  expect(store.cities).toEqual(['330100', '110100']);

  // The other phone has added 440100, so together with 320100 there are four cities, one above
  // `most`.
  store.cities = ['330100', '110100', '440100'];
  store.most = 3;
  editor.addCity(city('320100'));
  await editor.save();
  // All four stay in the form, so the user can pick the one to give up.
  expect([codes().length, editor.errorText.value]).toEqual([4, '最多三个']);
  editor.removeCity('440100');
  await editor.save();
  expect(store.cities).toEqual(['330100', '110100', '320100']);
});

test('a city that was typed and not picked is subscribed too, when it can only be one', async () => {
  const { store, answer } = subscriptionService();
  const { app } = await testApp(answer);
  const editor = new SubscriptionEditorState(app);
  await editor.load();
  for (const [typed, problem] of [
    ['hz', '“hz”不止一个城市，请在搜索结果里选一个。'],
    ['杭洲', '没有找到“杭洲”，请换个名称，或清空后再保存。'],
    [' 杭州 ', ''],
  ] as const) {
    editor.searchCity(typed);
    await editor.save();
    // The typed text stays as long as there is a problem with it; once the city is taken, the
    // field is empty.
    expect([editor.errorText.value, editor.cityName.value]).toEqual([problem, problem && typed]);
  }
  // This service uses the name of a found city as its code as well.
  expect([store.cities, editor.savedText.value]).toEqual([['330100', '杭州市'], '已保存']);
});

test('an alert that the list has handed over stays, whatever comes of loading it again', async () => {
  // Without a title the state starts with no known record, as when no list has handed one over.
  const open = async (answer: TestService, title?: string) => {
    const { app } = await testApp(answer);
    const state = new AlertDetailState(app, 7, title ? readPhotoAlert({ id: 7, title }) : undefined);
    await state.load();
    return [state.alert.value?.title, state.loadError.value];
  };
  const gone: TestService = () => ({ status: 404, json: { ok: false, message: '没有' } });
  expect((await open(gone, '樱花'))[0]).toBe('樱花');
  // A successful reply without an item counts as gone too.
  expect((await open(() => ({ json: { ok: true } }), '樱花'))[0]).toBe('樱花');
  // The app's own text replaces the message of the service.
  expect(await open(gone)).toEqual([undefined, '这条资讯不存在或已撤下。']);
  expect(await open(() => ({ json: { ok: true, item: { id: 7, title: '新' } } }), '樱花')).toEqual([
    '新',
    '',
  ]);
});

// A text that isn't in the form YYYY-MM-DD passes unchanged, and without `peak_on` the part about
// the best day is left out.
test.each([
  [{ starts_on: '2026-03-05', ends_on: '2026-04-10' }, '3/5–4/10'],
  [{ starts_on: '3月5日', ends_on: '2026-04-10', peak_on: '2026-03-20' }, '3月5日–4/10 · 盛期 3/20'],
])('the days of an alert, in short', (json, expected) => {
  expect(photoAlertDateRange(readPhotoAlert(json))).toBe(expected);
});
