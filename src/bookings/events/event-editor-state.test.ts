/*
 * Tests the event editor's state against a small service kept in memory. Each test opens editors
 * through `openService`, types with `change`, and then compares the form, the stored events, the
 * requests or the drafts in the phone's storage. The service stores a save before it answers, so
 * replacing the answer plays a reply that was lost after the change was made. Timers are fake,
 * which lets a test decide what happens before a draft is written or a reply arrives.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import type { JsonObject } from '../../values/json.ts';
import { tellLedgerChanged } from '../common/ledger-news.ts';
import { EventEditorState, type EventRoute } from './event-editor-state.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const festival = {
  event_id: 4,
  kind: 3,
  title: '春日祭',
  start_date: '2026-05-02',
  end_date: '2026-05-03',
  city: '杭州',
  venue: '',
  note: '',
  updated_at: 'v1',
};

/** A service that keeps events, and a phone that opens their editor. */
async function openService() {
  // Each call makes its own map, but `festival` itself is shared between the tests. It must not be
  // changed in place; a save puts a new object into the map.
  const events = new Map<number, JsonObject>([[4, festival]]);
  /** Replaces the reply to a save, which has arrived. */
  const service = { events, answerSave: undefined as (() => Promise<TestAnswer>) | undefined };
  const { app, phone, recovered } = await testApp(({ method, url, json }) => {
    // The id is the fifth piece of the path, as the first is empty before the leading slash. A
    // path without one gives 0, which the save below takes as a new event.
    const id = Number(url.pathname.split('/')[4] ?? 0);
    // The list tells what its page shows.
    const listed = () => [...events.values()].map(({ note: _, ...event }) => event);
    if (url.pathname.endsWith('/home')) return { json: { ok: true, events: listed() } };
    if (method === 'DELETE') return { json: { ok: events.delete(id) } };
    if (method === 'GET') return { json: { ok: true, event: events.get(id) } };
    // What was sent replaces the whole record, so a field that the editor leaves out is lost here
    // and a test can notice it. With one event stored, a new one gets 10 + 1 = 11; a second
    // addition would get 12.
    const event = { ...(json as JsonObject), event_id: id || 10 + events.size, updated_at: 'v2' };
    // Has to come before the answer: the tests of lost replies rely on the event being stored
    // although the editor hears of a failure.
    events.set(event.event_id, event);
    return service.answerSave?.() ?? { json: { ok: true, event } };
  });
  const open = async (route: EventRoute = {}) => {
    const editor = new EventEditorState(app, route);
    // Also runs for editors that a test has closed itself, so `close` has to bear a second call.
    onTestFinished(() => editor.close());
    await editor.load();
    return editor;
  };
  const drafts = () => [...phone.storage.values.keys()].filter((key) => key.startsWith('mini_draft'));
  return { service, phone, open, drafts, recovered };
}

test('a new event begins on the day of its route, and never ends before it starts', async () => {
  const { open } = await openService();
  const days = ({ record }: EventEditorState) => [record.value.start_date, record.value.end_date];
  expect(days(await open())).toEqual(['2026-05-01', '2026-05-01']);
  const editor = await open({ date: '2026-11-15' });
  expect(days(editor)).toEqual(['2026-11-15', '2026-11-15']);
  // A start after the end pulls the end along to the 20th. Moving the start back to the 18th then
  // leaves the end alone, since the order is right again.
  editor.change('start_date', '2026-11-20');
  expect(days(editor)).toEqual(['2026-11-20', '2026-11-20']);
  editor.change('start_date', '2026-11-18');
  expect(days(editor)).toEqual(['2026-11-18', '2026-11-20']);
});

