/*
 * Drives the app controller against a simulated phone and service, and checks which stage it
 * reaches and what outlives a sign-out, a restart or a second window. The storage and the start
 * note belong to the phone, so a further `AppController` on the same `phone.deps` plays the next
 * start or another window. Deferred promises hold back a reply or the clearing of cookies, which
 * lets a test fix the order of events that would otherwise race.
 */
import { effect } from '@preact/signals';
import { expect, onTestFinished, test, vi } from 'vitest';
import { SettingsApi } from '../account/settings/settings-api.ts';
import { worksOf } from '../artwork/work-store.ts';
import { storedForm } from '../net/session-tokens.ts';
import { testTokens } from '../net/test-client.ts';
import { deferred, type TestAnswer, TestPhone, type TestService } from '../platform/test-dependencies.ts';
import { MiniAppDraftStore, readLeftDrafts } from '../state/draft-store.ts';
import { loadTags } from '../state/tag-catalogue.ts';
import { pickGalleryImages } from '../upload/gates/pick-gallery-images.ts';
import { AppController, type PathOpener } from './app-controller.ts';
import { recoverFromError } from './error-recovery.ts';
import { NavLayoutState } from './more/nav-layout-state.ts';
import { LastVisit } from './startup/last-visit.ts';

const bootstrap = (features = {}): TestAnswer => ({ json: { ok: true, features } });

/** An app whose user has agreed before; signed in when told so. */
function app(service: TestService, { signedIn = false, consent = '1' } = {}) {
  // The storage is filled before the controller is made, so its first start finds the consent and
  // the tokens as an earlier run would have left them. With `consent: '0'` the user still has to
  // be asked.
  const phone = new TestPhone(service);
  phone.storage.values.set('privacy_consent_v1', consent);
  if (signedIn) phone.storage.values.set('app_tokens_production', storedForm(testTokens(phone, 'first')));
  return { phone, controller: new AppController(phone.deps) };
}

test('nothing reaches the service before consent', async () => {
  const { phone, controller } = app(() => bootstrap(), { consent: '0' });
  await controller.start();
  expect(controller.stage.value).toBe('consent');
  expect(phone.requests).toEqual([]);
  // Accepting carries the start on by itself: the bootstrap request goes out and the stage reaches
  // 'login' without a second call of `start`.
  await controller.acceptPrivacyConsent();
  expect(controller.stage.value).toBe('login');
  expect(phone.requests[0]?.url.href).toBe(
    'https://www.tavlo.test/api/app/v1/bootstrap?platform=android&version=1.01.11',
  );
});

test('whoever has to agree anew, and does not, is asked first by the next start too', async () => {
  const { phone, controller } = app(() => bootstrap());
  await controller.start();
  // This removes the stored consent but not the start note, which the phone keeps apart from the
  // storage.
  phone.storage.values.clear();
  await new AppController(phone.deps).start();
  // Another window still stands open.
  await controller.reloadConfig();
  // The requests so far came from the earlier controllers. Emptying the list leaves just what
  // `next` sends.
  phone.requests.length = 0;
  const next = new AppController(phone.deps);
  await next.start();
  expect([next.stage.value, phone.requests]).toEqual(['consent', []]);
});

test('whoever agreed to former terms is asked before anything reaches the service', async () => {
  const { phone, controller } = app(() => bootstrap());
  await controller.start();
  phone.storage.values.delete('privacy_consent_v1');
  // The start note names the consent it was written under. An older name there, with the current
  // one gone from the storage, makes a user who agreed to former terms.
  phone.startNote = phone.startNote.replace('privacy_consent_v1', 'privacy_consent_v0');
  phone.requests.length = 0;
  const updated = new AppController(phone.deps);
  await updated.start();
  expect([updated.stage.value, phone.requests]).toEqual(['consent', []]);
});

test('storage that cannot be read at first does not spare the agreement', async () => {
  const { phone, controller } = app(() => bootstrap(), { consent: '0' });
  const { read } = phone.storage;
  // A failed read must not pass for an answer to the consent question. The start stops at
  // 'offline' with the storage named as the cause, and the next start, which can read again, asks.
  phone.storage.read = () => Promise.reject(new Error('locked'));
  await controller.start();
  expect([controller.stage.value, controller.isStorageRefused]).toEqual(['offline', true]);
  phone.storage.read = read;
  await controller.start();
  expect([controller.stage.value, phone.requests]).toEqual(['consent', []]);
});

