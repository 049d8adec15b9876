/*
 * Tests the web pages through whole requests to a running service, mostly by looking for texts and
 * links in the HTML. `enter` takes the way of the app, from token to code to cookie, and `open`
 * then reads a page with that cookie, or as a guest without one. Each test gets its own service.
 * Several lean on the sample data, such as account 1001 and queue 301.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Json } from '../core/area.ts';
import { startService } from '../test-service.ts';

let service: Awaited<ReturnType<typeof startService>>;
beforeEach(async () => {
  service = await startService();
});
afterEach(() => service.close());

/**
 * Redirects come back as they are and aren't followed, so that tests can check the status and
 * `location`.
 */
const open = (path: string, cookie = '') => service.call('GET', path, { headers: { cookie } });

/**
 * Returns the used `path` as well, so that a test can try the same code a second time.
 */
async function enter(next: string) {
  const { access_token: token } = await service.signIn();
  const { code } = (await service.call('POST', '/api/app/v1/auth/web-session', { token })).json;
  const path = `/app/session?code=${code}&next=${encodeURIComponent(next)}`;
  const reply = await open(path);
  // Keeps the `name=value` part in front of the first semicolon, which is what a browser would
  // send back.
  const cookie = reply.headers.get('set-cookie')?.split(';')[0] ?? '';
  return { token, path, cookie, location: reply.headers.get('location') };
}

test('the app signs its web pages in with a code that counts once', async () => {
  expect((await open('/settings?a=1')).headers.get('location')).toBe('/login?next=%2Fsettings%3Fa%3D1');
  const { path, cookie, location } = await enter('/settings?tab=关于');
  // A header can't carry the Chinese letters, so the target comes back percent-encoded.
  expect(location).toBe('/settings?tab=%E5%85%B3%E4%BA%8E');
  expect((await open('/settings', cookie)).text).toContain('林夏');
  expect((await open(path)).status).toBe(401);
});

// Each of these could take a browser to another host if it were used as it stands. The third does
// so only once its `..` is resolved: `/a/..//evil.example` becomes `//evil.example`.
test.each(['//evil.example/x', 'https://evil.example', '/a/..//evil.example', '/\\evil.example', ''])(
  'a sign-in never leads to "%s"',
  async (next) => expect((await enter(next)).location).toBe('/'),
);

test('the end of the app session ends its web pages too', async () => {
  const { token, cookie } = await enter('/');
  await service.signIn();
  await service.call('POST', '/logout', { headers: { cookie } });
  expect((await open('/settings', cookie)).status).toBe(302);
  expect((await service.call('GET', '/api/user/handle', { token })).json.code).toBe('session_revoked');
});

test('texts of users stay texts', async () => {
  const { token } = await enter('/');
  const body = { display_name: '<img src=x onerror=alert(1)>' };
  await service.call('PATCH', '/api/app/v1/settings/profile', { token, body });
  // Opened without a cookie, so this is the profile as guests see it.
  const { text } = await open('/profile/1001');
  expect(text).toContain('&lt;img src=x');
  expect(text).not.toContain('<img src=x');
});

test('a shoot plan leads to its order in the ledger, and is shown to its owner alone', async () => {
  const { token, cookie } = await enter('/');
  // Prices are in hundredths: 30_000 has to show up as ¥300, and the deposit of 10_000 as ¥100.
  const body = {
    ...{ client_cn: '阿柚', date: '2026-11-20', start_time: '09:00', character_text: '巡林人' },
    ...{ price_total: 30_000, deposit: 10_000, deposit_received: true, queue_id: 301, note: '带梯子' },
  };
  const { booking } = (await service.call('POST', '/api/bookings/orders', { token, body })).json;
  const { booking_id: id } = booking as { booking_id: number };
  const path = `/mini-apps/shoot-plans/booking/${id}`;
  const { text } = await open(path, cookie);
  // The closing quote after 301 makes sure that the link ends there and isn't the start of a
  // longer id.
  for (const fact of ['阿柚 · 巡林人', '09:00', '¥300', '¥100（已收）', '带梯子', '/reference-queues/301"']) {
    expect(text).toContain(fact);
  }
  expect(text).toContain(`href="/mini-apps/bookings/${id}"`);
  expect((await open(path)).headers.get('location')).toBe(`/login?next=${encodeURIComponent(path)}`);
});