test('an event whose days two phones change differently is asked about, and keeps those of one', async () => {
  const { open, service } = await openService();
  const editor = await open({ eventId: 4 });
  editor.change('start_date', '2026-05-01');
  editor.change('note', '三号馆');
  const moved = { ...festival, start_date: '2026-06-06', end_date: '2026-06-07' };
  service.events.set(4, moved);
  // The form has moved the start to 1 May, the service has both days in June. Merged day by day
  // that would run from 1 May to 7 June, which nobody chose, so the save stops and the form takes
  // both days from the service.
  expect(await editor.save()).toBeUndefined();
  expect(editor.errorText.value).toBe('日期刚在别处改过，还没有保存，请核对。');
  expect(editor.record.value).toMatchObject({ start_date: '2026-06-06', end_date: '2026-06-07' });
  // Compares identity: any save would have put a new object in the map, so this proves that
  // nothing was sent through.
  expect(service.events.get(4)).toBe(moved);
  // The user has now seen the other phone's days, so the same call goes through, and the note
  // typed before is still in it.
  expect(await editor.save()).toBe(4);
  expect(service.events.get(4)).toEqual({ ...moved, note: '三号馆', updated_at: 'v2' });
});

test('an event keeps its kind; two taps save it once', async () => {
  const { open, phone, service } = await openService();
  const editor = await open({ eventId: 4 });
  editor.change('title', ' 夏日祭 ');
  // The second call starts while the first is under way and gives `undefined` without a request of
  // its own.
  expect(await Promise.all([editor.save(), editor.save()])).toEqual([4, undefined]);
  expect(phone.requests.filter(({ method }) => method === 'PUT')).toHaveLength(1);
  expect(service.events.get(4)).toMatchObject({ kind: 3, title: '夏日祭' });
});

test('an empty title is not sent; a refusal stays in the form, another failure is looked after', async () => {
  const { open, phone, service, recovered } = await openService();
  const editor = await open();
  editor.change('title', '  ');
  expect(await editor.save()).toBeUndefined();
  // No request at all, which also shows that opening a new event loads nothing from the service.
  expect([editor.errorText.value, phone.requests.length]).toEqual(['请填写标题。', 0]);
  editor.change('title', '夏日祭');
  expect(editor.errorText.value).toBe('');
  for (const status of [400, 403]) {
    service.answerSave = async () => ({ status, json: { ok: false, message: '日期不对。' } });
    await editor.save();
    expect(editor.errorText.value).toBe('日期不对。');
  }
  // Both refusals show their message in the form, but just the 403 is also handed to the app's
  // recovery.
  expect(recovered.map((error) => error.status)).toEqual([403]);
});

test('what was typed is offered again; once saved it is not, even when the form was left before', async () => {
  const { open, drafts, service } = await openService();
  const left = await open();
  left.change('title', '夏日祭');
  // No time passes between typing and closing, so the draft has to be kept without waiting for a
  // timer.
  left.close();
  const editor = await open();
  expect([editor.offersDraft, editor.typed.value.title]).toEqual([true, '']);
  editor.restoreDraft();
  const answer = deferred<TestAnswer>();
  service.answerSave = () => answer.promise;
  const saving = editor.save();
  // Moves no time, but lets pending promises run, so the request is on its way before the editor
  // closes.
  await vi.advanceTimersByTimeAsync(0);
  editor.close();
  // Not awaited here, because this editor opens while the save is still unanswered. Awaiting it
  // before `answer` is resolved could hang the test if loading waits for the save.
  const next = open();
  await vi.advanceTimersByTimeAsync(500);
  answer.resolve({ json: { ok: true, event: { event_id: 11 } } });
  await saving;
  expect([(await next).offersDraft, drafts()]).toEqual([false, []]);
});

test('words typed while a save is under way wait as a draft of the saved event', async () => {
  const { open, service } = await openService();
  const editor = await open();
  editor.change('title', '夏日祭');
  const answer = deferred<TestAnswer>();
  service.answerSave = () => answer.promise;
  const saving = editor.save();
  await vi.advanceTimersByTimeAsync(0);
  // Typed after the request has gone out: the stored event 11 has the title but not this note, so
  // the note must survive as a draft under the new id.
  editor.change('note', '带反光板');
  answer.resolve({ json: { ok: true, event: service.events.get(11) } });
  expect(await saving).toBe(11);
  const again = await open({ eventId: 11 });
  expect(again.offersDraft).toBe(true);
  again.restoreDraft();
  expect(again.record.value).toMatchObject({ title: '夏日祭', note: '带反光板' });
});