// After the name come the service's features, what the phone has stored, the expected stage and
// whether the user is a guest. The second and third rows have the same feature: it makes a guest
// only where there is no session.
test.each([
  ['no session', {}, {}, 'login', false],
  ['no session, guests welcome', { guest_browse: true }, {}, 'main', true],
  ['a session', { guest_browse: true }, { signedIn: true }, 'main', false],
])('the start with %s', async (_name, features, stored, stage, isGuest) => {
  const { phone, controller } = app(() => bootstrap(features), stored);
  await controller.start();
  expect([controller.stage.value, controller.isGuest.value]).toEqual([stage, isGuest]);
  // Even where a session is stored, the first request goes out without its token.
  expect(phone.requests[0]?.headers.authorization).toBeUndefined();
});

test('a start that fails shows why, and goes on from there', async () => {
  // The service reads this variable at each request, so a new value changes what the next start of
  // the same controller meets.
  let answer: TestAnswer = { fault: 'socket' };
  const { phone, controller } = app(() => answer);
  await controller.start();
  expect([controller.stage.value, controller.offlineMessage]).toEqual([
    'offline',
    '网络连接失败，请检查网络后重试。',
  ]);
  // A message in the service's reply takes the place of the app's own text about the connection.
  answer = { status: 503, json: { ok: false, message: '正在维护' } };
  await controller.start();
  expect(controller.offlineMessage).toBe('正在维护');
  answer = bootstrap();
  phone.storage.read = () => Promise.reject(new Error('locked'));
  // Checked before the next start, as the two failures so far came from the network and the
  // service, not from the storage.
  expect(controller.isStorageRefused).toBe(false);
  await controller.start();
  expect([controller.stage.value, controller.isStorageRefused]).toEqual(['offline', true]);
});

test('a version that is too old leads to the update page', async () => {
  // The phone reports version 1.01.11, as the bootstrap address in the first test shows, and that
  // is below 2.0.
  const reply = { ok: true, min_version: '2.0', download_url: 'https://tavlo.test/app' };
  const { controller } = app(() => ({ json: reply }));
  await controller.start();
  expect([controller.stage.value, controller.requiredDownloadUrl]).toEqual([
    'updateRequired',
    'https://tavlo.test/app',
  ]);
});

test('a version that turns out to be too old while the user signs in leads there too', async () => {
  const { controller } = app(() => bootstrap());
  await controller.start();
  // The demand for an update comes from within the sign-in, out of the inner function handed to
  // `adoptSignIn`. The sign-in still runs to its end afterwards and must not replace the stage
  // that was set.
  await controller.adoptSignIn({ nextPath: '/register/profile' }, async () => async () => {
    controller.requireUpdate('');
    return undefined;
  });
  expect(controller.stage.value).toBe('updateRequired');
});

test.each<[string, TestAnswer | Promise<TestAnswer>]>([
  ['fails', { fault: 'socket' }],
  ['never answers', new Promise(() => {})],
])('signing out reaches the sign-in page though cookies fail and the service %s', async (_, answer) => {
  // Only the logout request gets the bad answer, so that the start before it succeeds.
  const { phone, controller } = app(
    (request) => (request.url.pathname.endsWith('/logout') ? answer : bootstrap()),
    { signedIn: true },
  );
  await controller.start();
  phone.deps.clearWebCookies = () => Promise.reject(new Error('host gone'));
  const leaving = controller.logout();
  // In the second row the reply never comes, so signing out cannot wait for it without a limit.
  await expect.poll(() => controller.stage.value).toBe('login');
  await leaving;
  expect(phone.storage.values.has('app_tokens_production')).toBe(false);
  // The cookies still cannot be cleared, which is reported as `false` and not thrown. A web page
  // must not open yet.
  expect(await controller.ensureCookiesCleared()).toBe(false);
});

test('web pages wait until the cookies of who signed out are cleared for good, also after a restart, and keep later ones', async () => {
  const { phone, controller } = app(() => bootstrap(), { signedIn: true });
  await controller.start();
  phone.deps.clearWebCookies = () => Promise.reject(new Error('no network'));
  await controller.logout();
  const clearWebCookies = vi.fn(async () => {});
  // Each call makes a new controller, as a restart would. That cookies are still to be cleared
  // must therefore be known from the phone, not from memory.
  const mayOpenPage = () => new AppController(phone.deps).ensureCookiesCleared();
  expect(await mayOpenPage()).toBe(false);
  Object.assign(phone.deps, { clearWebCookies });
  // From here on the test decides when time passes, and so when a clearing may count as lasting.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // The browser has not written it yet when the phone ends the app.
  expect([await mayOpenPage(), await mayOpenPage(), clearWebCookies.mock.calls.length]).toEqual([
    true,
    true,
    2,
  ]);
  // The two calls above each cleared the cookies again, hence 2. A minute later the clearing
  // counts as done, so a third restart gives `true` without another one, and cookies set since
  // then stay.
  await vi.advanceTimersByTimeAsync(60_000);
  expect([await mayOpenPage(), clearWebCookies.mock.calls.length]).toEqual([true, 2]);
});

