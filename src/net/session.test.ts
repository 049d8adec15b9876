/*
 * Drives the client and its token store through expiry, refresh, sign-out and sessions shared
 * between windows. A test phone supplies the clock, the storage and the recorded requests, and a
 * handler answers each request, often through a deferred promise that holds a reply back until
 * something else has happened. A second window is another `TokenStore` on the same storage, with
 * its own memory. `startSession` begins a different session, while `renew` puts new tokens into
 * the present one; many expectations rest on that difference.
 */
import { expect, test } from 'vitest';
import { deferred, type TestAnswer, type TestPhone } from '../platform/test-dependencies.ts';
import { ApiClient } from './api-client.ts';
import type { ApiError } from './api-error.ts';
import { testClient, testTokens } from './test-client.ts';
import { TokenStore } from './token-store.ts';

const refreshPath = '/api/app/v1/auth/refresh';
const ok: TestAnswer = { json: { ok: true } };
/**
 * `ok: false` marks the refusal as the service's own. Whether it ends the session depends on the
 * code: `app_token_expired` is not among the codes that do.
 */
const refused = (code: string): TestAnswer => ({ status: 401, json: { ok: false, code, message: code } });
/**
 * There is no `expires_in`, for which `parseSessionTokens` assumes 3600 seconds, and no session or
 * user id either.
 */
const renewed = (name: string): TestAnswer => ({
  json: { ok: true, access_token: `access-${name}`, refresh_token: `refresh-${name}` },
});

test('a token within a minute of its expiry is renewed before the request, an older one is not', async () => {
  const { phone, client, tokens } = await testClient((request) =>
    request.url.pathname === refreshPath ? renewed('second') : ok,
  );
  // 61,000 ms are left, 1,000 more than the margin in `needsRefresh`, so the first request goes
  // straight out.
  await tokens.renew(testTokens(phone, 'first', 61_000));
  await client.requestJson('GET', '/api/x');
  expect(phone.requests.map((request) => request.url.pathname)).toEqual(['/api/x']);
  // Now 59,000 ms are left, which is inside the margin, so a refresh has to come first.
  phone.advance(2000);
  await client.requestJson('GET', '/api/x');
  // The refresh itself carries no authorization header; the request after it already has the new
  // token.
  expect(phone.requests.slice(1).map((request) => request.headers.authorization)).toEqual([
    undefined,
    'Bearer access-second',
  ]);
  expect(phone.storage.values.get('app_tokens_production')).toContain('refresh-second');
});

test('callers of two clients with an expired token share one refresh and repeat once', async () => {
  const { phone, client } = await testClient((request) => {
    if (request.url.pathname === refreshPath) return renewed('second');
    // Only the renewed token is accepted, so both first tries fail and each caller depends on the
    // shared refresh.
    return request.headers.authorization === 'Bearer access-second' ? ok : refused('app_token_expired');
  });
  await Promise.all([
    client.requestJson('POST', '/api/a'),
    client.withTimeout(9).requestJson('GET', '/api/b'),
  ]);
  expect(phone.requests.filter((request) => request.url.pathname === refreshPath)).toHaveLength(1);
  // Two refused tries, one refresh and two repeats make five.
  expect(phone.requests).toHaveLength(5);
});

// The order of the steps matters: each failure before the last must leave the tokens in place, or
// the next request would have nothing to refresh with.
test('a refused refresh ends the session; a failed one, or one that a proxy answered, keeps it', async () => {
  let answer: TestAnswer = { fault: 'socket' };
  const { phone, client, tokens } = await testClient(() => answer);
  phone.advance(3_600_000);
  await expect(client.requestJson('GET', '/api/x')).rejects.toMatchObject({ status: 0 });
  // A success without tokens is no renewal: `parseSessionTokens` throws `bad_response`, and the
  // old tokens have to survive that.
  answer = { json: { ok: true } };
  await expect(client.requestJson('GET', '/api/x')).rejects.toMatchObject({ code: 'bad_response' });
  // The loop assigns the outer `answer`, which the handler returns. Neither reply has a code that
  // ends a session: the page cannot be read, and the JSON without a code becomes `http_401`.
  for (answer of [
    { status: 401, text: '<h1>Unauthorized</h1>' },
    { status: 401, json: { message: 'No API key found' } },
  ]) {
    await expect(client.requestJson('GET', '/api/x')).rejects.toMatchObject({ isSessionEnded: false });
  }
  expect(await tokens.read()).toBeDefined();
  answer = refused('app_refresh_expired');
  await expect(client.requestJson('GET', '/api/x')).rejects.toMatchObject({ isSessionEnded: true });
  expect(await tokens.read()).toBeUndefined();
});

