/*
 * Drives the scheduling sheet's state against a fake phone and a small in-memory service, and
 * checks what is shown, what is sent and what ends up stored. A helper builds one service, one
 * draft store and one orders signal per test, and can open several sheets on them in turn. Tests
 * play the other phone by writing straight into the stored drafts or the service's orders, then
 * let the sheet save, ask for a preview or come back. Saves are delayed, so time has to be moved
 * on by hand before they can be seen.
 */
import { signal } from '@preact/signals';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { deferred, type TestAnswer, type TestService } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import type { JsonObject } from '../../values/json.ts';
import { readLedgerEvent } from '../common/ledger-event.ts';
import { onLedgerChanged } from '../common/ledger-news.ts';
import { readListedOrder } from '../common/listed-order.ts';
import { AutoScheduleState } from './auto-schedule-state.ts';
import { ScheduleApi } from './schedule-api.ts';
import { ScheduleDrafts } from './schedule-drafts.ts';
import { readTemplate } from './schedule-records.ts';

/**
 * Hoisted because vi.mock is moved above the imports, so its factory would otherwise reach this
 * array before it exists.
 */
const said = vi.hoisted(() => [] as string[]);
vi.mock('../../ui/layers/messages.tsx', () => ({
  // The sheet subscribes to its error text and so reports the empty initial value at once; empty
  // texts are left out to keep only real messages.
  showSnackMessage: (text: string) => text && said.push(text),
}));

/**
 * The answer to each confirm dialog. It is an object so that a test can change it after the mock
 * is in place; no hook resets it.
 */
const user = vi.hoisted(() => ({ agrees: false }));
vi.mock('../../ui/layers/dialogs.tsx', () => ({ showConfirmDialog: async () => user.agrees }));

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  // Emptied in place, because the mock holds on to this same array.
  said.length = 0;
});

const days = ['2026-05-02', '2026-05-03'];
const slots = [
  { start: '10:00', end: '10:20' },
  { start: '10:20', end: '10:40' },
];
/**
 * Order 2 has no date and so belongs to both days, while order 3 counts as cancelled. The first
 * day therefore has guests 1 and 2, the second day 2 and 4.
 */
const orders = [
  { booking_id: 1, status: 1, date: days[0], client_cn: '小白' },
  { booking_id: 2, status: 1, date: '' },
  { booking_id: 3, status: 8, date: days[0] },
  { booking_id: 4, status: 1, date: days[1] },
].map(readListedOrder);

/** The sheet of a two-day event. The service keeps a draft for each day; `answers` are other replies. */
async function openSheet(answers: Record<string, TestService> = {}) {
  const stored = new Map<string, JsonObject>();
  const { app, phone } = await testApp((request) => {
    const { url, method, json } = request;
    const action = url.pathname.split('/').at(-1)!;
    // A test's own handler goes first. When it returns undefined, the request falls through to the
    // default service below, which is how a handler can fail for a while and then recover.
    const own = answers[`${method} ${action}`]?.(request);
    if (own) return own;
    if (action !== 'draft') return { json: { ok: true } };
    // A save replaces the whole draft of the date named in its body, so a draft sent under the
    // wrong day would show up under the wrong key.
    if (method === 'PUT') stored.set((json as { date: string }).date, json as JsonObject);
    const draft = stored.get(url.searchParams.get('date')!);
    // A day nobody has stored gets the two default slots with saved as false and no choices; the
    // sheet then includes all guests in all slots.
    return { json: { ok: true, draft: draft ? { ...draft, saved: true } : { slots, saved: false } } };
  });
  const api = new ScheduleApi(app.api);
  const drafts = new ScheduleDrafts({ api, phone: phone.deps, eventId: 9, isSignedIn: () => true });
  const bookings = signal(orders);
  /** The orders that the page behind the sheet gets when it loads again. */
  const service = { orders };
  // onLedgerChanged returns the function that ends the subscription, which runs here when the test
  // is over.
  onTestFinished(
    onLedgerChanged(() => {
      bookings.value = service.orders;
    }),
  );
  // Each call makes a new sheet on the same drafts, so changes still waiting from a closed sheet
  // can turn up in the next one. 'all' is none of the event's days, so the sheet begins with the
  // first.
  const open = async () => {
    const event = readLedgerEvent({ event_id: 9, dates: days });
    const fetchBookings = async () => service.orders;
    const state = new AutoScheduleState({
      api,
      drafts,
      event,
      bookings,
      fetchBookings,
      initialDay: 'all',
    });
    await state.loadDraft();
    return state;
  };
  // Bodies of the writing requests in the order they were sent; reads are left out, since drafts
  // and templates use the same path for both.
  const sent = (action: string) =>
    phone.requests
      .filter(({ url, method }) => method !== 'GET' && url.pathname.endsWith(action))
      .map(({ json }) => json as JsonObject);
  return { state: await open(), open, sent, stored, bookings, service };
}