test('words typed after a lost answer are offered next time, around what was changed elsewhere', async () => {
  const { open, service } = await openService();
  const editor = await open({ eventId: 4 });
  editor.change('note', '三号馆');
  // The note "三号馆" is stored all the same; only the reply is lost.
  service.answerSave = async () => ({ fault: 'socket' });
  await editor.save();
  expect(editor.errorText.value).toContain('网络');
  service.events.set(4, { ...service.events.get(4), city: '上海', updated_at: 'v3' });
  editor.change('note', '三号馆门口');
  editor.change('title', 'Comic ');
  // Makes the open editor load the event again. The city from elsewhere comes in, while the note
  // and title typed since stay, including the title's last space.
  tellLedgerChanged();
  await vi.advanceTimersByTimeAsync(1000);
  // The next word needs the space before it.
  expect(editor.typed.value).toMatchObject({ note: '三号馆门口', city: '上海', title: 'Comic ' });
  editor.close();
  service.events.set(4, { ...service.events.get(4), city: '苏州', updated_at: 'v4' });
  const again = await open({ eventId: 4 });
  // Before restoring, the form shows what the service has. The draft is then laid over the newest
  // record, so the city is 苏州 and not the 上海 that the draft was typed beside.
  expect([again.typed.value.note, again.offersDraft]).toEqual(['三号馆', true]);
  again.restoreDraft();
  expect([again.typed.value.note, again.typed.value.city]).toEqual(['三号馆门口', '苏州']);
});

test('an event whose answer was lost is not added twice, not even after the app was closed', async () => {
  const { open, service, phone } = await openService();
  const editor = await open();
  editor.change('title', '夏日祭');
  editor.change('note', '三号馆');
  service.answerSave = async () => ({ fault: 'socket' });
  expect(await editor.save()).toBeUndefined();
  expect(editor.errorText.value).toContain('网络');
  editor.close();

  service.answerSave = undefined;
  const again = await open();
  again.restoreDraft();
  again.change('city', '杭州');
  // The second editor finds the event that the first had added and changes that one. Adding again
  // would have given 12 and a second POST.
  expect(await again.save()).toBe(11);
  expect(phone.requests.filter(({ method }) => method === 'POST')).toHaveLength(1);
  expect(service.events.get(11)).toMatchObject({ title: '夏日祭', city: '杭州', note: '三号馆' });
});

test('an event that its answer leaves out is saved, also when it cannot be read after that', async () => {
  const { open, phone, service } = await openService();
  const editor = await open({ eventId: 4 });
  editor.change('note', '改地点');
  service.answerSave = async () => {
    // Set while the save is being answered: this reply still arrives, without the event, and
    // requests after it fail. The save counts as done, with no error shown.
    phone.service = () => ({ fault: 'socket' });
    return { json: { ok: true } };
  };
  expect([await editor.save(), editor.errorText.value]).toEqual([4, '']);
});

test('an event that the service does not tell opens no form', async () => {
  const { open } = await openService();
  const missing = await open({ eventId: 5 });
  expect(missing.isReady.value).toBe(false);
  missing.close();
});

test('a deleted event leaves no draft', async () => {
  const { open, drafts, service } = await openService();
  const editor = await open({ eventId: 4 });
  editor.change('note', '改地点');
  await vi.advanceTimersByTimeAsync(500);
  // Makes sure that a draft was there, as otherwise the empty list at the end would prove nothing.
  // Closing after the deletion must not write it again.
  expect(drafts()).toHaveLength(1);
  expect(await editor.deleteEvent()).toBe(true);
  editor.close();
  expect([service.events.size, drafts()]).toEqual([0, []]);
});
