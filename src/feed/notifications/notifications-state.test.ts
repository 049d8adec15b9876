/*
 * Tests NotificationsState against a fake service: what it requests, in which cases it asks again,
 * and which rows, counts and errors it then shows. Each test opens its own state through
 * openNotifications, may replace single answers, and compares the signals with the recorded
 * requests. The state is kept in a shared variable so that it can be closed after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { followOf } from '../../artwork/follows.ts';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import type { JsonObject } from '../../values/json.ts';
import { NotificationsState } from './notifications-state.ts';

/**
 * Two values are odd on purpose. Booking reminders are capped by the 5 reminders in total, which
 * leaves 5 of bookings and 0 of tags, and the text '3' counts as 0. The total is 2 + 1 + 5 + 0 =
 * 8.
 */
const stats = {
  new_received_likes: 2,
  new_received_follows: 1,
  new_received_reminders: 5,
  new_received_booking_reminders: 7,
  new_received_photo_alerts: '3',
};
const announcements = [{ title: '公告' }];
const refused = { status: 500, json: { ok: false, message: '忙' } };

/** A service whose answers a test can replace, by the last part of the path. */
async function openNotifications(answers: Record<string, TestAnswer | Promise<TestAnswer>> = {}) {
  // Replacements are looked up at each request under keys such as "GET follows", so a test can add
  // or delete one between two loads.
  const { app, phone, recovered } = await testApp(({ url, method }) => {
    const name = url.pathname.split('/').at(-1)!;
    const own = answers[`${method} ${name}`];
    if (own) return own;
    if (name === 'notifications') return { json: { ok: true, stats, announcements } };
    const event = (actor_id: number): JsonObject => ({
      kind: name === 'follows' ? 'follow' : 'favorite',
      actor_id,
      created_at: `2026-05-01T0${actor_id}:00:00+08:00`,
      ...(name === 'follows' && { has_followed_back: true, followed_back: true }),
    });
    // The text 'none' is not an object and gets dropped, which leaves three events for each
    // category.
    return { json: { ok: true, items: [event(3), event(2), 'none', event(1)] } };
  });
  const state = new NotificationsState(app);
  // Empties the record as it reads, so each call gives only the requests since the last one. The
  // summary appears as "GET " because its whole path is cut off. Sorting makes the result
  // independent of the order in which parallel requests go out.
  const asked = () =>
    phone.requests
      .splice(0)
      .map(({ method, url }) => `${method} ${url.pathname.replace('/api/notifications', '')}`)
      .sort();
  return { app, state, answers, asked, phone, recovered };
}

let opened: Awaited<ReturnType<typeof openNotifications>>;
afterEach(() => opened.state.close());

const unread = () =>
  ['all', 'engagement', 'follows', 'reminders', 'alerts'].map((key) => opened.state.unreadIn(key));

test('opening the page reads every category once, and what was new stays marked', async () => {
  // Marking as read comes before fetching, so holding this answer keeps alerts, and with it the
  // whole first load, from finishing. The counts of the summary can be seen meanwhile.
  const read = deferred<TestAnswer>();
  opened = await openNotifications({ 'POST alerts': read.promise });
  const { app, state, asked, phone } = opened;
  const loading = state.load();
  await vi.waitFor(() => expect(unread()).toEqual([8, 2, 1, 5, 0]));
  // The announcements wait for the events, which would push them down.
  expect([state.isLoading.value, state.announcements.value]).toEqual([true, []]);
  read.resolve({ json: { ok: true } });
  await loading;

  expect([unread(), state.isLoading.value]).toEqual([[0, 0, 0, 0, 0], false]);
  const events = phone.requests.filter(({ url }) => url.pathname.includes('/events/'));
  expect(events.map(({ url }) => url.search).sort()).toEqual(
    [
      'fresh=like%3A2%2Cfavorite%3A0',
      'fresh=follow%3A1%2Cqueue_share%3A0',
      'fresh=tag_reminder%3A0%2Cbooking_reminder%3A5',
      'fresh=photo_alert%3A0',
    ]
      .map((fresh) => `?limit=120&tz_offset=-480&${fresh}`)
      .sort(),
  );
  const groups = state.today.value;
  // Four categories with three events each make 12. Fresh are the first 2 of engagement, 1 of
  // follows and all 3 reminders, since the count of 5 exceeds what came.
  expect([groups.length, groups.filter(({ fresh }) => fresh).length]).toEqual([12, 2 + 1 + 3]);
  expect(followOf(app.api, 3).isFollowing.value).toBe(true);
  asked();
  // These tabs need nothing that isn't already loaded, so no request may follow.
  for (const key of ['follows', 'announcements', 'all']) await state.selectTab(key);
  expect([asked(), state.announcements.value]).toEqual([[], announcements]);
});