test('whoever asks after the end of the session hears why it ended, until the app has left it', async () => {
  // The handler would refuse every request alike, so only the request count below shows that the
  // later calls fail without being sent.
  const { phone, client, tokens } = await testClient(() => refused('session_revoked'));
  await client.requestJson('GET', '/api/in-the-background').catch(() => {});
  for (const method of ['GET', 'POST']) {
    await expect(client.requestJson(method, '/api/x')).rejects.toMatchObject({ code: 'session_revoked' });
  }
  expect(phone.requests).toHaveLength(1);
  // `end` drops the remembered reason. From then on a POST fails as it does for anybody who is not
  // signed in.
  await tokens.end();
  await expect(client.requestJson('POST', '/api/x')).rejects.toMatchObject({ code: 'login_required' });
});

test('requests under way when the service ends the session are all told why', async () => {
  const answers = deferred<TestAnswer>();
  const refresh = deferred<TestAnswer>();
  const { phone, client } = await testClient(({ url }) =>
    url.pathname === refreshPath ? refresh.promise : answers.promise,
  );
  const failures = ['GET', 'POST'].map((method) => client.requestJson(method, '/api/x').catch((e) => e));
  // Both requests must have left with the valid token before the clock moves, or they would wait
  // for the refresh too.
  await expect.poll(() => phone.requests.length).toBe(2);
  phone.advance(3_600_000);
  failures.push(client.requestJson('GET', '/api/later').catch((e) => e));
  // The third request on the wire is the refresh; the GET for `/api/later` waits behind it.
  await expect.poll(() => phone.requests.length).toBe(3);
  answers.resolve(refused('session_replaced'));
  // The end of the session has to be known before the refresh is refused. The first reason then
  // wins over `app_refresh_invalid`, for the waiting request as well.
  await Promise.all(failures.slice(0, 2));
  refresh.resolve(refused('app_refresh_invalid'));
  const told = (await Promise.all(failures)).map((error) => (error as ApiError).code);
  expect(told).toEqual(['session_replaced', 'session_replaced', 'session_replaced']);
});

test('a refresh that ends after signing out does not sign in again', async () => {
  const reply = deferred<TestAnswer>();
  const { phone, client, tokens } = await testClient(() => reply.promise);
  phone.advance(3_600_000);
  const waiting = client.requestJson('GET', '/api/x');
  await expect.poll(() => phone.requests.length).toBe(1);
  // The handler gives every request the same open promise, so this await returns only because
  // `logout` does not wait for the service's answer.
  await client.logout();
  reply.resolve(renewed('late'));
  // The caller gets a lost connection rather than the late tokens, which must reach neither memory
  // nor storage.
  await expect(waiting).rejects.toMatchObject({ status: 0, code: 'network' });
  expect(await tokens.read()).toBeUndefined();
  expect(phone.storage.values.size).toBe(0);
});

test('an answer to the former user neither clears nor repeats in the new session', async () => {
  const reply = deferred<TestAnswer>();
  const { phone, client, tokens } = await testClient(() => reply.promise);
  const waiting = client.requestJson('POST', '/api/x');
  await expect.poll(() => phone.requests.length).toBe(1);
  // `startSession` makes this another session, so the refusal that follows concerns nobody who is
  // signed in now.
  await tokens.startSession(testTokens(phone, 'other'));
  reply.resolve(refused('session_revoked'));
  await expect(waiting).rejects.toMatchObject({ status: 0 });
  // A repeat would carry out one user's change under the token of another.
  expect(phone.requests).toHaveLength(1);
  expect((await tokens.read())?.accessToken).toBe('access-other');
});

