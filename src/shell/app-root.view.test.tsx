/*
 * Draws AppRoot around a real AppController in a browser, with TestPhone standing in for the
 * device and the service, and checks what is left on screen, in storage and in memory as sessions
 * begin, end or are refused. Tests put consent and tokens into the phone's storage before they
 * call start. startAgain holds back the bootstrap answer so that the time before it can be looked
 * at, while signInWithSteps taps through the sign-in form and stops before the steps that follow.
 * The layer stack is shared by all tests.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { ImageLoader } from '../images/image-loader.ts';
import { ApiError } from '../net/api-error.ts';
import { storedForm } from '../net/session-tokens.ts';
import { testTokens } from '../net/test-client.ts';
import type { AppDependencies } from '../platform/dependencies.ts';
import { deferred, type TestAnswer, TestPhone } from '../platform/test-dependencies.ts';
import { layers } from '../ui/layers/layer-stack.ts';
import { dragFinger, showView } from '../ui/test-view.ts';
import { AppController } from './app-controller.ts';
import { AppRoot, preloadScreen } from './app-root.tsx';
import { recoverFromError } from './error-recovery.ts';
import { requireSignedIn } from './sign-in-flow.tsx';

// A closed layer can stay in the stack while it leaves, so the next test waits until the list is
// really empty.
afterEach(async () => {
  layers.closeAll();
  await expect.poll(() => layers.layers).toEqual([]);
});

test.each([
  ['signs out', (app: AppController) => app.logout()],
  ['is signed out by the service', (app: AppController) => app.endSessionWithMessage('请重新登录')],
])('nothing is left of the pictures of a user who %s', async (_, leave) => {
  const phone = new TestPhone(() => ({ json: { ok: true, features: {} } }));
  phone.storage.values.set('privacy_consent_v1', '1');
  phone.storage.values.set('app_tokens_production', storedForm(testTokens(phone, 'first')));
  const images = new ImageLoader(async () => new Uint8Array([1]));
  const controller = new AppController(phone.deps);
  showView(<AppRoot controller={controller} images={images} />);
  await controller.start();
  expect(controller.stage.value).toBe('main');
  const picture = new URL('https://www.tavlo.test/private.jpg');
  await images.load(picture);
  expect(images.addressInMemory(picture)).toBeDefined();
  await leave(controller);
  await expect.poll(() => images.addressInMemory(picture)).toBeUndefined();
});

test('the next user gets no picture of the last one from this phone, though it ended the app as that was signed out', async () => {
  const phone = new TestPhone(() => ({ json: { ok: true, features: { guest_browse: true } } }));
  phone.storage.values.set('privacy_consent_v1', '1');
  phone.storage.values.set('app_tokens_production', storedForm(testTokens(phone, 'first')));
  const picture = new URL('https://www.tavlo.test/private.jpg');
  /** Starts the app, in which the service gives this user's picture. */
  const startFor = async (user: number) => {
    const controller = new AppController(phone.deps);
    // The only byte of the picture is the user's number, so it tells which start fetched it: [1]
    // in the second start means that the picture came from the phone's cache.
    const fetch = async () => new Uint8Array([user]);
    const images = new ImageLoader(fetch, phone.cache, undefined, controller.formerPictures);
    showView(<AppRoot controller={controller} images={images} />);
    await controller.start();
    return { controller, picture: [...((await images.load(picture)) as Uint8Array)] };
  };
  const { controller } = await startFor(1);
  expect((await startFor(2)).picture).toEqual([1]);

  const clear = phone.cache.clear.bind(phone.cache);
  // A clearing that never settles stands for an app that ended in the middle of it. Logging out
  // must still finish, and the next start must not show the old picture.
  phone.cache.clear = () => new Promise(() => {});
  await controller.logout();
  expect((await startFor(2)).picture).toEqual([2]);
  phone.cache.clear = () => Promise.reject(new Error('locked'));
  expect((await startFor(3)).picture).toEqual([3]);
  phone.cache.clear = clear;
  expect((await startFor(4)).picture).toEqual([4]);
  // From then on this phone keeps pictures again.
  let user = 4;
  // Each try starts the app as a new user. While nothing is kept, user 5 gets [5] and the
  // comparison is true; once a picture stays in the cache, a later user gets an earlier number,
  // such as 6 getting [5], and the poll ends.
  await expect.poll(async () => (await startFor(++user)).picture[0] === user).toBe(false);
});

