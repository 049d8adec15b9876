import { afterEach, beforeEach, expect, test } from 'vitest';
import { startService } from '../test-service.ts';

let service: Awaited<ReturnType<typeof startService>>;
beforeEach(async () => {
  service = await startService();
});
afterEach(() => service.close());

const open = (path: string, cookie = '') => service.call('GET', path, { headers: { cookie } });

async function enter(next: string) {
  const { access_token: token } = await service.signIn();
  const { code } = (await service.call('POST', '/api/app/v1/auth/web-session', { token })).json;
  const path = `/app/session?code=${code}&next=${encodeURIComponent(next)}`;
  const reply = await open(path);
  const cookie = reply.headers.get('set-cookie')?.split(';')[0] ?? '';
  return { token, path, cookie, location: reply.headers.get('location') };
}

test('the app signs its web pages in with a code that counts once', async () => {
  expect((await open('/settings?a=1')).headers.get('location')).toBe('/login?next=%2Fsettings%3Fa%3D1');
  const { path, cookie, location } = await enter('/settings?tab=关于');
  expect(location).toBe('/settings?tab=%E5%85%B3%E4%BA%8E');
  expect((await open('/settings', cookie)).text).toContain('林夏');
  expect((await open(path)).status).toBe(401);
});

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
  const { text } = await open('/profile/1001');
  expect(text).toContain('&lt;img src=x');
  expect(text).not.toContain('<img src=x');
});

test('a shoot plan leads to its order in the ledger, and is shown to its owner alone', async () => {
  const { token, cookie } = await enter('/');
  const body = { client_cn: '阿柚', date: '2026-11-20', character_text: '巡林人' };
  const { booking } = (await service.call('POST', '/api/bookings/orders', { token, body })).json;
  const { booking_id: id } = booking as { booking_id: number };
  const path = `/mini-apps/shoot-plans/booking/${id}`;
  const { text } = await open(path, cookie);
  expect(text).toContain('阿柚 · 巡林人');
  expect(text).toContain(`href="/mini-apps/bookings/${id}"`);
  expect((await open(path)).headers.get('location')).toBe(`/login?next=${encodeURIComponent(path)}`);
});

test('a work that was looked at stands in the history', async () => {
  const { cookie } = await enter('/');
  const work = '/artwork/202609180009';
  expect((await open('/history', cookie)).text).not.toContain(work);
  await open(work, cookie);
  expect((await open('/history', cookie)).text).toContain(work);
});

test('every link of the pages leads somewhere', async () => {
  const { cookie } = await enter('/');
  const seen = new Set([
    '/',
    '/manual',
    '/mini-apps',
    '/articles',
    '/ranking',
    '/following',
    '/favorites',
    '/mini-apps/shoot-plans/new?date=2026-11-20&start=09:00',
  ]);
  // Works look alike: a few of them tell enough.
  const isOneMore = (link: string, kind: string) =>
    link.startsWith(kind) && [...seen].filter((path) => path.startsWith(kind)).length >= 10;
  for (const path of seen) {
    const { status, text } = await open(path, cookie);
    expect([path, status < 400]).toEqual([path, true]);
    for (const [, link = ''] of text.matchAll(/(?:href|src|action)="(\/[^"]*)"/g)) {
      if (isOneMore(link, '/artwork/') || isOneMore(link, '/images/')) continue;
      if (link !== '/logout' && link !== '/settings/avatar') seen.add(link.replaceAll('&amp;', '&'));
    }
  }
  expect(seen.size).toBeGreaterThan(60);
  expect((await open('/nowhere')).headers.get('content-type')).toContain('text/html');
  expect((await open('/api/nowhere')).json.code).toBe('not_found');
});