test('a request that used the token from before a password change is repeated with the new one', async () => {
  const first = deferred<TestAnswer>();
  const { phone, client, tokens } = await testClient((request) =>
    request.headers.authorization === 'Bearer access-first' ? first.promise : ok,
  );
  const waiting = client.requestJson('POST', '/api/x');
  await expect.poll(() => phone.requests.length).toBe(1);
  // `renew` stays within the session, unlike `startSession` in the test before. `session_revoked`
  // then only tells that the old token is void, and the request may be sent again.
  await tokens.renew(testTokens(phone, 'changed'));
  first.resolve(refused('session_revoked'));
  await expect(waiting).resolves.toEqual({ ok: true });
  expect(phone.requests.at(-1)?.headers.authorization).toBe('Bearer access-changed');
});

// Both outcomes of the late refresh must be dropped: the refusal would sign the user out, and the
// tokens would overwrite those of the new password.
test.each([
  ['refused', refused('app_refresh_reused')],
  ['answered', renewed('late')],
])('a refresh under way during a password change, and then %s, leaves the new tokens', async (_, answer) => {
  const reply = deferred<TestAnswer>();
  const { phone, client, tokens } = await testClient((request) =>
    request.url.pathname === refreshPath ? reply.promise : ok,
  );
  phone.advance(3_600_000);
  const waiting = client.requestJson('GET', '/api/x');
  await expect.poll(() => phone.requests.length).toBe(1);
  // The refresh is on its way with the old refresh token when the new tokens arrive.
  await tokens.renew(testTokens(phone, 'changed'));
  reply.resolve(answer);
  await waiting;
  expect(phone.requests.at(-1)?.headers.authorization).toBe('Bearer access-changed');
  expect(phone.storage.values.get('app_tokens_production')).toContain('refresh-changed');
});

// The second row has no session id to compare, so the user ids 7 and 8 have to tell the two
// sign-ins apart.
test.each([
  ['of whom only the session is known', { sessionId: 2 }],
  ['of a service that names no sessions', { sessionId: undefined, userId: 8 }],
])('a window never goes on as the user who has signed in in another one, %s', async (_, other) => {
  const { phone, client, tokens } = await testClient(() => renewed('spent'));
  await tokens.startSession({ ...testTokens(phone, 'first'), userId: 7 });
  const otherWindow = new TokenStore(phone.storage);
  await otherWindow.startSession({ ...testTokens(phone, 'other'), ...other });
  // The expired token forces a refresh, and with it a look at what the other window has stored.
  phone.advance(3_600_000);
  await expect(client.requestJson('POST', '/api/x')).rejects.toMatchObject({ isSessionEnded: true });
  // Not even a refresh goes out, so the other user's refresh token is not spent.
  expect(phone.requests).toEqual([]);
  expect((await new TokenStore(phone.storage).read())?.accessToken).toBe('access-other');
});

/** Another window of the same phone. */
const openWindow = (phone: TestPhone, { clock, hosts }: ApiClient) =>
  new ApiClient({
    ...{ clock, hosts, httpClient: phone.deps.httpClient },
    tokens: new TokenStore(phone.storage),
  });

// Both windows belong to user 7, so each may take over what the other has stored, even under
// another session id.
test.each([
  ['lets several run', undefined],
  ['ends the former one', 'session_replaced'],
])('two windows signed in by hand stay so, hour after hour, where the service %s', async (_, ends) => {
  let newest = '';
  let sessionId = 0;
  const { phone, client } = await testClient(({ url, headers }) => {
    if (url.pathname !== refreshPath) {
      // In the strict row any token but the newest is refused with a code that ends sessions. A
      // window that is behind must then find the newer tokens in the storage instead of signing
      // out.
      return ends && headers.authorization !== `Bearer access-${newest}` ? refused(ends) : ok;
    }
    // The name grows with each refresh, so no two renewals give the same token and an outdated one
    // can be told apart.
    newest += ' renewed';
    const tokens = { access_token: `access-${newest}`, refresh_token: `refresh-${newest}` };
    return { json: { ok: true, ...tokens, session_id: sessionId } };
  });
  const other = openWindow(phone, client);
  for (const { tokens } of [client, other, client, other]) {
    newest = `${++sessionId}`;
    await tokens.startSession({ ...testTokens(phone, newest), sessionId, userId: 7 });
    // After one minute the tokens are still valid, so a window meets the other's sign-in without
    // expiry. The 60 minutes after that use them up, and a refresh is due.
    for (const minutes of [1, 60]) {
      phone.advance(minutes * 60_000);
      for (const window of [other, client]) await window.requestJson('POST', '/api/x');
    }
  }
  expect(await client.tokens.read()).toEqual(await other.tokens.read());
});