test.each([
  ['signs out', (controller: AppController) => controller.logout()],
  ['is signed out', (controller: AppController) => controller.endSessionWithMessage('在别处登录了')],
])('who %s finds the sign-in page at once, and signs in without the former cookies', async (_, leave) => {
  const { phone, controller } = app(() => bootstrap(), { signedIn: true });
  await controller.start();
  const cleared = deferred<void>();
  // `underWay` counts the clearings that are running, and `most` the highest number at one time.
  // At the end, 1 and 0 mean that no two overlapped and that none outlasted the sign-in.
  let [underWay, most] = [0, 0];
  phone.deps.clearWebCookies = async () => {
    most = Math.max(most, ++underWay);
    await cleared.promise;
    underWay--;
  };
  const leaving = leave(controller);
  await expect.poll(() => controller.stage.value).toBe('login');
  const entering = controller.adoptSignIn({ nextPath: '/' });
  // The pause gives the sign-in time to go on too early. As long as the cookies are not cleared,
  // the stage has to stay at 'login'.
  await new Promise((resolve) => setTimeout(resolve, 10));
  expect(controller.stage.value).toBe('login');
  cleared.resolve();
  await Promise.all([leaving, entering]);
  // A late one would take the cookies of the new session.
  expect([controller.stage.value, most, underWay]).toEqual(['main', 1, 0]);
});

test.each([
  ['signed out', (controller: AppController) => controller.logout()],
  ['was signed out by the service', ({ api }: AppController) => api.requestJson('GET', '/api/x')],
])('the phone still knows that somebody %s if it ends the app at once', async (_, leave) => {
  const { phone, controller } = app(() => bootstrap(), { signedIn: true });
  await controller.start();
  phone.service = () => ({ status: 401, json: { ok: false, code: 'session_revoked' } });
  // After the first deletion every write hangs, as if the phone had ended the app at that moment.
  // What the next start must know and is saved through `write` has to be saved before the tokens
  // are deleted.
  phone.storage.delete = async (key) => {
    phone.storage.values.delete(key);
    phone.storage.write = () => new Promise(() => {});
  };
  // In the second row the request itself is refused. That error is expected here and dropped.
  await leave(controller).catch(() => {});
  expect(phone.storage.values.has('app_tokens_production')).toBe(false);
  expect(await new AppController(phone.deps).formerPictures.isThere()).toBe(true);
});

test('requests that hear together of the end of a session leave one notice', async () => {
  const { controller } = app(() => bootstrap(), { signedIn: true });
  await controller.start();
  // Both calls begin before either has finished. Taking the notice empties it, so the second take
  // gives an empty text.
  await Promise.all([1, 2].map(() => controller.endSessionWithMessage('在别处登录了')));
  expect([controller.takeSignOutNotice(), controller.takeSignOutNotice()]).toEqual(['在别处登录了', '']);
  // Nobody is signed in any more, so a message that comes this late must leave no notice.
  await controller.endSessionWithMessage('迟到的回复');
  expect(controller.takeSignOutNotice()).toBe('');
});

test.each([
  ['the service has ended', '在别处登录了', () => {}],
  [
    'its user has ended in another window',
    '已退出登录，请重新登录。',
    (phone: TestPhone) => {
      // The tokens vanish from the storage behind the controller's back. The notice expected in
      // this row is the app's own text, although the service sends its message here too.
      phone.storage.values.delete('app_tokens_production');
      phone.advance(3_600_000);
    },
  ],
])(
  'a session that %s leads to the sign-in page, though nobody waits for the request that hears of it',
  async (_, notice, end) => {
    const { phone, controller } = app(() => bootstrap(), { signedIn: true });
    await controller.start();
    phone.service = () => ({
      status: 401,
      json: { ok: false, code: 'session_revoked', message: '在别处登录了' },
    });
    end(phone);
    // Both errors are swallowed, so no caller tells the controller about them. It has to learn of
    // the ended session from its API client, and two refusals must still make one notice.
    await Promise.all(
      ['/api/x', '/api/y'].map((path) => controller.api.requestJson('GET', path).catch(() => {})),
    );
    await expect.poll(() => controller.stage.value).toBe('login');
    expect([controller.takeSignOutNotice(), controller.takeSignOutNotice()]).toEqual([notice, '']);
  },
);