/**
 * Builds a bootstrap answer: `features` are merged over native_home, so a test can switch that
 * off, while `more` lands beside them at the top of the JSON, as update_required does.
 */
const config = (features = {}, more = {}) => ({
  json: { ok: true, features: { native_home: true, ...features }, ...more },
});

/** An app that starts once more: the last visit ended on the home page. What else it asks for is refused. */
async function startAgain(lastConfig = config(), link = '') {
  const asked = deferred<TestAnswer>();
  const phone = new TestPhone(({ url }) =>
    url.pathname === '/api/app/v1/bootstrap'
      ? asked.promise
      : { status: 401, json: { ok: false, code: 'session_revoked', message: '在别处登录了' } },
  );
  // With this note of the last visit the main screen is drawn before the service has answered,
  // from the features that it gave then.
  phone.startNote = JSON.stringify({ consent: 'privacy_consent_v1', stage: 'main', config: lastConfig.json });
  phone.storage.values.set('privacy_consent_v1', '1');
  phone.storage.values.set('app_tokens_production', storedForm(testTokens(phone, 'first')));
  const controller = new AppController(phone.deps);
  const place = showView(
    <AppRoot controller={controller} images={new ImageLoader(async () => new Uint8Array([1]))} />,
  );
  // Not awaited: the start waits for the bootstrap answer, which the caller gives later through
  // `answer`.
  const started = controller.start();
  if (link) controller.handleIncomingLink(link);
  const find = (id: string) => place.querySelector(`[data-testid="${id}"]`);
  const asksForWorks = () => phone.requests.some(({ url }) => url.pathname === '/api/images');
  await expect.poll(asksForWorks).toBe(true);
  // The refusals have arrived by now.
  await new Promise((resolve) => setTimeout(resolve, 50));
  // The 401 answers have no effect yet: the tokens stay, and the main screen is drawn but inert,
  // so it cannot be used.
  expect([controller.stage.value, controller.api.tokens.isSignedIn]).toEqual(['checking', true]);
  expect(find('main-shell')!.matches('[inert]')).toBe(true);
  const answer = (reply: TestAnswer) => {
    asked.resolve(reply);
    return started;
  };
  return { answer, controller, find, phone };
}

test('the page of a link stays open where the app is only drawn once the start has ended', async () => {
  const phone = new TestPhone(() => ({
    json: { ok: true, features: { native_home: true, native_detail: true } },
  }));
  phone.storage.values.set('privacy_consent_v1', '1');
  phone.storage.values.set('app_tokens_production', storedForm(testTokens(phone, 'first')));
  const controller = new AppController(phone.deps);
  controller.handleIncomingLink('https://www.tavlo.test/artwork/7');
  await Promise.all([controller.start(), preloadScreen('main')]);
  const images = new ImageLoader(async () => new Uint8Array([1]));
  const place = showView(<AppRoot controller={controller} images={images} />);
  const linked = () => place.querySelector('[data-testid="detail-close"]');
  await expect.poll(linked).not.toBe(null);
  // A page that opened and was closed again by a late step would pass the poll above; the second
  // look after 300 ms catches it.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(linked()).not.toBe(null);
});

test('the page of a link that comes while the app starts opens with the main screen, and stays', async () => {
  const last = config({ native_detail: true });
  const { answer, find, phone } = await startAgain(last, 'https://www.tavlo.test/artwork/7');
  expect(find('detail-close')).toBe(null);
  // Replaced before the answer, because the service of startAgain would go on refusing with
  // session_revoked and end the session under the page.
  phone.service = () => ({ json: { ok: true } });
  await answer(last);
  await expect.poll(() => find('detail-close')).not.toBe(null);
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(find('detail-close')).not.toBe(null);
});

test('a session that has ended is told of once the main screen stands, with its notice', async () => {
  const { answer, controller, phone } = await startAgain();
  // The service goes on refusing here. The stage is main right after the start and turns to login
  // only afterwards, so the notice has a screen to appear on.
  await answer(config());
  expect(controller.stage.value).toBe('main');
  await expect.poll(() => controller.stage.value).toBe('login');
  // A trial click does the checks of a real one without pressing, so it fails if the notice is
  // hidden or covered.
  await page.getByText('在别处登录了').first().click({ trial: true });
  expect(phone.storage.values.has('app_tokens_production')).toBe(false);
});

