/*
 * Drives a `ShellPage` on a simulated phone. `startPage` sets up a signed-in user or a guest and
 * hands out records of what the page does: calls to the web view, requests to the owner and
 * addresses opened outside. The tests play the web view's part by firing its callbacks, then
 * compare the records. `loads` and `open` empty records as they go, so a later check sees only
 * what came after them.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { storedForm } from '../../net/session-tokens.ts';
import { testTokens } from '../../net/test-client.ts';
import { deferred, type TestAnswer, TestPhone } from '../../platform/test-dependencies.ts';
import { layers } from '../../ui/layers/layer-stack.ts';
import { AppController } from '../app-controller.ts';
import type { WebPageOwner, WebPageState } from '../navigation/shell-web-page.ts';
import { ShellPage } from './shell-page.ts';

// Restores real timers even when the test that fakes them has failed.
afterEach(() => vi.useRealTimers());

const site = 'https://www.tavlo.test';
/**
 * The address that first sets up the web session and then leads on to `next`: for '/a' it ends in
 * `/app/session?code=c&next=%2Fa`.
 */
const signingIn = (path: string, code = 'c', host = site) =>
  `${host}/app/session?code=${code}&next=${encodeURIComponent(path)}`;

/**
 * The shell's page on a phone. `loads` gives what the web view was told to load, `told` what the shell was
 * asked for.
 */
async function startPage({ isGuest = false, hasWayBack = false, features = {} } = {}) {
  // The phone's handler reads both fields at each request, so a test may swap them halfway.
  const service = {
    webSession: (): TestAnswer | Promise<TestAnswer> => ({ json: { ok: true, code: 'c' } }),
    isInReach: true,
  };
  const outside: string[] = [];
  const phone = new TestPhone(
    ({ url }) =>
      !service.isInReach
        ? { fault: 'socket' }
        : url.pathname.endsWith('/web-session')
          ? service.webSession()
          : { json: { ok: true, features: { guest_browse: true, ...features } } },
    { openExternalUrl: async (url) => outside.push(url.href) > 0 },
  );
  // Storage is filled before the controller is made and started. Without the tokens the app runs
  // as a guest, which `guest_browse` allows.
  phone.storage.values.set('privacy_consent_v1', '1');
  if (!isGuest) phone.storage.values.set('app_tokens_production', storedForm(testTokens(phone, 'first')));
  const controller = new AppController(phone.deps);
  await controller.start();
  const told: string[] = [];
  // Paths that begin with `/native` stand for what the app opens by itself. Claiming one through
  // `takeLink` leaves no entry in `told`.
  const owner: WebPageOwner = {
    isPageSeen: () => true,
    pageShown: (path) => told.push(`shown ${path}`),
    takeLink: (path) => path.startsWith('/native'),
    takesLink: (path) => path.startsWith('/native'),
    open: (path) => told.push(`open ${path}`),
    back: () => told.push('back'),
    hasWayBack: () => hasWayBack,
    scan: () => told.push('scan'),
    viewImage: (workId) => told.push(`view ${workId}`),
    showPlaceholder: ({ feature }) => told.push(feature),
  };
  const page = new ShellPage(controller, owner);
  onTestFinished(() => page.close());
  const view = phone.webViews[0]!;
  const { callbacks } = view;
  /** The web view tells that a page begins, and that it is finished or has failed. */
  const arrive = (path: string, status = 200) => {
    // A bad status is told between start and finish, so even a failed page is reported as
    // finished.
    const url = new URL(path, site);
    callbacks.pageStarted(url);
    if (status >= 400) callbacks.httpFailed(url, status);
    callbacks.pageFinished(url);
  };
  const loads = async () => {
    // A load may first have to fetch a code for the web session, so it doesn't show up at once.
    await vi.waitFor(() => expect(view.calls.some((call) => /^(load|replace)/.test(call))).toBe(true));
    // `splice` empties the record. The `run` calls are lost with it, so tests that look for them
    // read `view.calls` themselves.
    return view.calls.splice(0).filter((call) => !call.startsWith('run'));
  };
  // Plays a whole visit that succeeds, and then clears `told`, so that its `shown` entry isn't in
  // the way of later checks.
  const open = async (path: string) => {
    page.load(path);
    const calls = await loads();
    arrive(path);
    told.length = 0;
    return calls;
  };
  // True lets the web view follow the link itself; false keeps it from doing so.
  const follow = (url: string) => callbacks.decideNavigation(new URL(url, site));
  return { phone, controller, page, view, callbacks, service, told, outside, arrive, loads, open, follow };
}