test('a category that fails hides nothing of the others, and is asked for again', async () => {
  opened = await openNotifications({ 'GET follows': refused });
  const { state, answers, asked, recovered } = opened;
  await state.load();
  // Three categories with three events each make 9 rows. Follows keeps its 1 unread although
  // marking it as read succeeded, because only loaded categories are set to 0.
  expect([state.loadError.value, state.today.value.length, unread()]).toEqual(['忙', 9, [1, 0, 1, 0, 0]]);
  expect([state.announcements.value, recovered.length]).toEqual([announcements, 1]);
  asked();
  delete answers['GET follows'];
  await state.selectTab('follows');
  // The failed promise was forgotten, so both steps for follows run again, but the summary is
  // kept.
  expect(asked()).toEqual(['GET /events/follows', 'POST /read/follows']);
  expect([state.loadError.value, state.today.value.length, unread()[0]]).toEqual(['', 3, 0]);
});

test('nothing is marked as read before it is known what is new; who insists reads without', async () => {
  opened = await openNotifications({ 'GET notifications': refused });
  const { state, asked } = opened;
  await state.load();
  expect([asked(), state.loadError.value, state.isLoading.value]).toEqual([['GET '], '忙', false]);
  await state.selectTab('reminders');
  // A second try asks for the summary again and, though that fails too, goes on to the events.
  expect(asked()).toEqual(['GET ', 'GET /events/reminders', 'POST /read/reminders']);
  expect([state.loadError.value, state.today.value.length]).toEqual(['忙', 3]);
  delete opened.answers['GET notifications'];
  await state.selectTab('follows');
  // The summary arrives after the reminders were loaded, yet its 5 for them must not come back;
  // only the 2 of engagement remain.
  expect(unread()).toEqual([2, 2, 0, 0, 0]);
});

test('the tab opened last says how it went, with events that another one has asked for', async () => {
  const late = deferred<TestAnswer>();
  opened = await openNotifications({ 'GET follows': late.promise });
  const { state, asked } = opened;
  const all = state.load();
  // One summary, four marks as read and four event requests: everything is under way, and only
  // follows is unanswered.
  await vi.waitFor(() => expect(opened.phone.requests).toHaveLength(9));
  await state.selectTab('engagement');
  expect([state.isLoading.value, state.today.value.length]).toEqual([false, 3]);
  late.resolve(refused);
  await all;
  // The older load of all tabs ends last with a failure, but it no longer owns the page and may
  // not put its error on the engagement tab.
  expect([state.loadError.value, state.today.value.length]).toEqual(['', 3]);
  expect(asked()).toHaveLength(9);
});

test('rows of the service are shown where all categories of a tab have them', async () => {
  const follow = { has_followed_back: true, followed_back: true, actors: [{ actor_id: 8 }] };
  const rows = [{ kind: 'follow', time: 2, group: 'today', fresh: true, ...follow }];
  opened = await openNotifications({ 'GET alerts': { json: { ok: true, items: [], rows } } });
  const { app, state } = opened;
  await state.load();
  // The other three categories have no rows of the service, so the tab with all of them is built
  // from events: 3 × 3, and none from alerts.
  expect(state.today.value).toHaveLength(9);
  await state.selectTab('alerts');
  expect(state.today.value).toMatchObject([{ kind: 'follow', fresh: true }]);
  expect(followOf(app.api, 8).isFollowing.value).toBe(true);
});

test('all is read up to the newest event that was shown', async () => {
  const row = { kind: 'photo_alert', created_at: '2026-05-01T09:30:00+08:00' };
  // Covers a category that failed, one without events and one whose only time is in a row. The
  // first two have no newest time to send, so no request may go out for them.
  opened = await openNotifications({
    'GET engagement': refused,
    'GET reminders': { json: { ok: true, items: [] } },
    'GET alerts': { json: { ok: true, items: [], rows: [row] } },
  });
  const { state, answers, phone, recovered } = opened;
  await state.load();
  phone.requests.length = 0;
  answers['POST alerts'] = refused;
  await state.markAllRead();
  expect(phone.requests.map(({ url, json }) => [url.pathname.split('/').at(-1), json])).toEqual([
    ['follows', { until: '2026-05-01T03:00:00+08:00' }],
    ['alerts', { until: row.created_at }],
  ]);
  // Events that could not be loaded stay unread.
  expect([unread(), recovered.length]).toEqual([[2, 2, 0, 0, 0], 2]);
});
