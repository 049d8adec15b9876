/*
 * Drives a whole calendar state through its public methods and checks what a user would notice:
 * the view, the entries, the reminders, the subscription address and the messages. Requests pass
 * through `CalendarApi` to small functions that play the service, and a held or failing answer
 * sets the order in which things arrive. Messages collect in `said` and answers to questions come
 * from `user`; both are shared by the tests and reset after each. Time has two halves: timeouts
 * are faked and moved by `vi`, while the date comes from `phone.now`, which a test sets by hand.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { deferred, type TestAnswer, type TestService } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import type { JsonObject } from '../../values/json.ts';
import { tellLedgerChanged } from '../common/ledger-news.ts';
import { CalendarApi } from './calendar-api.ts';
import { BookingCalendarState } from './calendar-state.ts';
import { ViewPreference } from './view-preference.ts';

/**
 * Vitest lifts the `vi.mock` calls above the imports, so what their factories use has to be
 * hoisted with them.
 */
const said = vi.hoisted(() => [] as string[]);
vi.mock('../../ui/layers/messages.tsx', () => ({
  // An empty text is not counted as a message, so the lists expected below hold just what has
  // words.
  showSnackMessage: (text: string) => text && said.push(text),
}));
/** The answer of the user to each question. */
const user = vi.hoisted(() => ({ agrees: true }));
vi.mock('../../ui/layers/dialogs.tsx', () => ({ showConfirmDialog: async () => user.agrees }));

// With timeouts alone faked, promises still settle by themselves. `vi.waitFor` moves the faked
// timers on at each try, so short delays pass while it waits; longer ones need
// `advanceTimersByTimeAsync`.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
afterEach(() => {
  vi.useRealTimers();
  // The array is emptied in place because the mock holds this very array; a new one would never
  // receive a message.
  said.length = 0;
  user.agrees = true;
});

type Parts = Record<string, TestService>;

/** A calendar on 1 May 2026. `parts` holds replies of the service, by the last part of the path. */
async function openCalendar(parts: Parts = {}, address: { date?: string; view?: string } = {}) {
  // The last part of the path picks the function: `/api/bookings/calendar` goes to `calendar`. A
  // path without a function, or a function that returns undefined, gets a plain `ok`, so a test
  // names just the replies it cares about.
  const { app, phone } = await testApp((request) => {
    const part = parts[request.url.pathname.split('/').at(-1)!];
    return part?.(request) ?? { json: { ok: true } };
  });
  // Made outside `open`, so that a second calendar from `open()` shares the preference and the
  // phone with the first, as when a user leaves the page and returns.
  const preference = new ViewPreference();
  const open = () => {
    const api = new CalendarApi(app.api);
    const recover = async () => false;
    return new BookingCalendarState({ api, phone: phone.deps, preference, recover, ...address });
  };
  // The days asked for, as "start end" in the order of the requests. Repeated ranges stay in the
  // list, which lets a test see that something was loaded again.
  const ranges = () =>
    phone.requests
      .filter(({ url }) => url.pathname === '/api/bookings/calendar')
      .map(({ url }) => `${url.searchParams.get('start')} ${url.searchParams.get('end')}`);
  return { state: open(), open, phone, ranges };
}

const settings = (view: string, more: JsonObject = {}) => ({
  settings: () => ({ json: { ok: true, settings: { view, ...more } } }),
});

// Each row takes away one source: the address wins over the service, the service over the phone,
// and the month is the last resort. 'year' and '' are no views, so they must be passed over like a
// missing value: with 'year' from the service, the stored 'list' counts.
test.each([
  ['the address', 'week', 'day', 'list', 'week'],
  ['the service', 'year', 'day', 'list', 'day'],
  ['the phone', undefined, 'year', 'list', 'list'],
  ['nobody', undefined, '', 'year', 'month'],
])('the first view is that of %s', async (_, view, served, stored, expected) => {
  const { state, phone } = await openCalendar(settings(served), { view });
  // Stored after the state was built but before `startUp`, so the test relies on storage not being
  // read for good in the constructor.
  phone.storage.values.set('mini_calendar_view_v2', stored);
  phone.storage.values.set('mini_calendar_layers_v2', '{"todos":false}');
  await state.startUp();
  expect(state.viewMode.value).toBe(expected);
  expect([state.layers.value.todos, state.layers.value.dues]).toEqual([false, true]);
});

