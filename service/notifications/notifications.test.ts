/*
 * Drives the notification routes through a running service, with a new service and a new sign-in
 * for each test. The tests share `service` and `token`, and the small helpers read both at call
 * time, so a test may replace the token halfway. Time moves when a test calls `service.pass`,
 * which lets reminders fall due and gives events distinct times. Most checks compare two views of
 * the same events: the unread counters in the stats and the lists by group.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Json } from '../core/area.ts';
import { startService } from '../test-service.ts';

let service: Awaited<ReturnType<typeof startService>>;
let token: string;
beforeEach(async () => {
  service = await startService();
  token = (await service.signIn()).access_token;
});
afterEach(() => service.close());

/**
 * Hands back the JSON alone, so a refused request does not fail a test here; tests that care about
 * the status use `service.call`.
 */
const call = async (method: string, path: string, body?: Json) =>
  (await service.call(method, path, { token, body })).json;
const unread = async (name: string) =>
  ((await call('GET', '/api/notifications')).stats as Json)[`new_received_${name}`];
const events = async (group: string) =>
  (await call('GET', `/api/notifications/events/${group}`)).items as Json[];

test('the ledger reminds once of a shoot, on the evening before', async () => {
  // Stops one step short of the reminder: 599 here and 1 below make 600, and the event is then
  // stamped 12:00 UTC, which is 20:00 in China on the day before the shoot.
  service.pass(9 * 60 + 59);
  token = (await service.signIn()).access_token;
  // Clears older reminders, so that the counts of 1 further down can come from the new one alone.
  await call('POST', '/api/notifications/read/reminders');
  expect(await unread('booking_reminders')).toBe(0);
  const before = await events('reminders');
  service.pass(1);
  // One event raises two counters: that of its own kind and the sum for reminders.
  expect([await unread('reminders'), await unread('booking_reminders')]).toEqual([1, 1]);
  expect(await events('reminders')).toEqual([
    {
      kind: 'booking_reminder',
      created_at: '2026-11-14T12:00:00.000Z',
      title: '拍摄提醒',
      body: expect.stringMatching(/^11月15日拍摄 \d+ 单：/),
      link: '/mini-apps/bookings/calendar?date=2026-11-15&view=day',
    },
    ...before,
  ]);
  await call('POST', '/api/notifications/read/reminders');
  expect(await unread('reminders')).toBe(0);
  await call('PUT', '/api/bookings/calendar/settings', { shoot_reminder: false });
  // Switching the setting off also takes the reminder that was already listed out of the list.
  expect((await events('reminders')).filter(({ title }) => title === '拍摄提醒')).toEqual([]);
});

test('a shared queue is told of, and the bell keeps still about what the settings mute', async () => {
  const share = { kind: 'queue_share', queue_id: 303, queue_name: '双人互动（阿狸）', actor_name: '星野' };
  expect(await events('follows')).toContainEqual(expect.objectContaining(share));
  expect([await unread('likes'), await unread('follows')]).not.toContain(0);
  const members = '/api/reference-queues/303/members';
  // Taking member 1001 out and adding them again produces a new share, the one counted as unread
  // below.
  const { access_token: owner } = await service.signIn('13800138009');
  await service.call('DELETE', `${members}/1001`, { token: owner });
  await service.call('POST', members, { token: owner, body: { user_id: 1001 } });
  await call('PATCH', '/api/user/settings', { notifications: { engagement: false, follows: false } });
  // Shares are listed in the `follows` group but have a counter of their own, which muting follows
  // leaves at 1.
  expect([await unread('likes'), await unread('follows'), await unread('queue_shares')]).toEqual([0, 0, 1]);
  // Muting silences the counter; the events themselves stay listed.
  expect(await events('engagement')).not.toEqual([]);
});

test('what came after the events that were shown stays unread, and no mark moves back', async () => {
  const read = (until?: unknown) =>
    call('POST', '/api/notifications/read/engagement', until ? { until } : {});
  // Moves the clock first, so each like gets a later time than the one before and a mark can fall
  // between them.
  const like = async (account: string) => {
    service.pass(1);
    const { access_token } = await service.signIn(account);
    await service.call('POST', '/api/image/202609180009/like', { token: access_token });
  };
  await read();
  await like('13800138008');
  // Lists start with the newest event, so this is the like just given.
  const [shown] = await events('engagement');
  await like('13800138009');
  expect(await unread('likes')).toBe(2);
  // Marks as read up to and including the first like; of the two, the second remains.
  await read(shown?.created_at);
  expect(await unread('likes')).toBe(1);
  await read();
  // An older time must not bring the likes back as unread, and `soon` is no date, so it is refused
  // without touching the mark.
  for (const until of [shown?.created_at, 'soon']) await read(until);
  expect(await unread('likes')).toBe(0);
});

test('who wants no announcements finds none on the home page, and weather notices are off for good', async () => {
  const shown = async (reader?: string) =>
    ((await service.call('GET', '/api/app/v1/home', { token: reader })).json.notices as Json[]).length;
  // Gives the status with the saved settings, or with the message when the change was refused and
  // there are no settings.
  const set = async (notifications: Json) => {
    const { status, json } = await service.call('PATCH', '/api/user/settings', {
      token,
      body: { notifications },
    });
    return [status, (json.settings as Json | undefined)?.notifications ?? json.message];
  };
  const all = await shown();
  // Before anything is muted, a member sees as many notices as a guest.
  expect([await shown(token), all]).toEqual([all, expect.any(Number)]);
  const weather = { weather_alerts: false, weather_morning: false };
  const others = { engagement: true, follows: true };
  expect(await set({ announcements: false })).toEqual([200, { ...others, ...weather, announcements: false }]);
  expect([await shown(token), await shown()]).toEqual([0, all]);
  // Turning a weather notice on is refused, while sending it as off, as the last check does, is
  // accepted.
  for (const kind of Object.keys(weather)) {
    expect(await set({ [kind]: true })).toEqual([400, '本地服务不发天气提醒，无法打开。']);
  }
  expect((await set(weather))[0]).toBe(200);
});