/**
 * Moves the fake clock and lets promises run in between. With 0 it only lets replies that are
 * already due arrive.
 */
const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms);

test('a day that was never saved takes all its guests into all slots; a saved one keeps its choices', async () => {
  const { state, stored } = await openSheet();
  expect(state.plan.choices).toEqual({ 1: [0, 1], 2: [0, 1] });
  // Of these picks only '1' survives, as the number 1: index 5 is beyond the two slots and null is
  // no index. Guest 2 has no entry in a saved draft and so starts unticked.
  stored.set(days[1]!, { slots, choices: { 4: ['1', 5, null] } });
  state.changeDay(days[1]!);
  await settle();
  expect(state.plan.guests.value.map(({ key, included }) => [key, included.value])).toEqual([
    ['2', false],
    ['4', true],
  ]);
  expect(state.plan.choices).toEqual({ 4: [1] });
});

test('a draft that could not be read cannot be saved over', async () => {
  let fails = true;
  const { state, sent } = await openSheet({
    'GET draft': () => (fails ? { status: 500, json: { message: '忙' } } : (undefined as never)),
  });
  // Loading stays true after a failed read, which keeps the day closed to editing until a later
  // load succeeds.
  expect([state.loading.value, state.loadError.value]).toEqual([true, '忙']);
  await settle(5000);
  expect(sent('draft')).toEqual([]);
  fails = false;
  await state.loadDraft();
  expect([state.loading.value, state.plan.slots.value.length]).toEqual([false, 2]);
});

test('what is changed just before another day is chosen is saved under its own day', async () => {
  const { state, stored } = await openSheet();
  // Removing slot 0 renumbers the picks: [0, 1] loses its 0, and the old 1 becomes 0.
  state.plan.removeSlot(0);
  state.changeDay(days[1]!);
  await settle(2000);
  expect([...stored.keys()]).toEqual([days[0]]);
  expect(stored.get(days[0]!)).toMatchObject({ slots: [slots[1]], choices: { 1: [0], 2: [0] } });
  // The new day has not been edited, so it shows no save state, although the former day was saved
  // a moment ago.
  expect([state.saveState.value, state.plan.slots.value.length]).toEqual(['', 2]);
});

test('saves go one after another and a failed one is tried again, also after closing', async () => {
  const first = deferred<TestAnswer>();
  let saves = 0;
  const { state, sent, open } = await openSheet({
    'PUT draft': () => {
      saves++;
      if (saves === 1) return first.promise;
      return saves === 2 ? { status: 500, json: {} } : (undefined as never);
    },
  });
  state.plan.removeSlot(0);
  await settle(600);
  state.plan.addSlot();
  await settle(2000);
  // The first save is still unanswered, so the second change waits for it, however much time
  // passes.
  expect([sent('draft').length, state.saveState.value]).toEqual([1, 'saving']);
  first.resolve({ json: { ok: true } });
  await settle();
  expect([sent('draft').length, state.saveState.value]).toEqual([2, 'failed']);
  state.close();
  // Opened again before the retry, the day is as the user left it.
  expect((await open()).plan.slots.value).toHaveLength(2);
  await settle(60_000);
  // The added slot starts where the last one ended, 10:40, and lasts twenty minutes.
  expect(sent('draft').at(-1)).toMatchObject({ slots: [slots[1], { start: '10:40', end: '11:00' }] });
  expect(sent('draft').at(-1)).toEqual(sent('draft')[1]);
});