test('a view chosen while the calendar starts stays, and stays in the next one until the service has it', async () => {
  const reply = deferred<TestAnswer>();
  const { state, open, phone } = await openCalendar({
    settings: () => reply.promise,
    view: () => ({ fault: 'socket' }),
  });
  const starting = state.startUp();
  // The choice must fall in the middle of the start, after requests have gone out and before the
  // settings are answered.
  await vi.waitFor(() => expect(phone.requests.length).toBeGreaterThan(1));
  state.setViewMode('week');
  reply.resolve({ json: { ok: true, settings: { view: 'day' } } });
  await starting;
  expect(state.viewMode.value).toBe('week');
  // The service still answers 'day' here, since saving 'week' failed. The next calendar has to
  // prefer the unsaved choice to that older answer.
  const next = open();
  await next.startUp();
  expect(next.viewMode.value).toBe('week');
});

test('what has loaded does not stay hidden behind a request that hangs', async () => {
  const { state } = await openCalendar({ feed: () => deferred<TestAnswer>().promise });
  // Not awaited, because the feed never answers and the start might never end. After a second of
  // waiting the calendar has to be ready without it.
  void state.startUp();
  await vi.waitFor(() => expect(state.data.loaded.value).toBeDefined());
  await vi.advanceTimersByTimeAsync(1000);
  expect(state.ready.value).toBe(true);
});

test('only the period asked for last shows, and a known one comes back at once', async () => {
  const replies = new Map<string, ReturnType<typeof deferred<TestAnswer>>>();
  const { state, ranges } = await openCalendar({
    calendar: ({ url }) => {
      const reply = deferred<TestAnswer>();
      // Held by the first day of the range, so that the test can answer the periods in an order of
      // its own. Asking for a range again replaces the held reply.
      replies.set(url.searchParams.get('start')!, reply);
      return reply.promise;
    },
  });
  // Waits until the period has been asked for, then answers with one entry on its first day. May
  // 2026 begins on a Friday, so its first week starts on Monday, 27 April; for July that is 29
  // June.
  const answer = async (start: string) => {
    await vi.waitFor(() => expect(replies.has(start)).toBe(true));
    replies.get(start)!.resolve({ json: { ok: true, todos: [{ todo_id: start, date: start }] } });
  };
  void state.reload();
  await answer('2026-04-27');
  await vi.waitFor(() => expect(state.data.loaded.value).toBeDefined());
  // Two steps lead from May to July. June is passed on the way and its reply is never given, which
  // must not hold up July.
  state.shiftPeriod(1);
  state.shiftPeriod(1);
  await answer('2026-06-29');
  await vi.waitFor(() => expect(state.entriesForDay('2026-06-29').todos).toHaveLength(1));
  state.shiftPeriod(-1);
  state.shiftPeriod(-1);
  // Checked without waiting: the entries of May have to come from memory. The next line then wants
  // May to be requested once more, so that what is remembered does not grow old.
  expect(state.entriesForDay('2026-04-27').todos).toHaveLength(1);
  await vi.waitFor(() => expect(ranges().at(-1)).toBe('2026-04-27 2026-06-07'));
});

test('a swipe finds the next period ready, and the month in sight keeps its entries till then', async () => {
  const { state } = await openCalendar({
    calendar: ({ url }) => {
      const date = url.searchParams.get('start');
      return { json: { ok: true, todos: [{ todo_id: date, date }] } };
    },
  });
  void state.reload();
  await vi.advanceTimersByTimeAsync(1000);
  expect(state.entriesForDay('2026-04-27').todos).toHaveLength(1);
  state.shiftPeriod(1);
  // No wait after the shift, so June must have been loaded beforehand. The reply for May holds a
  // single entry, on 27 April, so this one can come from the reply for June alone.
  expect(state.entriesForDay('2026-06-01').todos).toHaveLength(1);
});