test('pages are in the user’s web session, on each host of the service; a guest has none', async () => {
  const { controller, open, page, loads } = await startPage();
  expect(await open('/settings?a=1')).toEqual([`load ${signingIn('/settings?a=1')}`]);
  // The session is in place on this host by now, so the second page loads directly.
  expect(await open('/')).toEqual([`load ${site}/`]);
  controller.api.hosts.activateFallback();
  page.load('/');
  // The other host has no web session yet, so the sign-in address comes first again.
  expect(await loads()).toEqual([`load ${signingIn('/', 'c', 'https://tavlo.test')}`]);
  const guest = await startPage({ isGuest: true });
  expect(await guest.open('/a#b')).toEqual([`load ${site}/a#b`]);
});

test('of several loads only the newest arrives, and turning back takes it back', async () => {
  const { service, page, loads, open, told, view } = await startPage();
  const first = deferred<TestAnswer>();
  service.webSession = () => first.promise;
  // This load is still waiting for its code when `/second` is asked for, and must not hold that
  // up.
  page.load('/first');
  service.webSession = () => ({ json: { ok: true, code: 'second' } });
  page.load('/second');
  expect(await loads()).toEqual([`load ${signingIn('/second', 'second')}`]);
  first.resolve({ json: { ok: true, code: 'first' } });
  await open('/third');

  view.calls.length = 0;
  page.load('/fourth');
  // The position is one ahead as soon as a load is asked for, before the web view has been told.
  // Going back undoes this with `stop` and shows `/third` again without loading it.
  expect(page.position).toBe(1);
  page.goBack();
  expect([page.position, page.state.value.isLoading, told, view.calls]).toEqual([
    0,
    false,
    ['shown /third'],
    ['stop'],
  ]);
});

test('a link stays in the page, opens in the app, or leads out of it', async () => {
  const { open, follow, loads, told, outside } = await startPage();
  await open('/');
  expect(follow('/works/1')).toBe(true);
  // The owner claims `/native`, the app opens `/upload`, the telephone number and the foreign host
  // lead outside, and the script address leads nowhere.
  for (const link of ['/native', '/upload?a=1', 'tel:123', 'https://evil.example/', 'javascript:alert(1)'])
    expect(follow(link)).toBe(false);
  expect([told, outside]).toEqual([['open /upload?a=1'], ['tel:123', 'https://evil.example/']]);
  // A link to the service's other host is not followed as it stands: the page loads the same path
  // on the host in use.
  expect(follow('https://tavlo.test/a')).toBe(false);
  expect(await loads()).toEqual([`load ${site}/a`]);
  // After the host, a double slash is only part of the path, so this address still belongs to the
  // service.
  expect(follow(`${site}//evil.example/x`)).toBe(true);
  // The login page isn't followed either; a new sign-in takes its place.
  expect(follow('/login')).toBe(false);
  expect(await loads()).toEqual([`load ${signingIn('/')}`]);
});

test('where the service leads on to something native, that opens and the page is no step back', async () => {
  const { open, page, loads, arrive, told, callbacks } = await startPage({ hasWayBack: true });
  // A native path that was itself asked for is shown as a page. Only being led there from another
  // address, as from `/new` below, makes the app open it.
  await open('/native');
  expect(page.state.value.isArriving).toBe(false);
  page.load('/new?date=2026-11-03');
  await loads();
  arrive('/native?date=2026-11-03');
  // The step back comes first, so that the native screen opens over the place where the user was
  // before.
  expect([told, page.state.value.isArriving]).toEqual([['back', 'open /native?date=2026-11-03'], true]);

  // The answer to a form shows where it was sent.
  await open('/form');
  // Leaving without an address stands for a form being sent.
  callbacks.pageLeaving(undefined);
  arrive('/native');
  expect(told).toEqual(['shown /native']);
});

test('a lost web session is renewed in place; one that does not hold ends the app’s', async () => {
  const { phone, controller, open, arrive, loads, page } = await startPage();
  await open('/');
  page.load('/settings');
  await loads();
  // Ending at `/login` after asking for `/settings` means that the web session is lost. The new
  // sign-in replaces the login page and leads to `/settings`.
  arrive('/login?next=%2Fsettings');
  expect(page.state.value.isArriving).toBe(true);
  expect(await loads()).toEqual([`replace ${signingIn('/settings')}`]);
  arrive('/settings');
  // The limit counts from the last renewal: at 20,000 a further loss is renewed once more, while
  // at 19,999 the session is taken not to hold and the app signs out.
  phone.advance(20_000);
  arrive('/login');
  expect(await loads()).toEqual([`replace ${signingIn('/settings')}`]);
  phone.advance(19_999);
  arrive('/login');
  await vi.waitFor(() => expect(controller.stage.value).toBe('login'));
  expect(controller.takeSignOutNotice()).toBe('网页登录状态已失效，请重新登录。');
});