// The two sign-ins may differ in their session, so the shared user id 7 is what lets the other
// window follow the password change.
test('a new password in one window leaves the other one signed in, though both were signed in by hand', async () => {
  const { phone, client, tokens } = await testClient(({ headers }) =>
    headers.authorization === 'Bearer access-changed' ? ok : refused('session_revoked'),
  );
  const other = openWindow(phone, client);
  await other.tokens.startSession({ ...testTokens(phone, 'there'), sessionId: 2, userId: 7 });
  await tokens.startSession({ ...testTokens(phone, 'here'), userId: 7 });
  // Another request finds out first that the old tokens are invalid.
  await client.requestJson('GET', '/api/badge').catch(() => {});
  // The refused request before has already ended the session here. `renew` must still put the new
  // tokens in place.
  await tokens.renew(testTokens(phone, 'changed'));
  // The other window signed in with `there`, which the service refuses. It can succeed only with
  // the tokens that the first window has just stored.
  await other.requestJson('POST', '/api/x');
  expect((await other.tokens.read())?.accessToken).toBe('access-changed');
});

// The stored record names session 5 but no user, so the session id alone has to show that both
// windows belong together.
test('a session that an earlier version has stored goes on, in two windows too', async () => {
  const { phone, client, tokens } = await testClient(undefined, { signedIn: false });
  const stored = { access_token: 'a', refresh_token: 'r', session_id: 5 };
  const access_expires_at = '2026-05-01T03:00:00.000Z';
  phone.storage.values.set('app_tokens_production', JSON.stringify({ ...stored, access_expires_at }));
  await client.requestJson('POST', '/api/x');
  const otherWindow = new TokenStore(phone.storage);
  await otherWindow.read();
  // These tokens last two hours, so after the one hour below they are still good and the first
  // window can use them without a refresh.
  await otherWindow.renew({ ...testTokens(phone, 'renewed', 7_200_000), sessionId: 5 });
  phone.advance(3_600_000);
  await client.requestJson('POST', '/api/x');
  expect(phone.requests.map(({ headers }) => headers.authorization)).toEqual([
    'Bearer a',
    'Bearer access-renewed',
  ]);
  expect(await tokens.read()).toEqual(await otherWindow.read());
});

// The other window's fresh tokens belong to the session that was revoked. They must go from the
// storage too, not only from this window's memory.
test('a session that the service ended is over at once, though another window has renewed its tokens', async () => {
  const { phone, client, tokens } = await testClient(() => refused('session_revoked'));
  await new TokenStore(phone.storage).renew(testTokens(phone, 'fresh'));
  await expect(client.requestJson('GET', '/api/x')).rejects.toMatchObject({ code: 'session_revoked' });
  expect([await tokens.read(), phone.storage.values.size]).toEqual([undefined, 0]);
});

// Here the stored tokens belong to session 2. The refusal clears this window's memory but has to
// leave the storage alone.
test('a session that the service ended takes no later one of another window with it', async () => {
  const { phone, client, tokens } = await testClient(() => refused('session_revoked'));
  const otherWindow = new TokenStore(phone.storage);
  await otherWindow.startSession({ ...testTokens(phone, 'later'), sessionId: 2 });
  await client.requestJson('GET', '/api/x').catch(() => {});
  expect(await tokens.read()).toBeUndefined();
  expect(phone.storage.values.get('app_tokens_production')).toContain('refresh-later');
});

test('a sign-in that the phone cannot store lasts until the app closes', async () => {
  const { phone, client } = await testClient();
  const fail = () => Promise.reject(new Error('The disk is full.'));
  // With both calls failing, the tokens can live only in memory; neither signing in nor signing
  // out may reject because of it.
  Object.assign(phone.storage, { write: fail, delete: fail });
  await client.tokens.startSession(testTokens(phone, 'kept'));
  await client.requestJson('POST', '/api/x');
  await client.logout();
  // The logout request is polled for, since `logout` may return before it has been sent.
  await expect
    .poll(() => phone.requests.map(({ url }) => url.pathname))
    .toEqual(['/api/x', '/api/app/v1/auth/logout']);
});