test('the selected day stays only while the month draws it', async () => {
  const { state } = await openCalendar({}, { date: '2026-07-08' });
  state.selectDay('2026-07-08');
  // June 2026 starts on a Monday and its five weeks end on 5 July. The 8th is not among them, so
  // the selection falls back to the first of the month.
  state.shiftPeriod(-1);
  expect([state.anchorDay.value, state.selectedDay.value]).toEqual(['2026-06-01', '2026-06-01']);
  // Selecting a day of the neighbouring month must not turn the page. Had it moved to July, the
  // next shift would lead to August, which does not draw 5 July.
  state.selectDay('2026-07-05');
  state.shiftPeriod(1);
  expect(state.selectedDay.value).toBe('2026-07-05');
  // A week is opened around the selected day, not around the first of the month that was in sight.
  state.setViewMode('week');
  expect(state.anchorDay.value).toBe('2026-07-05');
});

test('a new entry begins at the half hour that was tapped, but not from a view without hours', async () => {
  const { state } = await openCalendar();
  state.setViewMode('day');
  state.pickSlot('2026-05-01', '14:30');
  expect(state.newEntryTime).toBe('14:30');
  // The month has no hours, so a time picked earlier would slip into the new entry unseen.
  state.setViewMode('month');
  expect(state.newEntryTime).toBe('');
});

test('the list grows by windows, loads again as a whole, and a failure leaves it', async () => {
  let fails = false;
  const { state, ranges } = await openCalendar({
    calendar: ({ url }) => {
      const date = url.searchParams.get('start');
      return fails
        ? { status: 500, json: { ok: false, message: '忙' } }
        : { json: { ok: true, todos: [{ todo_id: date, date }] } };
    },
  });
  state.setViewMode('list');
  await vi.waitFor(() => expect(state.data.loaded.value).toBeDefined());
  await state.loadListWindow('past');
  // A window is 62 days with both ends counted: 1 May to 1 July, then 28 February to 30 April.
  // They meet without a gap or a shared day, so no entry is loaded twice.
  expect(state.data.loaded.value!.range).toEqual({ start: '2026-02-28', end: '2026-07-01' });
  expect(ranges()).toEqual(['2026-05-01 2026-07-01', '2026-02-28 2026-04-30']);
  // News of a change has to refresh the grown list, not just its first window. That takes two more
  // requests, and the start stays at 28 February.
  tellLedgerChanged();
  await vi.waitFor(() => expect(ranges()).toHaveLength(4));
  expect(state.data.loaded.value!.range.start).toBe('2026-02-28');
  fails = true;
  // The user asked for this window, so its failure is told, and the entries already there remain.
  await state.loadListWindow('future');
  expect(said).toEqual(['忙']);
  expect(state.entriesForDay('2026-05-01').todos).toHaveLength(1);
});

test('a change made elsewhere comes in without a word as soon as the network allows', async () => {
  // The first load succeeds, the one after the news fails, and whatever follows gets `changed`.
  const answers: TestAnswer[] = [{ json: { ok: true } }, { status: 500, json: { message: '忙' } }];
  const changed = { json: { ok: true, todos: [{ todo_id: 1, date: '2026-05-01' }] } };
  const { state } = await openCalendar({ calendar: () => answers.shift() ?? changed });
  state.setViewMode('list');
  await vi.waitFor(() => expect(answers).toHaveLength(1));
  tellLedgerChanged();
  await vi.waitFor(() => expect(answers).toHaveLength(0));
  // Nobody asks again here: the calendar has to retry by itself within this time. As the user did
  // not start the load, its failure stays unmentioned.
  await vi.advanceTimersByTimeAsync(5000);
  await vi.waitFor(() => expect(state.entriesForDay('2026-05-01').todos).toHaveLength(1));
  expect(said).toEqual([]);
});

test('a calendar that wakes on a new day without a network gets the entries as soon as it can', async () => {
  const entry = { todo_id: 1, date: '2026-05-02' };
  const service = { isThere: true, todos: [] as JsonObject[] };
  const tokens = { access_token: 'new', refresh_token: 'newer' };
  // `isThere` is read at each request, so switching it affects the calendar and the renewal of the
  // tokens from the next request on.
  const answer = (json: JsonObject): TestAnswer => (service.isThere ? { json } : { fault: 'socket' });
  const { state, phone } = await openCalendar({
    calendar: () => answer({ ok: true, todos: service.todos }),
    refresh: () => answer({ ok: true, ...tokens }),
  });
  await state.reload();
  Object.assign(service, { isThere: false, todos: [entry] });
  phone.now = Date.parse('2026-05-02T08:00:00+08:00');
  // Waking reaches the state by two ways, `comeBack` and the listeners for `resumed`. Both run
  // before either has finished, so they must get along in that order.
  const following = state.comeBack();
  for (const resumed of phone.resumed) resumed();
  await following;
  expect(state.selectedDay.value).toBe('2026-05-02');
  await vi.advanceTimersByTimeAsync(1000);
  service.isThere = true;
  await vi.advanceTimersByTimeAsync(5000);
  await vi.waitFor(() => expect(state.entriesForDay('2026-05-02').todos).toHaveLength(1));
  expect(said).toEqual([]);
});