test('the owner of a work deletes it on the page of the own works, and nobody else', async () => {
  const { token, cookie } = await enter('/');
  const page = '/profile?manage=1';
  // Takes the first work that the manage page offers for deletion.
  const [, id = ''] = /name="id" value="(\d+)"/.exec((await open(page, cookie)).text) ?? [];
  const remove = (headers: Record<string, string>, work: string) =>
    service.call('POST', '/profile', { headers, body: { id: work } });
  const foreign = (await service.call('GET', '/api/images?sort=time&limit=60', { token })).json
    .items as Json[];
  // The sample feed must hold a work of another account, or there is nothing to try the refusal
  // on.
  const other = foreign.find(({ uploader_id }) => uploader_id !== 1001)!;
  // A guest is redirected, while a member who names the work of another gets a 403.
  expect([(await remove({}, id)).status, (await remove({ cookie }, String(other.image_id))).status]).toEqual([
    302, 403,
  ]);
  // The guest tried this very id, so it must still be there before the owner deletes it.
  expect((await open(page, cookie)).text).toContain(`value="${id}"`);
  await remove({ cookie }, id);
  expect((await open(page, cookie)).text).not.toContain(`value="${id}"`);
  expect((await open(`/artwork/${other.image_id}`)).status).toBe(200);
});

test('the region of an account is set where the pages name it', async () => {
  const { token, cookie } = await enter('/');
  const body = { city1: '510100', city2: '', city3: '330100' };
  await service.call('POST', '/settings', { headers: { cookie }, body });
  const { regions } = (await service.call('GET', '/api/settings/active-regions', { token })).json;
  // The empty second choice is dropped, and the others keep their order.
  expect((regions as Json[]).map(({ code }) => code)).toEqual(['510100', '330100']);
  expect((await open('/settings', cookie)).text).toContain('<option value="510100" selected>');
});

test('a place that waits for review leads to works for nobody but who has proposed it', async () => {
  const { token, cookie } = await enter('/');
  const { library } = (await service.call('GET', '/api/places?city=330200&q=影棚', { token })).json;
  const [place] = library as Json[];
  // Makes sure that the sample place is still pending; otherwise the guest's empty result below
  // would prove nothing.
  expect(place?.pending).toBe(true);
  const path = `/search?place=${place?.place_id}`;
  expect((await open(path, cookie)).text).toContain('月下持剑');
  expect((await open(path)).text).toContain('没有找到匹配的作品');
});

test('a work that was looked at stands in the history', async () => {
  const { cookie } = await enter('/');
  const work = '/artwork/202609180009';
  // Checked before the visit too, so that the link can only come from opening the work.
  expect((await open('/history', cookie)).text).not.toContain(work);
  await open(work, cookie);
  expect((await open('/history', cookie)).text).toContain(work);
});

test('every link of the pages leads somewhere', async () => {
  const { cookie } = await enter('/');
  // The set is both the list of pages to open and the memory of those already found. Iterating a
  // set also reaches values added on the way, so the loop below goes on until no page brings a new
  // link.
  const seen = new Set([
    '/',
    '/manual',
    '/mini-apps',
    '/articles',
    '/ranking',
    '/following',
    '/favorites',
    '/profile?manage=1',
    '/mini-apps/shoot-plans/new?date=2026-11-20&start=09:00',
  ]);
  // Works look alike: a few of them tell enough.
  const isOneMore = (link: string, kind: string) =>
    link.startsWith(kind) && [...seen].filter((path) => path.startsWith(kind)).length >= 10;
  for (const path of seen) {
    const { status, text } = await open(path, cookie);
    // Comparing the path along with the result makes a failure name the broken page.
    expect([path, status < 400]).toEqual([path, true]);
    for (const [, link = ''] of text.matchAll(/(?:href|src|action)="(\/[^"]*)"/g)) {
      if (isOneMore(link, '/artwork/') || isOneMore(link, '/images/')) continue;
      // Links stand escaped in the HTML, so `&amp;` has to become `&` again before the path is
      // opened. `/logout` takes a POST, and a GET would end at the page for missing paths.
      if (link !== '/logout' && link !== '/settings/avatar') seen.add(link.replaceAll('&amp;', '&'));
    }
  }
  // The nine starting paths alone can't reach this number, so it fails if the links are no longer
  // found.
  expect(seen.size).toBeGreaterThan(60);
  expect((await open('/nowhere')).headers.get('content-type')).toContain('text/html');
  expect((await open('/api/nowhere')).json.code).toBe('not_found');
});