test.each([
  ['takes nothing more', true],
  ['takes nothing more and forgets nothing', false],
])('a phone that %s renews its session all the same', async (_, deletes) => {
  // The service takes each refresh token once. Sending the stored old one again would be refused
  // as reused and would end the session.
  const spent = new Set<string>();
  const { phone, client } = await testClient(({ url, json }) => {
    if (url.pathname !== refreshPath) return ok;
    const { refresh_token: token } = json as { refresh_token: string };
    if (spent.has(token)) return refused('app_refresh_reused');
    // The size of the set counts the refreshes, so hour 1 gives `access-1`, hour 2 `access-2` and
    // hour 3 `access-3`.
    return renewed(String(spent.add(token).size));
  });
  const fail = () => Promise.reject(new Error('The disk is full.'));
  // When `deletes` is true the last argument is `false`, which `Object.assign` ignores, so
  // deleting goes on working.
  Object.assign(phone.storage, { write: fail }, !deletes && { delete: fail });
  for (let hour = 1; hour <= 3; hour++) {
    phone.advance(3_600_000);
    await client.requestJson('POST', '/api/x');
    expect(phone.requests.at(-1)?.headers.authorization).toBe(`Bearer access-${hour}`);
  }
  // No used-up token stays stored, where the next start or another window would send it again.
  expect(phone.storage.values.size).toBe(deletes ? 0 : 1);
});

test('a refresh that had to wait for its turn spends no token of a later session', async () => {
  const turn = deferred<void>();
  const { phone, client, tokens } = await testClient();
  // Stands for another window that holds the lock: the refresh is queued but has not yet sent
  // anything.
  phone.storage.exclusive = (_, action) => turn.promise.then(action);
  phone.advance(3_600_000);
  const waiting = client.requestJson('GET', '/api/x');
  await new Promise((resolve) => setTimeout(resolve));
  // This is awaited before the turn comes, so the test would hang if a sign-in had to queue for
  // the same lock.
  await tokens.startSession(testTokens(phone, 'other'));
  turn.resolve();
  await expect(waiting).rejects.toMatchObject({ status: 0 });
  // Once its turn comes, the refresh must notice that the session has changed and give up before
  // it sends the new refresh token.
  expect(phone.requests).toEqual([]);
});

test('a sign-in during the first read of the storage is not undone by it', async () => {
  const { phone, tokens } = await testClient(undefined, { signedIn: false });
  phone.storage.values.set('app_tokens_production', 'old and unreadable');
  const reading = tokens.read();
  // Nothing is awaited between the two calls, so the sign-in starts while the read is still open.
  // The read must then return the new tokens, not what it found in the storage.
  const writing = tokens.startSession(testTokens(phone, 'new'));
  expect((await reading)?.accessToken).toBe('access-new');
  await writing;
});

test('only GET goes out without a session, and "clear" can be turned off', async () => {
  const { phone, client } = await testClient(() => refused('session_revoked'), { signedIn: false });
  await expect(client.requestJson('POST', '/api/x')).rejects.toMatchObject({ code: 'login_required' });
  await expect(client.requestJson('GET', '/api/x')).rejects.toMatchObject({ code: 'session_revoked' });
  // The single entry is the GET, sent without a token; the POST failed before it reached the
  // network.
  expect(phone.requests.map((request) => request.headers.authorization)).toEqual([undefined]);

  const signedIn = await testClient(() => refused('session_revoked'));
  // The caller still gets the error, but the tokens stay. The same request without the option then
  // clears them.
  await signedIn.client.requestJson('GET', '/api/x', { clearSessionOnEnd: false }).catch(() => {});
  expect(await signedIn.tokens.read()).toBeDefined();
  await signedIn.client.requestJson('GET', '/api/x').catch(() => {});
  expect(await signedIn.tokens.read()).toBeUndefined();
});

test.each([
  ['is signed out at the next start', undefined],
  ['stays who signed in there', 'second'],
])('who signs out in one window while another renews the tokens %s', async (_, next) => {
  const { tokens, phone } = await testClient();
  const answer = deferred<ReturnType<typeof testTokens>>();
  const renewing = tokens.refresh(
    () => answer.promise,
    (failure: unknown) => Promise.reject(failure),
  );
  // Lets the refresh get as far as waiting for `answer`, so that the other window acts in the
  // middle of it.
  await new Promise((resolve) => setTimeout(resolve));
  const otherWindow = new TokenStore(phone.storage);
  await otherWindow.clear();
  if (next) await otherWindow.startSession({ ...testTokens(phone, next), sessionId: 2 });
  answer.resolve(testTokens(phone, 'fresh'));
  // The fresh tokens arrive for a session that is no longer stored. Keeping them would undo the
  // sign-out or overwrite the second user.
  await expect(renewing).rejects.toThrow();
  // Without a next user the expression is `undefined`, which stands for nobody signed in.
  expect((await new TokenStore(phone.storage).read())?.accessToken).toBe(next && `access-${next}`);
});