test('a load that failed says why in place of the view; the next one clears it', async () => {
  const answers: TestAnswer[] = [{ status: 500, json: { message: '忙' } }, { json: { ok: true } }];
  // Once both answers are used up, `shift` gives undefined and `openCalendar` answers `ok`, so
  // further loads do no harm.
  const { state } = await openCalendar({ calendar: () => answers.shift()! });
  await state.reload();
  expect([state.data.errorText.value, state.data.loaded.value]).toEqual(['忙', undefined]);
  await state.reload();
  expect([state.data.errorText.value, !!state.data.loaded.value]).toEqual(['', true]);
});

test('today moves on while the calendar stays open', async () => {
  const { state, phone } = await openCalendar();
  // The date changes while the calendar is open, and a timer has to notice it. The selected day
  // moves along because it was today.
  phone.now = Date.parse('2026-05-02T00:00:10+08:00');
  await vi.advanceTimersByTimeAsync(60_000);
  expect([state.time.today.value, state.time.minute.value]).toEqual(['2026-05-02', 0]);
  expect(state.selectedDay.value).toBe('2026-05-02');
  phone.now = Date.parse('2026-05-03T08:30:00+08:00');
  for (const resumed of phone.resumed) resumed();
  // A phone that slept has run no timers, so resuming must read the clock itself. 08:30 is minute
  // 8 × 60 + 30 = 510.
  expect([state.time.today.value, state.time.minute.value]).toEqual(['2026-05-03', 510]);
  expect(state.selectedDay.value).toBe('2026-05-03');
  // A day that the user picked is not today, so it has to stay when the date changes.
  state.selectDay('2026-05-09');
  phone.now = Date.parse('2026-05-04T08:30:00+08:00');
  for (const resumed of phone.resumed) resumed();
  expect(state.selectedDay.value).toBe('2026-05-09');
  state.close();
  expect(phone.resumed.size).toBe(0);
});

test('two quick changes of the reminders are saved together, and said once', async () => {
  const reply = deferred<TestAnswer>();
  const sent: unknown[] = [];
  const { state } = await openCalendar({
    settings: ({ method, json }) => {
      if (method === 'GET')
        return { json: { ok: true, settings: { deliver_days_before: 30, shoot_reminder: false } } };
      sent.push(json);
      return sent.length === 1 ? reply.promise : { json: { ok: true, settings: json } };
    },
  });
  await state.startUp();
  const { reminders } = state;
  const saving = reminders.remindBeforeShoot(true);
  await vi.waitFor(() => expect(sent).toHaveLength(1));
  // Returns at once, as a save is running: it just adds the 5 to the choices. The running loop
  // sees that they differ from what it sent and goes round again.
  void reminders.remindBeforeDelivery(5);
  reply.resolve({ json: { ok: true, settings: { deliver_days_before: 30, shoot_reminder: true } } });
  await saving;
  // The reads keep answering 30 and false, so the second request gets both its values from the
  // choices laid over them. Without that, the 5 would be sent with a false reminder.
  expect(sent).toEqual([
    { deliver_days_before: 30, shoot_reminder: true },
    { deliver_days_before: 5, shoot_reminder: true },
  ]);
  expect(reminders.choice.value).toEqual({ deliverDaysBefore: 5, shootReminder: true });
  expect(said).toEqual(['提醒设置已保存']);
});