test('a guest who does not want to sign in is asked once, and is back where they were', async () => {
  const { open, page, loads, arrive, told } = await startPage({ isGuest: true });
  await open('/');
  page.load('/settings');
  await loads();
  arrive('/login?next=%2Fsettings');
  // The login page arrives a second time while the question is open, and must not bring up
  // another.
  arrive('/login?next=%2Fsettings');
  expect(layers.layers.length).toBe(1);
  layers.back();
  // `/` was shown before, so the user is taken back although `hasWayBack` is false.
  await vi.waitFor(() => expect(told).toEqual(['back']));
});

test.each([
  [true, ['back']],
  [false, []],
])('a guest for whom the first page is not goes back, if there is a way (%s)', async (hasWayBack, steps) => {
  const { page, loads, arrive, told } = await startPage({ isGuest: true, hasWayBack });
  page.load('/mini-apps/color-assistant');
  await loads();
  arrive('/login?next=%2Fmini-apps%2Fcolor-assistant');
  layers.back();
  // There is no earlier page here, so without a way back the start page replaces the one that the
  // guest can't see.
  if (!hasWayBack) expect(await loads()).toEqual([`replace ${site}/`]);
  await vi.waitFor(() => expect(told.filter((one) => !one.startsWith('shown'))).toEqual(steps));
});

test('what does not load is tried on the other host, and then says so until it is there', async () => {
  const { callbacks, open, page, loads, arrive } = await startPage();
  const message = () => page.state.value.error?.message;
  await open('/');
  page.load('/a');
  await loads();
  // The first failure moves the load to the other host; the second one, there, brings up the
  // message.
  callbacks.connectionFailed();
  expect(await loads()).toEqual([`replace ${signingIn('/a', 'c', 'https://tavlo.test')}`]);
  callbacks.connectionFailed();
  const lost = message();
  // A new load clears the message, and turning back from it restores the one for `/a`.
  page.load('/b');
  expect(message()).toBeUndefined();
  page.goBack();
  expect([lost, message()]).toEqual(Array(2).fill('网络连接失败，请检查网络后重试。'));
  page.reload();
  await loads();
  arrive('/a', 502);
  expect(message()).toBe('Tavlo 暂时无法访问，请稍后重试。');
  page.reload();
  await loads();
  // A refusal at the sign-in address has words of its own, and the next reload signs in with a new
  // code.
  arrive('/app/session?code=c', 401);
  expect(message()).toBe('打开网页时登录失败，请重试。');
  page.reload();
  expect(await loads()).toEqual([`replace ${signingIn('/a', 'c', 'https://tavlo.test')}`]);
  // A 404 is shown as the service's own page, without a message over it.
  arrive('/a', 404);
  expect(message()).toBeUndefined();
});

test('the service’s own pages say what is wrong there; a gateway’s do not', async () => {
  const isShown = ({ isArriving, error }: WebPageState) => !isArriving && !error;
  // After each status comes whether the page shows once the first answer is there, and then the
  // second. A 500 shows at once, a 503 only when the other host gives it too, and 502 and 522 not
  // at all.
  for (const [status, ...shown] of [
    [500, true],
    [503, false, true],
    [502, false, false],
    [522, false, false],
  ] as const) {
    const { page, loads, arrive } = await startPage();
    page.load('/a');
    // A second answer comes from the other host.
    for (const expected of shown) {
      await loads();
      arrive('/a', status);
      expect(isShown(page.state.value), `${status}`).toBe(expected);
    }
  }
});

test('a form whose answer is lost is not sent again, nor its page loaded over what was typed', async () => {
  const { callbacks, open, view, page } = await startPage();
  await open('/form');
  // Cleared, so that the empty list below proves that nothing was loaded, neither here nor on the
  // other host.
  view.calls.length = 0;
  callbacks.pageLeaving(undefined);
  expect(page.state.value.isLoading).toBe(true);
  callbacks.connectionFailed();
  expect([view.calls, page.state.value.error?.title]).toEqual([[], '连不上 Tavlo']);
});