test('a window does not bring back the session that its user has ended in another one', async () => {
  const { phone, client } = await testClient(() => renewed('back'));
  // Only the storage is emptied; the first window still holds its tokens in memory. The handler
  // would renew them, so the window has to heed the empty storage.
  await new TokenStore(phone.storage).clear();
  phone.advance(3_600_000);
  await expect(client.requestJson('GET', '/api/x')).rejects.toMatchObject({ isSessionEnded: true });
  expect(phone.storage.values.size).toBe(0);
});

// The two outcomes differ in when they count. New tokens are stored even if the screen is dropped,
// while a refusal takes effect only for a screen that gets its turn.
test.each([
  ['new tokens are kept at once', renewed('second'), 'refresh-second', undefined],
  ['a refusal ends nothing yet', refused('app_refresh_expired'), 'refresh-first', 'app_refresh_expired'],
])('a screen that asks before its turn: %s', async (_, answer, stored, failure) => {
  const { phone, client } = await testClient(({ url }) => (url.pathname === refreshPath ? answer : ok));
  phone.advance(3_600_000);
  const paths = () => phone.requests.map(({ url }) => url.pathname);
  const ask = () => client.requestJson('GET', '/api/x').catch((error: ApiError) => error);
  const tokens = () => phone.storage.values.get('app_tokens_production');

  // The screen is never shown: its change is not sent, and its replies count as lost.
  client.turn.hold();
  const [lost, unsent] = [ask(), client.requestJson('POST', '/api/change').catch((error: ApiError) => error)];
  await expect.poll(paths).toContain(failure ? refreshPath : '/api/x');
  // Leaves time for a change of the storage that would come too early, so that the check below can
  // catch it.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(tokens()).toContain(stored);
  // `false` drops the screen: both calls fail with status 0, and the held POST is not sent
  // afterwards.
  client.turn.end(false);
  expect(await Promise.all([lost, unsent])).toMatchObject([{ status: 0 }, { status: 0 }]);
  expect(paths()).not.toContain('/api/change');
  expect(tokens()).toContain(stored);

  client.turn.hold();
  const heard = ask();
  // `true` gives the screen its turn. The same refusal now reaches the caller and clears the
  // stored tokens.
  client.turn.end(true);
  expect(await heard).toMatchObject(failure ? { code: failure } : { ok: true });
  expect(tokens() === undefined).toBe(failure !== undefined);
});

test('storage that fails as the app starts fails a screen that was dropped for it as a lost answer', async () => {
  const { phone, client } = await testClient(undefined, { signedIn: false });
  const broken = deferred<undefined>();
  phone.storage.read = () => broken.promise;
  client.turn.hold();
  const lost = client.requestJson('GET', '/api/x').catch((error: unknown) => error);
  // The screen is dropped before the storage fails, so the caller must see status 0 and not the
  // storage's own error.
  client.turn.end(false);
  broken.reject(new Error('The disk is broken.'));
  expect(await lost).toMatchObject({ status: 0 });
});

test('another window renews the tokens while one whose refresh has failed still waits for its turn', async () => {
  const { phone, client } = await testClient(() => ({ fault: 'socket' }));
  phone.advance(3_600_000);
  client.turn.hold();
  const failed = client.requestJson('GET', '/api/x').catch((error: unknown) => error);
  // The refresh has gone out and its failure is held back until the turn ends.
  await expect.poll(() => phone.requests.length).toBe(1);
  const fresh = testTokens(phone, 'fresh');
  const renewing = new TokenStore(phone.storage).refresh(
    async () => fresh,
    (failure) => Promise.reject(failure),
  );
  // This would hang if the first window kept the storage's lock while it waits for its turn.
  expect(await renewing).toEqual(fresh);
  client.turn.end(true);
  expect(await failed).toMatchObject({ status: 0 });
});