test('slots that overlap wait until they are put right, also when the sheet was closed meanwhile', async () => {
  const { state, open, sent } = await openSheet();
  // The first slot now ends at 10:30, after the second has begun at 10:20. Putting the end back to
  // 10:20 is enough, since slots may touch.
  state.plan.editSlotTime(0, 'end', '10:30');
  await settle(2000);
  expect([state.saveState.value, sent('draft')]).toEqual(['invalid', []]);
  state.close();
  const next = await open();
  expect([next.saveState.value, next.plan.slots.value[0]!.end]).toEqual(['invalid', '10:30']);
  next.plan.editSlotTime(0, 'end', '10:20');
  await settle(2000);
  expect([next.saveState.value, sent('draft').length]).toEqual(['saved', 1]);
});

const slot = (start: string, end: string) => ({ start, end });

test('a day that two phones plan keeps the changes of both, and each pick its slot', async () => {
  const { state, stored } = await openSheet();
  state.plan.addSlot();
  await settle(600);
  // The other phone takes out the first slot, adds an early one, and leaves the second guest out.
  const [, second, third] = state.plan.slots.value;
  // Picks are indexes into the slot list they are stored with: here guest 7's 2 means the 10:40
  // slot, and guest 1 takes all three.
  stored.set(days[0]!, { slots: [slot('09:00', '09:30'), second, third], choices: { 1: [0, 1, 2], 7: [2] } });
  state.plan.toggleSlot(state.plan.guests.value[0]!, 2);
  state.plan.addSlot();
  await settle(600);
  const [early, ...others] = stored.get(days[0]!)!.slots as object[];
  expect([early, others]).toEqual([slot('09:00', '09:30'), [second, third, slot('11:00', '11:20')]]);
  // This phone took guest 1 out of the 10:40 slot and then added 11:00, which guest 1 also gets.
  // In the merged list that is 09:00, 10:20 and 11:00, hence 0, 1 and 3. Guest 7, unknown to this
  // phone, is kept, and guest 2 stays left out.
  expect(stored.get(days[0]!)!.choices).toEqual({ 1: [0, 1, 3], 7: [2] });
});

test('of slots that both have moved the later phone keeps its own; a plan is asked for as it is now', async () => {
  const { state, stored, sent } = await openSheet({
    'POST preview': () => ({ json: { ok: true, ...arrangement } }),
  });
  state.plan.toggleSlot(state.plan.guests.value[0]!, 0);
  await settle(600);
  stored.set(days[0]!, { slots: [slots[0], slot('10:20', '10:50')], choices: { 1: [1], 2: [0, 1] } });
  // Both phones have moved the end of the same slot, to 10:50 and 10:45. The one that saves last
  // wins, while the picks agree and stay.
  state.plan.editSlotTime(1, 'end', '10:45');
  await settle(600);
  const mine = [slots[0], slot('10:20', '10:45')];
  expect(stored.get(days[0]!)).toMatchObject({ slots: mine, choices: { 1: [1], 2: [0, 1] } });

  stored.set(days[0]!, { slots: mine, choices: { 2: [1] } });
  const shown = state.plan.guests.value;
  // The preview first loads the other phone's plan, so the request carries its choices and not
  // those on screen before.
  await state.runPreview();
  expect(sent('preview')[0]).toMatchObject({ slots: mine, choices: { 2: [1] } });
  // The guests keep their state objects, which show the new choices: their boxes need not be drawn anew.
  expect(shown.map(({ included }) => included.value)).toEqual([false, true]);
});

test('who comes back sees the slots that another phone has moved, and without an answer hears nothing', async () => {
  let isReachable = true;
  const { state, stored } = await openSheet({
    'GET draft': () => (isReachable ? (undefined as never) : { fault: 'socket' }),
  });
  state.plan.toggleSlot(state.plan.guests.value[0]!, 0);
  // The change is saved before the other phone writes, so nothing of this sheet is waiting to be
  // merged into the moved slots.
  await settle(600);
  const moved = [slot('08:00', '08:30')];
  stored.set(days[0]!, { slots: moved, choices: {} });
  isReachable = false;
  await state.comeBack();
  expect([state.plan.slots.value.length, state.errorText.value]).toEqual([slots.length, '']);
  isReachable = true;
  await state.comeBack();
  expect(state.plan.slots.value).toEqual(moved);
});

