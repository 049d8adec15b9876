/*
 * Runs the service over HTTP and checks start-up switches, the arrangement of the navigation bar,
 * avatars and reports. A new service is started before each test and closed after it, so nothing
 * that one test stores reaches the next. Signed-in requests go through ask, which carries the
 * token of the demo account; tests that need another account, or none, use service.call or fetch
 * directly.
 */
import sharp from 'sharp';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Json } from './core/area.ts';
import { startService } from './test-service.ts';

let service: Awaited<ReturnType<typeof startService>>;
let ask: (method: string, path: string, body?: Json | FormData) => ReturnType<typeof service.call>;
beforeEach(async () => {
  // One switch is turned off here, so that the first test can tell an override from a default.
  service = await startService({ switches: { native_bookings: false } });
  const { access_token: token } = await service.signIn();
  // The token is bound once per test, so ask keeps acting for the same user until the next test.
  ask = (method, path, body) => service.call(method, path, { token, body });
});
afterEach(() => service.close());

test('the start-up configuration names the switches of all areas, as the start overrides them', async () => {
  const { features } = (await service.call('GET', '/api/app/v1/bootstrap')).json;
  expect(features).toMatchObject({ guest_browse: true, native_account: true, native_bookings: false });
});

test('the navigation bar and the page "更多" stay as they were arranged', async () => {
  const path = '/api/app/v1/nav';
  const slots = ['bookings', 'search', 'availability'];
  await ask('POST', path, { slots });
  // The layout is sent apart from the slots, and the checks below expect both to hold: saving one
  // must not clear the other.
  await ask('POST', path, { layout: { order: [], pinned: ['publish'], hidden: ['color_assistant'] } });
  const { json } = await ask('GET', path);
  expect((json.slots as Json[]).map(({ key }) => key)).toEqual(slots);
  expect((json.visible as string[])[0]).toBe('publish');
  expect(json.visible).not.toContain('color_assistant');
  // A place named twice makes the request itself invalid, hence the bare 400; the next request is
  // well formed but needs a membership, which clients recognise by its code.
  expect((await ask('POST', path, { slots: ['search', 'search', 'ranking'] })).status).toBe(400);
  expect((await ask('POST', path, { slots: ['search', 'library', 'ranking'] })).json.code).toBe(
    'membership_required',
  );
  // Resetting the slots alone must leave the layout marked as customized.
  const reset = (await ask('POST', path, { reset: ['slots'] })).json;
  expect(reset.customized).toEqual({ slots: false, layout: true });
});

test('a former member keeps the library in the bar while changing the other places', async () => {
  const path = '/api/app/v1/nav';
  // Signs in anew for each arrangement, so no token has to outlast the year by which the clock is
  // moved.
  const arrange = async (...slots: string[]) => {
    const { access_token: token } = await service.signIn('13800138009');
    return (await service.call('POST', path, { token, body: { slots } })).json;
  };
  await arrange('search', 'library', 'ranking');
  service.pass(365 * 24 * 60);
  // The library was in the bar before the year passed, so it may stay. Once the next call has left
  // it out, putting it back is a new choice and is refused.
  expect((await arrange('bookings', 'library', 'ranking')).ok).toBe(true);
  await arrange('bookings', 'search', 'ranking');
  expect((await arrange('bookings', 'library', 'ranking')).code).toBe('membership_required');
});

const avatarPath = '/api/app/v1/settings/avatar';
/**
 * The file is named avatar.png whatever the bytes are, even for the WebP and the HTML below, so
 * the name cannot be what tells them apart.
 */
const avatarForm = (bytes: Uint8Array) => {
  const data = new FormData();
  data.append('avatar', new Blob([new Uint8Array(bytes)]), 'avatar.png');
  return data;
};

const drawn = (background: string) =>
  sharp({ create: { width: 8, height: 8, channels: 3, background } })
    .png()
    .toBuffer();

test('a new avatar shows in the profile, and anything but a picture is refused', async () => {
  const first = String((await ask('POST', avatarPath, avatarForm(await drawn('red')))).json.avatar_url);
  // The other colour gives different bytes. The second picture must get its own address, since the
  // first one has to answer 404 afterwards.
  const second = String((await ask('POST', avatarPath, avatarForm(await drawn('blue')))).json.avatar_url);
  const { user } = (await ask('GET', '/api/profile/1001')).json;
  expect(user).toMatchObject({ avatar_url: second });
  expect((await fetch(service.base + second)).headers.get('content-type')).toBe('image/png');
  expect((await fetch(service.base + first)).status).toBe(404);
  expect((await ask('POST', avatarPath, avatarForm(Buffer.from('<html')))).status).toBe(400);
});

test('an avatar that moves still does', async () => {
  const frames = [await drawn('red'), await drawn('blue')];
  const moving = await sharp(frames, { join: { animated: true } })
    .webp()
    .toBuffer();
  const { avatar_url } = (await ask('POST', avatarPath, avatarForm(moving))).json;
  const served = await (await fetch(service.base + String(avatar_url))).arrayBuffer();
  // Sharp counts the frames of an animation as pages; 1 here would mean that only a still was
  // kept.
  expect((await sharp(served).metadata()).pages).toBe(2);
});

test('a report is listed for its sender, and refused to those who may not report', async () => {
  const report = { target_type: 'user', target_id: '1103', reason: 'fraud', description: '' };
  expect((await ask('POST', '/api/reports', report)).json.message).toContain('已收到举报');
  const { reports } = (await ask('GET', '/api/app/v1/account/moderation')).json;
  // Matching against an array also compares its length, so exactly one report must be listed.
  expect(reports).toMatchObject([{ target_label: '用户 末班车', reason_label: '诈骗或虚假信息' }]);
  // The same report is sent from another account, so the refusal can only come from who sends it.
  const { access_token: token } = await service.signIn('13800138004');
  const refused = await service.call('POST', '/api/reports', { token, body: report });
  expect(refused.json).toMatchObject({ code: 'account_restricted', appeal_url: '/appeal' });
});