test('a page seen again loads anew after a save in the app, where the service is in reach', async () => {
  const { controller, open, page, view, service, arrive, callbacks } = await startPage();
  // Any change sent through the app's API would do here; the order is just an example of a save
  // that makes the page out of date.
  const save = () => controller.api.requestJson('POST', '/api/bookings/orders');
  const refreshes = async () => {
    await page.catchUp();
    return view.calls.splice(0).filter((call) => call === 'run refresh').length;
  };
  await open('/plan');
  expect(await refreshes()).toBe(0);
  await save();
  // Out of reach, the refresh is put off and not forgotten: it runs once the service answers
  // again, and after that the page counts as up to date.
  service.isInReach = false;
  expect(await refreshes()).toBe(0);
  service.isInReach = true;
  expect(await refreshes()).toBe(1);
  arrive('/plan');
  expect(await refreshes()).toBe(0);
  // A page that the user goes back to may show an old state.
  view.position = 1;
  await save();
  await open('/next');
  // `/next` was loaded after the save, so it needs no refresh.
  expect(await refreshes()).toBe(0);
  // Position 0 holds `/plan` from before the save. Its arrival alone must set off the refresh,
  // with no call of `catchUp`.
  view.position = 0;
  callbacks.pageLeaving(new URL('/plan', site));
  arrive('/plan');
  await vi.waitFor(() => expect(view.calls).toContain('run refresh'));
});

test('a session that the service refuses leaves a message and a way to it', async () => {
  const { service, page, loads, controller } = await startPage();
  // An answer that says ok but brings no code counts as a failure of the service.
  service.webSession = () => ({ json: { ok: true } });
  page.load('/a');
  await vi.waitFor(() => expect(page.state.value.error?.message).toBe('Tavlo 暂时无法访问，请稍后重试。'));
  service.webSession = () => ({ json: { ok: true, code: 'c' } });
  page.reload();
  expect(await loads()).toEqual([`replace ${signingIn('/a')}`]);
  // Status 426 refuses the app's version: the whole app changes its stage, and the address for the
  // download is kept.
  service.webSession = () => ({ status: 426, json: { ok: false, download_url: 'https://x.example/' } });
  // Changing hosts makes the next load ask for a web session again, so that it meets the 426.
  controller.api.hosts.activateFallback();
  page.load('/a');
  await vi.waitFor(() => expect(controller.stage.value).toBe('updateRequired'));
  expect(controller.requiredDownloadUrl).toBe('https://x.example/');
});

test('the bell waits for a page that can open the notifications, but not for what is opened instead', async () => {
  const { callbacks, open, page, loads, arrive, view } = await startPage({ isGuest: true });
  const isPressed = () => view.calls.splice(0).some((call) => call.includes('click'));
  await open('/a');
  callbacks.pageLeaving(undefined);
  callbacks.connectionFailed();
  // The page has just failed, so this first loads it again, and the press follows when it arrives.
  page.openNotifications();
  await loads();
  arrive('/a');
  expect(isPressed()).toBe(true);
  page.load('/b');
  page.openNotifications();
  // `/c` takes the place of `/b`, which the press was waiting for, so the press is dropped.
  await open('/c');
  expect(isPressed()).toBe(false);
});

test('a page that takes very long offers a way on, and still shows when it comes', async () => {
  const { page, loads, arrive } = await startPage({ isGuest: true });
  // Switched on only after the phone has started, and only for timeouts.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  page.load('/slow');
  await loads();
  vi.advanceTimersByTime(20_000);
  // After 20 seconds an error stands beside `isLoading`, but the load isn't given up: when the
  // page arrives, the error goes.
  expect(page.state.value).toMatchObject({ isLoading: true, error: { title: '网页没有打开' } });
  arrive('/slow');
  expect(page.state.value).toEqual({ isLoading: false, isArriving: false, hasLoaded: true });
});

test('the page’s requests reach the app', async () => {
  const { callbacks, told, outside, open, controller } = await startPage();
  await open('/');
  for (const action of ['upload', 'scan', 'share', 'unknown'])
    callbacks.bridgeMessage(JSON.stringify({ action }));
  callbacks.bridgeMessage('{"action":"view_image","id":1}');
  callbacks.bridgeMessage('{"action":"download","url":"/file.zip"}');
  // `viewer` is not on here, so sharing and viewing end as placeholders, and the unknown action
  // leaves no trace.
  expect([told, outside]).toEqual([['open /upload', 'scan', 'share', 'viewImage'], [`${site}/file.zip`]]);
  callbacks.bridgeMessage('{"action":"logout"}');
  await vi.waitFor(() => expect(controller.stage.value).toBe('login'));
});

test('who is asked to upload gets there, whatever else the page names', async () => {
  const { callbacks, told, open } = await startPage();
  await open('/');
  // "/uploads" only begins like "/upload" and isn't below it, and the parser drops the foreign
  // address, so both lead to the plain upload page.
  for (const url of ['/profile', '/uploads', '/upload?draft=3', 'https://evil.example/upload'])
    callbacks.bridgeMessage(JSON.stringify({ action: 'upload', url }));
  expect(told).toEqual(['open /upload', 'open /upload', 'open /upload?draft=3', 'open /upload']);
});