test('slots go without a question only while nobody has picked among them', async () => {
  const { state } = await openSheet();
  user.agrees = false;
  state.plan.toggleSlot(state.plan.guests.value[0]!, 1);
  await state.clearSlots();
  expect(state.plan.slots.value).toEqual(slots);
  // Ticking the slot again leaves the guest with all slots, which doesn't count as a pick. The
  // slots then go although the dialog would still answer no.
  state.plan.toggleSlot(state.plan.guests.value[0]!, 1);
  await state.clearSlots();
  expect(state.plan.slots.value).toEqual([]);
});

const arrangement = {
  ok_assign: true,
  date: days[0],
  assignment: [{ booking_id: 1, start_time: '10:00', end_time: '10:20', slot: 0 }],
};

test('another arrangement avoids the one shown; a plain one begins anew', async () => {
  const { state, sent } = await openSheet({ 'POST preview': () => ({ json: { ok: true, ...arrangement } }) });
  await state.runPreview();
  await state.runPreview(true);
  await state.runPreview(true);
  await state.runPreview();
  // A plain request uses seed 0 and resets the count; each request for another one adds 1. What to
  // avoid is the shown arrangement, guest 1 in slot 0.
  expect(sent('preview').map(({ seed, avoid }) => [seed, avoid])).toEqual([
    [0, undefined],
    [1, { 1: 0 }],
    [2, { 1: 0 }],
    [0, undefined],
  ]);
});

test('an arrangement stays whatever is planned for guests who are no longer there, and their picks stay too', async () => {
  const { open, sent, stored, service, bookings } = await openSheet({
    'POST preview': () => ({ json: { ok: true, ...arrangement } }),
  });
  // The third is cancelled, the fourth was moved to the other day, and nobody knows the ninth any more.
  stored.set(days[0]!, { slots, choices: { 1: [0, 1], 2: [0], 3: [1], 4: [0], 9: [1] } });
  // The sheet from the helper read the day before this draft was stored, so a second one is opened
  // to start from it.
  const state = await open();
  await state.runPreview();
  await state.comeBack();
  expect(state.preview.value).toBeDefined();
  await state.runPreview(true);
  // The avoid entry shows that the earlier preview was still there: a reload that counted as news
  // would have dropped it first.
  expect(sent('preview').at(-1)).toMatchObject({ avoid: { 1: 0 } });

  state.plan.toggleSlot(state.plan.guests.value[1]!, 1);
  await settle(600);
  expect(stored.get(days[0]!)!.choices).toEqual({ 1: [0, 1], 2: [0, 1], 3: [1], 4: [0], 9: [1] });
  // A guest who is cancelled while the sheet is open is gone from the service's plan.
  service.orders = orders.filter(({ id }) => id !== 2);
  bookings.value = service.orders;
  expect(state.guests.value.map(({ key }) => key)).toEqual(['1']);
  await state.runPreview();
  // The stored plan differs only by guest 2, who no longer comes on this day, so the difference is
  // no news and the preview stays.
  stored.set(days[0]!, { slots, choices: { 1: [0, 1] } });
  await state.comeBack();
  expect(state.preview.value).toBeDefined();
});

test('a preview of slots that have changed since is not shown', async () => {
  const reply = deferred<TestAnswer>();
  const { state } = await openSheet({ 'POST preview': () => reply.promise });
  const asking = state.runPreview();
  await settle();
  // Each change of the plan starts a newer, empty preview load, so the older reply is thrown away
  // when it arrives.
  state.plan.toggleSlot(state.plan.guests.value[0]!, 0);
  reply.resolve({ json: { ok: true, ...arrangement } });
  await asking;
  expect([state.preview.value, state.running.value]).toEqual([undefined, '']);
});