test.each([
  ['a closed version', config({}, { update_required: true }), 'updateRequired'],
  ['no network', { fault: 'socket' }, 'offline'],
] as [string, TestAnswer, string][])('%s stops the start, and ends no session', async (_, reply, stage) => {
  const { answer, controller, find, phone } = await startAgain();
  await answer(reply);
  await expect.poll(() => find('main-shell')).toBe(null);
  // Leaves time for a sign-out that the earlier 401 answers might still cause, since those must
  // not count when the start stops here.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect([controller.stage.value, controller.api.tokens.isSignedIn]).toEqual([stage, true]);
  expect(phone.storage.values.has('app_tokens_production')).toBe(true);
});

test('what was switched off since the last visit is never seen: the web page takes its place', async () => {
  const { answer, find, phone } = await startAgain();
  const seen: unknown[] = [];
  // Notes the home list after each batch of changes while the shell can be used, so that a list
  // drawn only for a moment is caught too.
  const observer = new MutationObserver(() => {
    if (find('main-shell')?.matches(':not([inert])')) seen.push(find('home-list'));
  });
  observer.observe(document.body, { subtree: true, childList: true, attributes: true });
  phone.service = () => ({ json: { ok: true, code: 'signs-in' } });
  await answer(config({ native_home: false }));
  // `every` is true for an empty array, so the check below proves something only once at least one
  // look was taken.
  await expect.poll(() => seen.length).toBeGreaterThan(0);
  observer.disconnect();
  expect(seen.every((list) => list === null)).toBe(true);
  await expect.poll(() => phone.webViews.at(-1)?.calls).toEqual([expect.stringContaining('code=signs-in')]);
});

test('a finger that pulls the menu out finds it filled, however busy the phone is', async () => {
  // Callbacks for idle time are never run, so menu content that waits for a quiet moment is not
  // drawn before the pull.
  vi.stubGlobal('requestIdleCallback', () => 0);
  onTestFinished(() => void vi.unstubAllGlobals());
  const { answer, find, phone } = await startAgain();
  phone.service = () => ({ json: { ok: true } });
  await answer(config({ other: true }));
  await expect.poll(() => find('main-shell')?.matches(':not([inert])')).toBe(true);
  // Taps are ignored until then.
  await new Promise((resolve) => setTimeout(resolve, 350));
  expect(find('drawer-settings')).toBe(null);
  // Not far enough to open it.
  await dragFinger([5, 400], [65, 400], 100);
  // A pull of 60 pixels, from x = 5 to x = 65, has to fill the menu by itself.
  expect(find('drawer-settings')).not.toBe(null);
});

/**
 * Signs in a user whom the service asks to go through two steps first. `asGuest`: a guest who wants to do
 * something that needs an account.
 */
async function signInWithSteps(
  answerStep: (path: string) => TestAnswer,
  { asGuest = false, deps = {} }: { asGuest?: boolean; deps?: Partial<AppDependencies> } = {},
) {
  const session = { ok: true, access_token: 'a', refresh_token: 'r' };
  const phone = new TestPhone(({ url, method }) => {
    if (url.pathname === '/api/app/v1/auth/login') {
      // The address names the consent page and, encoded in `next`, /register/profile, so that one
      // step leads to the other.
      return { json: { ...session, next_url: '/account/consent?next=%2Fregister%2Fprofile' } };
    }
    if (!url.pathname.startsWith('/api/app/v1/account/'))
      return config({ native_account: true, guest_browse: asGuest });
    // Reading a step asks the test whether it is needed; sending one in always succeeds.
    return method === 'GET' ? answerStep(url.pathname) : { json: { ok: true } };
  });
  Object.assign(phone.deps, deps);
  phone.storage.values.set('privacy_consent_v1', '1');
  const controller = new AppController(phone.deps);
  const images = new ImageLoader(async () => new Uint8Array([1]));
  const place = showView(<AppRoot controller={controller} images={images} />);
  const find = (id: string) => place.querySelector(`[data-testid="${id}"]`);
  await controller.start();
  // Not awaited, because it settles only when the guest has signed in or given up, and the taps
  // for that come next.
  const wish = asGuest ? requireSignedIn(controller, 'queue') : undefined;
  if (wish) await page.getByTestId('guest-login-go').click();
  await page.getByTestId('login-account').fill('13800138000');
  await page.getByTestId('login-password').fill('geheim');
  await page.getByTestId('login-agree').click();
  await page.getByTestId('login-submit').click();
  // The wish is handed back inside an object: an async function that returned the promise itself
  // would wait for it. The sign-in may still be under way at this point.
  return { controller, find, wish };
}