test('reminders whose answer was lost are asked for, and what another phone has changed stays', async () => {
  let kept: JsonObject = { deliver_days_before: 3, shoot_reminder: true };
  let [isLost, isReachable] = [true, true];
  const { state } = await openCalendar({
    settings: ({ method, json }) => {
      if (method === 'PUT') {
        // The change is kept before the answer gets lost, so the service has it although the phone
        // sees a failure.
        kept = json as JsonObject;
        if (isLost) return { fault: 'socket' };
      }
      return isReachable ? { json: { ok: true, settings: kept } } : { fault: 'socket' };
    },
  });
  await state.startUp();
  const { reminders } = state;
  // Another phone sets 7 after this one has read 3. The save reads again before it sends, so 7
  // goes along with the new reminder. Its answer is lost, but the next read shows both values as
  // sent, which counts as saved.
  kept = { ...kept, deliver_days_before: 7 };
  await reminders.remindBeforeShoot(false);
  expect(kept).toEqual({ deliver_days_before: 7, shoot_reminder: false });
  expect(reminders.choice.value).toEqual({ deliverDaysBefore: 7, shootReminder: false });
  expect(said).toEqual(['提醒设置已保存']);

  // Now the read before the save fails, so nothing is sent. The choice is dropped, false shows
  // again, and the second message tells of the failure.
  isReachable = false;
  await reminders.remindBeforeShoot(true);
  expect([reminders.choice.value.shootReminder, said.length]).toEqual([false, 2]);
  [isLost, isReachable] = [false, true];
  // A failed save must also release the lock, or this change would never be sent.
  await reminders.remindBeforeShoot(true);
  expect(kept.shoot_reminder).toBe(true);
});

test('a subscription address that may be dead is not shown until the service has told the new one', async () => {
  let made = 1;
  let isReachable = true;
  const { state } = await openCalendar({
    feed: ({ method }) => {
      if (method === 'POST') {
        made++;
        // The answer to each renewal is lost. After the first, `made` is 2 and a read still finds
        // the new address; after the second it is 3 and reads fail as well.
        isReachable = made < 3;
      }
      if (method === 'POST' || !isReachable) return { fault: 'socket' };
      return { json: { ok: true, feed: { enabled: true, url: `https://x/${made}` } } };
    },
  });
  await state.startUp();
  await vi.waitFor(() => expect(state.feed.isEnabled).toBe(true));
  await state.feed.renew();
  expect([state.feed.settings.value?.url, said]).toEqual(['https://x/2', ['已重置，旧链接已失效']]);
  await state.feed.renew();
  // The address x/2 may have ended, so showing nothing is better than offering it. The retry
  // within five seconds then finds x/3.
  expect([state.feed.settings.value, said.length]).toEqual([undefined, 2]);
  isReachable = true;
  await vi.advanceTimersByTimeAsync(5000);
  expect(state.feed.settings.value?.url).toBe('https://x/3');
});

test.each([
  ['stop', true],
  ['renew', false],
] as const)(
  '"%s" that was lost on its way is not called done for what another phone did',
  async (act, enabled) => {
    let feed: JsonObject = { enabled: true, url: 'https://x/1' };
    const { state } = await openCalendar({
      feed: ({ method }) => {
        if (method === 'GET') return { json: { ok: true, feed } };
        // The request itself has no effect; another phone does the opposite. After "stop" there is
        // a new address, after "renew" none at all, so a changed address alone does not prove that
        // the user's own act went through.
        feed = { enabled, url: enabled ? 'https://x/2' : '' };
        return { fault: 'socket' };
      },
    });
    await state.startUp();
    await vi.waitFor(() => expect(state.feed.isEnabled).toBe(true));
    await state.feed[act]();
    expect([state.feed.settings.value, said]).toEqual([feed, [expect.stringContaining('网络')]]);
  },
);

test('an address that another phone has made stays in use, and it is the one that is copied', async () => {
  const service = { enabled: false, url: '', made: 0 };
  const make = () => Object.assign(service, { enabled: true, url: `https://x/${++service.made}` });
  const { state } = await openCalendar({
    feed: ({ method }) => {
      if (method === 'POST') make();
      if (method === 'DELETE') Object.assign(service, { enabled: false, url: '' });
      // The reply to a change may leave out the address.
      if (method !== 'GET') return { json: { ok: true } };
      return { json: { ok: true, feed: { enabled: service.enabled, url: service.url } } };
    },
  });
  await state.startUp();
  await vi.waitFor(() => expect(state.feed.settings.value).toBeDefined());
  const urls: unknown[] = [];
  for (const act of ['renew', 'renew', 'stop', 'present'] as const) {
    // Before each act another phone makes a new address. The first three acts must notice it,
    // leave it in use and say so; `present` just hands it over, so four addresses come with three
    // messages.
    make();
    await state.feed[act]();
    urls.push(state.feed.settings.value?.url);
  }
  const found = '这是正在使用的链接';
  expect([urls, said]).toEqual([
    ['https://x/1', 'https://x/2', 'https://x/3', 'https://x/4'],
    [found, found, found],
  ]);
  // Now nothing has changed elsewhere, so the same acts go through. The reply leaves out the
  // address, so x/5 has to be read afterwards.
  await state.feed.renew();
  expect([state.feed.settings.value?.url, said.at(-1)]).toEqual(['https://x/5', '已重置，旧链接已失效']);
  await state.feed.stop();
  expect([service.enabled, said.at(-1)]).toEqual([false, '已停用订阅链接']);
  expect([await state.feed.present(), state.feed.isEnabled]).toEqual(['', false]);
});