test('who signs out is told nothing of a session that has ended', async () => {
  const { phone, controller } = app(() => bootstrap(), { signedIn: true });
  await controller.start();
  const cleared = deferred<void>();
  // Holding the clearing open keeps the sign-out unfinished while the request below is refused.
  Object.assign(phone.deps, { clearWebCookies: () => cleared.promise });
  const leaving = controller.logout();
  // The tokens go before the cookies are cleared, so this comes true while `logout` is still
  // waiting.
  await expect.poll(() => controller.api.tokens.isSignedIn).toBe(false);
  // A page that has just opened goes on asking for what it shows.
  const { message } = await controller.api.requestJson('POST', '/api/x').catch((error) => error);
  // The refusal is reported in the middle of the sign-out. The user left by choice, so it must not
  // become a notice.
  await Promise.all([controller.endSessionWithMessage(message), cleared.resolve(), leaving]);
  expect([controller.stage.value, controller.takeSignOutNotice()]).toEqual(['login', '']);
});

test("a late reply about the former user is dropped, and their drafts go with another's sign-in", async () => {
  const late = deferred<TestAnswer>();
  const { phone, controller } = app(
    (request) => (request.url.pathname === '/api/user/handle' ? late.promise : bootstrap()),
    { signedIn: true },
  );
  await controller.start();
  // This load begins under the stored session, and its reply is held back until two other sign-ins
  // have taken place.
  const loading = controller.accounts.refresh();
  const adopt = (uid: number) =>
    controller.adoptSignIn({ account: { uid, displayName: `用户${uid}`, handle: '' }, nextPath: '/' });
  await adopt(1);
  phone.storage.values.set('mini_draft_booking_new-0', 'client data');
  await controller.logout();
  // The same user comes back, so the draft stays. The sign-in of user 2 further down removes it.
  await adopt(1);
  expect(phone.storage.values.has('mini_draft_booking_new-0')).toBe(true);
  await adopt(2);
  expect(phone.storage.values.has('mini_draft_booking_new-0')).toBe(false);
  // `AccountState` remembers the session a load began under and drops the result once that session
  // is over. Without this, uid 9 would replace user 2.
  late.resolve({ json: { ok: true, uid: 9 } });
  await loading;
  expect(controller.accounts.account.value?.displayName).toBe('用户2');
});

test.each([
  ['are not read by another one, though the phone ended the app as they signed in', 2, []],
  ['stay for them, also when it starts without a network', 1, [{ client: '小白' }]],
])('drafts of who signed out %s', async (_, userId, found) => {
  const { phone, controller } = app(() => bootstrap());
  await controller.start();
  await controller.adoptSignIn({ account: { uid: 1, displayName: '甲', handle: '' }, nextPath: '/' });
  const form = new MiniAppDraftStore(phone.deps, 'booking', 7);
  form.saveSoon({ client: '小白' });
  // The form is closed right after `saveSoon`. The second row expects to find the draft, so
  // closing must not lose a save that is still waiting.
  form.close();
  await controller.logout();
  // The session is started in the tokens alone, without `adoptSignIn`, as if the app had ended
  // halfway through the sign-in. It is left to the next start to notice whether the user is
  // another one.
  await controller.api.tokens.startSession({ ...testTokens(phone, 'next'), userId });

  // With the service out of reach, whose drafts these are has to be settled from what the phone
  // holds.
  phone.service = () => ({ fault: 'socket' });
  await new AppController(phone.deps).start();
  const left = await readLeftDrafts(phone.deps.secureStorage, 'booking', 7);
  expect(left.map(({ data }) => data)).toEqual(found);
});

test('the next start knows how the user has arranged the navigation, and after signing out no more', async () => {
  const { phone, controller } = app(() => bootstrap(), { signedIn: true });
  await controller.start();
  const shown = new NavLayoutState(controller.api, controller.lastVisit);
  await shown.load();
  // Each call builds the layout from the start note alone, which is all that a new start would
  // have before anything is loaded.
  const known = () => new NavLayoutState(controller.api, new LastVisit(phone.deps.startNote)).layout.value;
  expect(known()).toEqual(shown.layout.value);
  expect(known()).toBeDefined();
  await controller.logout();
  expect(known()).toBeUndefined();

  // In another window somebody else has signed in since.
  new LastVisit(phone.deps.startNote).keep('nav', { slots: [] });
  expect(known()).toBeDefined();
  // This window's sign-in has to drop an arrangement that it did not write itself, since the note
  // is shared with the other window.
  await controller.adoptSignIn({ nextPath: '/' });
  expect(known()).toBeUndefined();
});