test('the app begins once the new terms are agreed to and the profile is filled in', async () => {
  const { controller, find } = await signInWithSteps(() => ({ json: { ok: true, required: true } }));
  await page.getByTestId('consent-agree').click();
  await page.getByTestId('consent-accept').click();
  await page.getByTestId('setup-nickname').fill('小满');
  expect([controller.stage.value, find('main-shell')]).toEqual(['login', null]);
  await page.getByTestId('setup-submit').click();
  await expect.poll(() => find('main-shell')).not.toBe(null);
  await expect.poll(() => find('profile-setup-page')).toBe(null);
});

test('a session that ends on the way into the app leads back to the sign-in page, and says why', async () => {
  const { controller, find } = await signInWithSteps(() => ({
    status: 401,
    json: { ok: false, code: 'session_revoked', message: '在别处登录了' },
  }));
  await page.getByText('在别处登录了').first().click({ trial: true });
  expect([controller.stage.value, controller.api.tokens.isSignedIn]).toEqual(['login', false]);
  await expect.poll(() => find('consent-update-page')).toBe(null);
});

test.each([
  ['signs out', (app: AppController) => app.logout(), 'login-page'],
  ['is signed out', (app: AppController) => app.endSessionWithMessage('在别处登录了'), 'session-notice'],
])(
  'nothing is done for a guest who %s in a step, and nothing hides what shows then',
  async (_, leave, shown) => {
    const required = () => ({ json: { ok: true, required: true } });
    const { controller, find, wish } = await signInWithSteps(required, { asGuest: true });
    await page.getByTestId('consent-agree').click();
    await leave(controller);
    expect(await wish).toBe(false);
    await expect.poll(() => find('consent-update-page')).toBe(null);
    expect(find(shown)).not.toBe(null);
  },
);

test('whoever closes the sign-in page stays a guest, also when the service has just let them in', async () => {
  // Holds the sign-in open after the tokens have arrived, so that the page can be closed in
  // between.
  const cleared = deferred<void>();
  const deps = { clearWebCookies: () => cleared.promise };
  const { controller, find, wish } = await signInWithSteps(() => expect.fail(), { asGuest: true, deps });
  await expect.poll(() => controller.api.tokens.isSignedIn).toBe(true);
  await page.getByTestId('login-back').click();
  expect(await wish).toBe(false);
  // Only now can the held sign-in go on, and it must neither end the guest's visit nor bring back
  // the tokens.
  cleared.resolve();
  await expect.poll(() => find('login-page')).toBe(null);
  expect([controller.isGuest.value, controller.api.tokens.isSignedIn, layers.top]).toEqual([
    true,
    false,
    undefined,
  ]);
});

test('whoever comes back from a step without doing it is not asked at once by a screen that tries again', async () => {
  const phone = new TestPhone(() => config({ native_account: true }));
  phone.storage.values.set('privacy_consent_v1', '1');
  phone.storage.values.set('app_tokens_production', storedForm(testTokens(phone, 'first')));
  const controller = new AppController(phone.deps);
  const images = new ImageLoader(async () => new Uint8Array([1]));
  showView(<AppRoot controller={controller} images={images} />);
  await controller.start();
  // The shell sets the opener when it starts, which can be later than the end of the controller's
  // start.
  await expect.poll(() => controller.opener).toBeDefined();
  const refuse = () => recoverFromError(controller, new ApiError(403, 'profile_required', '请先完善资料。'));
  // Goes to the step and comes back with it undone, then fails once more at once: this second
  // refusal must give false without asking.
  const leaveStep = async () => {
    const asked = refuse();
    await page.getByTestId('gate-go').click();
    await asked;
    layers.back();
    await expect.poll(() => layers.layers).toEqual([]);
    expect(await refuse()).toBe(false);
  };
  await leaveStep();
  // After ten seconds on the phone's clock the gate must open again, or the next leaveStep finds
  // nothing to tap.
  phone.advance(10_000);
  await leaveStep();
  // What fails now was asked for with this tap.
  document.body.click();
  // The clock has not moved since the last refusal, so only the tap can let the gate open. Nobody
  // answers it here, so the promise is not awaited.
  void refuse();
  await expect.element(page.getByTestId('gate-go')).toBeVisible();
});