test('who stops the subscription and leaves the calendar hears that it may go on', async () => {
  const { state } = await openCalendar({
    feed: ({ method }) =>
      method === 'DELETE'
        ? { status: 500, json: {} }
        : { json: { ok: true, feed: { enabled: true, url: 'x' } } },
  });
  await state.startUp();
  await vi.waitFor(() => expect(state.feed.isEnabled).toBe(true));
  const stopping = state.feed.stop();
  // Closed before the failure is known. The message has to come all the same, since the user would
  // otherwise believe that the address has ended.
  state.close();
  await stopping;
  expect(said).toEqual(['日历的订阅链接可能还有效，请再停用一次。']);
});

test('who comes back sees the address that another phone has made, unless one was made here since', async () => {
  let url = 'https://x/1';
  let late: ReturnType<typeof deferred<TestAnswer>> | undefined;
  const { state } = await openCalendar({
    feed: ({ method }) => {
      if (method === 'POST') url = 'https://x/3';
      const answer = { json: { ok: true, feed: { enabled: true, url } } };
      return (method === 'GET' && late?.promise) || answer;
    },
  });
  await state.startUp();
  await vi.waitFor(() => expect(state.feed.isEnabled).toBe(true));
  url = 'https://x/2';
  await state.comeBack();
  expect(state.feed.settings.value?.url).toBe(url);
  late = deferred();
  const back = state.comeBack();
  // Built before the renewal, so it holds x/2. When it arrives at last, x/3 has been made here and
  // the older answer must not replace it.
  const old = { json: { ok: true, feed: { enabled: true, url } } };
  const { resolve } = late;
  // Cleared so that reads during the renewal are answered at once; just the one from `comeBack`
  // may stay open.
  late = undefined;
  await state.feed.renew();
  resolve(old);
  await back;
  expect(state.feed.settings.value?.url).toBe('https://x/3');
});

test('a double tap makes one subscription address', async () => {
  let enabled = false;
  const { state, phone } = await openCalendar({
    feed: ({ method }) => {
      if (method !== 'GET') enabled = method === 'POST';
      return { json: { ok: true, feed: { enabled, url: 'https://x' } } };
    },
  });
  await state.startUp();
  // The second call comes before the first has ended and must not send a request of its own, as
  // another new address would end the one just made.
  await Promise.all([state.feed.renew(), state.feed.renew()]);
  const posts = () => phone.requests.filter(({ method }) => method === 'POST').length;
  expect([posts(), state.feed.isEnabled]).toEqual([1, true]);
  await state.feed.renew();
  await state.feed.stop();
  // The first renewal had nothing to replace, so it is worded differently from the second. The
  // double tap is told once.
  expect(said).toEqual(['已生成订阅链接', '已重置，旧链接已失效', '已停用订阅链接']);
});

test('a subscription address that is in use ends only with a yes', async () => {
  const { state, phone } = await openCalendar({
    feed: ({ method }) => ({ json: { ok: true, feed: { enabled: method !== 'DELETE', url: 'https://x' } } }),
  });
  await state.startUp();
  await vi.waitFor(() => expect(state.feed.isEnabled).toBe(true));
  user.agrees = false;
  await state.feed.renew();
  await state.feed.stop();
  // Reads are allowed, but without a yes nothing that changes the subscription may leave the
  // phone.
  expect(phone.requests.filter(({ method }) => method !== 'GET')).toEqual([]);
  expect(state.feed.isEnabled).toBe(true);
});