test('a new password keeps its user signed in, though another request hears first that the old tokens are gone', async () => {
  const changed = deferred<TestAnswer>();
  const refusal = { status: 401, json: { ok: false, code: 'session_revoked', message: '请重新登录' } };
  const answers: Record<string, TestAnswer | Promise<TestAnswer>> = {
    '/api/app/v1/bootstrap': bootstrap(),
    '/api/app/v1/settings/password': changed.promise,
  };
  // A path that is not in the table is refused with 401, as if the change of password had already
  // ended the old tokens.
  const { controller } = app(({ url }) => answers[url.pathname] ?? refusal, { signedIn: true });
  await controller.start();
  const changing = new SettingsApi(controller.api).changePassword('old', 'new');
  const error = await controller.api.requestJson('GET', '/api/badge').catch((failure) => failure);
  // The reply with the new tokens is still held back at this point. The refusal counts as dealt
  // with, and the session must not be ended because of it.
  expect(await recoverFromError(controller, error)).toBe(true);
  const tokens = { access_token: 'n', refresh_token: 'r', expires_in: 3600, access_expires_in: 3600 };
  changed.resolve({ json: { ok: true, tokens: { ...tokens, session_id: 1 } } });
  await changing;
  // A timer runs after the promise callbacks that are already waiting, so whatever the change sets
  // off has settled before the checks.
  await new Promise((resolve) => setTimeout(resolve));
  // A screen that says so only now shows the message, and can try again.
  expect(await recoverFromError(controller, error)).toBe(false);
  expect([controller.stage.value, controller.api.tokens.isSignedIn]).toEqual(['main', true]);
});

test('a main screen that begins anew takes over no request of the one that was dropped', async () => {
  const [config, late] = [deferred<TestAnswer>(), deferred<TestAnswer>()];
  // The replies are handed out in order: the first request for tags gets the one that is held
  // back, the second an empty list at once.
  const tags = [late.promise, { json: [] }];
  const phone = new TestPhone(({ url }) =>
    url.pathname === '/api/catalog/tags' ? tags.shift()! : config.promise,
  );
  // The note tells of a user who has agreed and was last on the main screen, together with the
  // config known then.
  phone.startNote = JSON.stringify({ consent: 'privacy_consent_v1', stage: 'main', config: { ok: true } });
  phone.storage.values.set('privacy_consent_v1', '1');
  phone.storage.values.set('app_tokens_production', storedForm(testTokens(phone, 'first')));
  const controller = new AppController(phone.deps);
  const starting = controller.start();
  controller.api.turn.hold();
  const former = loadTags(controller.api).catch(() => 'lost');
  // One reply left means that the first request has reached the service and taken the late one.
  await expect.poll(() => tags.length).toBe(1);
  let shown: unknown;
  // The effect runs at once and again when the stage changes, so `shown` ends up with the tags
  // asked for by the main screen as it last began.
  const stop = effect(() => {
    if (controller.stage.value === 'main') shown = loadTags(controller.api);
  });
  // This reply switches on a feature that the config in the note lacks, so the main screen has to
  // begin anew.
  config.resolve(bootstrap({ native_home: true }));
  await starting;
  stop();
  // The late reply comes after its main screen was dropped. The former load must have failed,
  // giving 'lost', while the new one has the reply to its own request.
  late.resolve({ json: [] });
  expect([await former, await shown]).toEqual(['lost', []]);
});

test('a link from outside waits until it can be opened; a newer version is offered once', async () => {
  const { controller } = app(() => ({ json: { ok: true, features: {}, update_available: true } }));
  controller.handleIncomingLink('https://tavlo.test/u/alice');
  // A link to a foreign host is ignored and must not push out the one that is already waiting.
  controller.handleIncomingLink('https://evil.test/u/mallory');
  await controller.start();
  expect([controller.shouldOfferUpdate(), controller.shouldOfferUpdate()]).toEqual([true, false]);
  await controller.adoptSignIn({ nextPath: '/' });
  // The link comes out as a path within the app, with `f=direct` added, and can be taken once.
  expect([controller.takePendingPath(), controller.takePendingPath()]).toEqual([
    '/u/alice?f=direct',
    undefined,
  ]);
});