test('times are written once; a lost answer still makes the others load again', async () => {
  const answers: TestAnswer[] = [{ status: 502, json: {} }, { json: { ok: true, updated: [1] } }];
  const { state, sent, service } = await openSheet({
    'POST preview': () => ({ json: { ok: true, ...arrangement } }),
    'POST apply': () => {
      const [first, ...others] = orders;
      // The times are written even when the answer is a 502. The reloaded order then has just the
      // time the preview gives it, so the preview still fits and can be applied again.
      service.orders = [{ ...first!, startTime: '10:00', endTime: '10:20' }, ...others];
      return answers.shift()!;
    },
  });
  const changed = vi.fn();
  const forget = onLedgerChanged(changed);
  await state.runPreview();
  expect(await state.applyPreview()).toBe(false);
  expect(changed).toHaveBeenCalledTimes(1);
  // The second call comes while the first is still running and is turned away without a request.
  expect(await Promise.all([state.applyPreview(), state.applyPreview()])).toEqual([true, false]);
  expect(sent('apply')[1]).toEqual({
    date: days[0],
    assignment: [{ booking_id: 1, start_time: '10:00', end_time: '10:20' }],
  });
  expect(sent('apply')).toHaveLength(2);
  expect(said).toEqual(['请求失败（502），请稍后重试。', '已写入 1 单的时间']);
  forget();
});

test.each(['comes back', 'confirms'])(
  'a time agreed on another phone is not written over: who %s',
  async (way) => {
    const { state, sent, service } = await openSheet({
      'POST preview': () => ({ json: { ok: true, ...arrangement } }),
      'POST apply': () => ({ json: { ok: true, updated: [1] } }),
    });
    await state.runPreview();
    await state.comeBack();
    expect(state.preview.value).toBeDefined();
    // 16:00 is neither the time the order had when the preview was made nor the one the preview
    // gives it, so the preview no longer fits.
    service.orders = orders.map((order) => (order.id === 1 ? { ...order, startTime: '16:00' } : order));
    // Confirming loads the orders before writing and stops there; coming back finds the change
    // through the reloaded page. Neither way sends an apply request.
    if (way === 'confirms') expect(await state.applyPreview()).toBe(false);
    else await state.comeBack();
    expect([state.preview.value, sent('apply')]).toEqual([undefined, []]);
    expect(state.plan.guests.value[0]!.order.startTime).toBe('16:00');
    // A new preview takes 16:00 as the order's known time, so applying it is allowed.
    await state.runPreview();
    expect(await state.applyPreview()).toBe(true);
  },
);

test('a template whose answer was lost is kept once, also beside one that looks like it; one deleted elsewhere goes', async () => {
  const template = (template_id: number) => ({ template_id, name: '上午', slots });
  const templates = [template(1)];
  const { state, sent } = await openSheet({
    'GET slot-templates': () => ({ json: { ok: true, templates } }),
    'POST slot-templates': () => {
      // The service keeps the template as number 2 and then loses the reply. The second attempt
      // has to recognise it by more than its looks, because number 1 has the same name and slots.
      templates.push(template(templates.length + 1));
      return { fault: 'socket' };
    },
  });
  await state.loadTemplates();
  state.templateName.value = '上午';
  await state.saveTemplate();
  await state.saveTemplate();
  expect([sent('slot-templates').length, state.templateName.value]).toEqual([1, '']);
  expect(state.templates.value).toEqual([1, 2].map((id) => readTemplate(template(id))));
  templates.shift();
  await state.comeBack();
  expect(state.templates.value.map(({ id }) => id)).toEqual([2]);
});

test('who books on another phone while the sheet is open stands in it, and takes part once ticked', async () => {
  const { state, bookings } = await openSheet();
  bookings.value = [...orders, readListedOrder({ booking_id: 5, date: days[0], client_cn: '阿狸' })];
  expect([1, 2, 5].map((id) => state.clientNameForBooking(id))).toEqual(['小白', '（未填 CN）', '阿狸']);
  const added = state.guests.value.at(-1)!;
  // A guest who arrives in a sheet already open is listed but not ticked, so the choices still
  // hold only 1 and 2. Ticking gives all slots.
  expect([added.order.id, Object.keys(state.plan.choices)]).toEqual([5, ['1', '2']]);
  state.plan.include(added, true);
  expect(state.plan.choices).toMatchObject({ 5: [0, 1] });
});