test('an app that the phone ended under the picker for uploads starts with their page', async () => {
  const { controller, phone } = app(() => bootstrap(), { signedIn: true });
  let kept = '';
  const pickImages = async () => {
    // Read while the picker is open, the moment at which the phone may end the app. The link kept
    // then is what brings the user back to the upload page.
    kept = phone.keptLink;
    return [];
  };
  await pickGalleryImages({ deps: { ...phone.deps, pickImages } }, undefined);
  controller.handleIncomingLink(kept);
  await controller.start();
  expect(controller.takePendingPath()).toBe('/upload');
});

test('a link from outside is kept over what the service asks for first, reloads and an ended session', async () => {
  const { phone, controller } = app(() => bootstrap());
  const link = 'https://tavlo.test/u/alice';
  const path = '/u/alice?f=direct';
  controller.handleIncomingLink(link);
  await controller.start();
  await controller.adoptSignIn({ nextPath: '/register/profile' });
  // The path that the service asks for is handed out first. The link stays on the phone until its
  // own turn, and taking it empties `keptLink`.
  expect([controller.takePendingPath(), phone.keptLink]).toEqual(['/register/profile', link]);
  expect([controller.takePendingPath(), phone.keptLink]).toEqual([path, '']);

  // The first request of its page hears that the session has ended.
  phone.advance(20_000);
  // The link was taken twenty seconds ago, which is recent enough for the ended session to bring
  // it back for the next sign-in.
  await controller.endSessionWithMessage('在别处登录了');
  expect(phone.keptLink).toBe(link);
  await controller.adoptSignIn({ nextPath: '/' });
  expect([controller.takePendingPath(), controller.takePendingPath()]).toEqual([path, undefined]);

  // An hour after it was taken the link no longer comes back, so the sign-in leads nowhere in
  // particular.
  phone.advance(3_600_000);
  await controller.endSessionWithMessage('在别处登录了');
  await controller.adoptSignIn({ nextPath: '/' });
  expect(controller.takePendingPath()).toBeUndefined();
});

test('a link from outside is kept while a guest signs in over its page, and not for who looks around', async () => {
  const { phone, controller } = app(() => bootstrap({ guest_browse: true }));
  const link = 'https://tavlo.test/u/alice';
  controller.handleIncomingLink(link);
  await controller.start();
  const open = new Set([controller.takePendingPath()]);
  controller.opener = { isOpen: (path) => open.has(path) } as PathOpener;
  expect(phone.keptLink).toBe('');
  // `holdLink` puts the link back on the phone for as long as the guest signs in, and the function
  // it returns takes it away again.
  const letGo = controller.holdLink();
  expect(phone.keptLink).toBe(link);
  letGo();
  expect(phone.keptLink).toBe('');
  open.clear();
  // The page of the link is no longer open, so there is nothing to hold.
  controller.holdLink();
  expect(phone.keptLink).toBe('');
});

test('whoever goes on as a guest while signing in takes long stays one', async () => {
  const { phone, controller } = app(() => bootstrap({ guest_browse: true }));
  await controller.start();
  const works = worksOf(controller.api);
  const cleared = deferred<void>();
  // The clearing is held open so that the sign-in cannot finish before the user chooses to go on
  // as a guest.
  Object.assign(phone.deps, { clearWebCookies: () => cleared.promise });
  await controller.api.tokens.startSession(testTokens(phone, 'new'));
  const account = { uid: 1, displayName: '甲', handle: '' };
  const entering = controller.adoptSignIn({ account, nextPath: '/' });
  controller.browseAsGuest();
  cleared.resolve();
  await entering;
  // The sign-in ran to its end after that choice, and must not turn the guest into a signed-in
  // user.
  expect(controller.isGuest.value).toBe(true);
  // The works that the guest's pages share are kept, also after another sign-in.
  await controller.api.tokens.startSession(testTokens(phone, 'newer'));
  // `toBe` compares identity: it has to be the same store, not an equal one, or pages that are
  // open would lose what they share.
  expect(worksOf(controller.api)).toBe(works);

  await controller.logout();
  controller.browseAsGuest();
  // Read back from the start note as the next start would: it remembers the main screen and that
  // the visitor was a guest.
  const { stage, wasGuest } = new LastVisit(phone.deps.startNote);
  expect([stage, wasGuest]).toEqual(['main', true]);
});
