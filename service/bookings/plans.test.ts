import { afterEach, beforeEach, expect, test } from 'vitest';
import { newcomer, type OpenLedger, openLedger, type Row, today } from './test-ledger.ts';

/**
 * Replaced before each test, so it must be read inside a test body; its methods can't be taken out
 * at module level.
 */
let ledger: OpenLedger;
beforeEach(async () => {
  ledger = await openLedger(newcomer);
});
afterEach(() => ledger.close());

const tasks = '/api/app/v1/bookings/tasks';

// The rounds build on each other: each leaves its step completed, and the next kind starts from
// the status reached. Their order therefore matters.
test('ticking tasks off leads an order to its end, and each step can be taken back', async () => {
  const { get, post, addOrder } = ledger;
  const { booking_id } = await addOrder({ date: today, balance: 5000, deliver_days: 3 });
  // Leaves out updated_at, so that two readings can be compared on all other fields although saves
  // lie between them.
  const fields = async () => {
    const { updated_at: _, ...rest } = (await get(`orders/${booking_id}`)).booking;
    return rest;
  };
  for (const [kind, changed] of [
    ['shoot', { status: 2 }],
    ['retouch', { status: 3 }],
    ['deliver', { status: 4 }],
    ['balance', { balance_received: true, balance_received_on: today }],
  ] as const) {
    const before = await fields();
    const step = { kind, booking_id, today };
    const { undo } = await post(`${tasks}/complete`, step);
    // Spreading the change over the earlier state also proves that the step touched no other
    // field.
    expect(await fields()).toEqual({ ...before, ...changed });
    // The step is already done, so a repeat is a conflict. The undo from the first reply must
    // still work afterwards.
    expect((await post(`${tasks}/complete`, step)).status).toBe(409);
    await post(`${tasks}/undo`, undo);
    expect(await fields()).toEqual(before);
    // Done once more after the undo, because the next round needs the order in this state.
    await post(`${tasks}/complete`, step);
  }
  // With status 4 and the balance received, the order has nothing left to do.
  expect((await get(`${tasks}?today=${today}`)).groups).toEqual([]);
});

// Each row holds the kind, the fields that give the order such a task, and a later edit. The edit
// hits a field that the step itself sets, so an undo would overwrite it.
test.each([
  ['shoot', {}, { status: 4 }],
  ['balance', { status: 4, balance: 100 }, { balance_received_on: '2026-11-01' }],
])('taking back %s arrives twice, and not over a later change', async (kind, fields, change) => {
  const { booking_id } = await ledger.addOrder({ date: today, ...fields });
  const tick = async () => (await ledger.post(`${tasks}/complete`, { kind, booking_id, today })).undo;
  const undo = await tick();
  // A client may repeat a request whose reply got lost, so the second undo must succeed too,
  // though nothing is left to take back.
  for (const _ of ['sent', 'sent again']) expect((await ledger.post(`${tasks}/undo`, undo)).ok).toBe(true);
  const late = await tick();
  await ledger.put(`orders/${booking_id}`, change);
  // Both the undo that was used before and the fresh one are refused, as the order no longer looks
  // the way the step left it.
  for (const one of [undo, late])
    expect((await ledger.post(`${tasks}/undo`, one)).code).toBe('order_changed');
});

test('a todo shows in tasks and calendar until it is done', async () => {
  const { get, post, addOrder } = ledger;
  const { booking_id } = await addOrder({ client_cn: '小白' });
  // The blank before the note is deliberate: the checks below expect the note back unchanged, so
  // it must not be trimmed.
  const todo = { title: '买胶带', note: ' 宽的', due_at: '2026-11-12T18:00', booking_id };
  await post('/api/app/v1/bookings/todos', todo);
  const calendar = () => get('calendar?start=2026-11-01&end=2026-11-30');
  const [entry] = (await calendar()).todos;
  // The calendar splits due_at into day and time, and adds the client of the linked order.
  expect(entry).toMatchObject({ ...todo, date: '2026-11-12', time: '18:00', booking: { client_cn: '小白' } });
  const { groups } = await get(`${tasks}?today=${today}&kind=todo&event=0`);
  expect(groups).toMatchObject([{ key: 'overdue', items: [{ ...todo, due_time: '18:00' }] }]);
  await post(`${tasks}/complete`, { kind: 'todo', todo_id: entry.todo_id });
  expect((await calendar()).todos).toEqual([]);
});

test('guests get slots of their own, another way when asked, and a reason when it fails', async () => {
  const { get, post, put, addEvent, addOrder } = ledger;
  const event_id = await addEvent({ title: '漫展', start_date: today, end_date: today });
  const guests: Row[] = [];
  // The guests start without a day; applying the assignment must give them one as well as a time.
  for (const client_cn of ['甲', '乙', '丙'])
    guests.push(await addOrder({ event_id, client_cn, date: null }));
  const [a = 0, b = 0, c = 0] = guests.map((guest) => guest.booking_id);
  const path = `/api/app/v1/bookings/events/${event_id}/auto-schedule`;
  // The last slot ends at 24:00, which must be accepted and stored as such, not turned into 00:00.
  const slots = [
    { start: '10:00', end: '10:20' },
    { start: '10:20', end: '10:40' },
    { start: '23:40', end: '24:00' },
  ];
  // Choices are indexes into slots. Only one way works: b can take just 0, which leaves 1 for c
  // and 2 for a.
  const plan = { date: today, slots, choices: { [a]: [0, 1, 2], [b]: [0], [c]: [0, 1] } };
  await put(`${path}/draft`, plan);
  expect((await get(`${path}/draft?date=${today}`)).draft).toEqual({
    slots,
    choices: plan.choices,
    saved: true,
  });

  const only = await post(`${path}/preview`, { ...plan, seed: 0 });
  expect(only).toMatchObject({ ok_assign: true, only_one: true });
  // The assignment is ordered by slot, not by guest, so b in slot 0 comes first.
  expect(only.assignment.map((one: Row) => one.booking_id)).toEqual([b, c, a]);

  // Two guests with the same two slots can be placed in exactly two ways, so avoiding one must
  // give the other.
  const free = { ...plan, choices: { [a]: [0, 1], [b]: [0, 1] } };
  const first = await post(`${path}/preview`, { ...free, seed: 0 });
  // Maps each guest to the slot from the first answer, the form in which a way already shown is
  // sent back.
  const avoid = Object.fromEntries(first.assignment.map((one: Row) => [one.booking_id, one.slot]));
  const second = await post(`${path}/preview`, { ...free, seed: 1, avoid });
  expect(second.assignment.map((one: Row) => one.booking_id)).toEqual(
    first.assignment.map((one: Row) => one.booking_id).reverse(),
  );

  // a chose nothing, while b and c both want slot 0. One of three can be placed, and each guest
  // left over gets a reason, with the rival where there is one.
  const tight = await post(`${path}/preview`, { ...plan, choices: { [a]: [], [b]: [0], [c]: [0] } });
  expect(tight).toMatchObject({ ok_assign: false, placeable: 1, total: 3 });
  expect(tight.conflicts).toMatchObject([
    { booking_id: a, reason: 'no_choice' },
    { booking_id: c, slots: [0], rivals: [b] },
  ]);

  expect((await post(`${path}/apply`, { date: today, assignment: only.assignment })).updated).toHaveLength(3);
  const { bookings } = await get(`events/${event_id}`);
  expect(bookings.map((one: Row) => [one.client_cn, one.date, one.start_time, one.end_time])).toEqual([
    ['乙', today, '10:00', '10:20'],
    ['丙', today, '10:20', '10:40'],
    ['甲', today, '23:40', '24:00'],
  ]);
  // The second slot begins at 10:10, before the first ends at 10:20, so the draft is refused.
  const overlap = [slots[0], { start: '10:10', end: '10:30' }];
  expect((await put(`${path}/draft`, { ...plan, slots: overlap })).status).toBe(400);
});

test('what is laid out for a day names days and guests of the event alone', async () => {
  const { get, put, addEvent, addOrder } = ledger;
  const event_id = await addEvent({ title: '漫展', start_date: today, end_date: today });
  const { booking_id: guest } = await addOrder({ event_id, date: today, client_cn: '甲' });
  const { booking_id: stranger } = await addOrder({ date: today, client_cn: '乙' });
  const path = `/api/app/v1/bookings/events/${event_id}/auto-schedule/draft`;
  const slots = [{ start: '10:00', end: '10:20' }];
  // Only the first key is valid. The others are the same id with a leading zero, an order outside
  // the event, and an id of no order; they are dropped without failing the request.
  const choices = { [guest]: [0], [`0${guest}`]: [0], [stranger]: [0], 99999: [0] };
  expect((await put(path, { date: today, slots, choices })).status).toBe(200);
  expect((await get(`${path}?date=${today}`)).draft.choices).toEqual({ [guest]: [0] });
  // The event lasts for one day, and this one lies outside it.
  expect((await put(path, { date: '2026-11-15', slots, choices })).status).toBe(400);
});

test('a time that was agreed with somebody else is given to nobody', async () => {
  const { post, addEvent, addOrder } = ledger;
  const event_id = await addEvent({ title: '漫展', start_date: today, end_date: today });
  const add = async (client_cn: string, times: object) =>
    (await addOrder({ event_id, date: today, client_cn, ...times })).booking_id;
  // It ends exactly when the slot at 10:40 begins, which stays free.
  const settled = await add('甲', { start_time: '10:10', end_time: '10:40' });
  // Without an end, the order still blocks the slot in which it starts, here 11:00 to 11:20.
  const openEnd = await add('乙', { start_time: '11:05' });
  const [guest, other] = [await add('丙', {}), await add('丁', {})];
  const path = `/api/app/v1/bookings/events/${event_id}/auto-schedule`;
  const slots = ['10:00-10:20', '10:20-10:40', '10:40-11:00', '11:00-11:20', '11:20-11:40'].map((text) => ({
    start: text.slice(0, 5),
    end: text.slice(6),
  }));
  const preview = (choices: object) => post(`${path}/preview`, { date: today, slots, choices, seed: 0 });
  const found = await preview({ [guest]: [0, 1, 2, 3, 4], [other]: [0, 1, 2, 3, 4] });
  // The time from 10:10 to 10:40 cuts into the first two slots and 11:05 falls into the fourth, so
  // just the third and fifth remain.
  expect(found.assignment.map((one: Row) => one.start_time)).toEqual(['10:40', '11:20']);
  // Both wishes of the first guest are taken, slot 0 by settled and slot 3 by openEnd. They are
  // named as rivals although they take no part in the choosing.
  expect(await preview({ [guest]: [0, 3], [other]: [2] })).toMatchObject({
    placeable: 1,
    conflicts: [{ booking_id: guest, reason: 'crowded', slots: [0, 3], rivals: [settled, openEnd] }],
  });

  // Takes one of the two slots after the preview. Applying must check again, since the preview is
  // out of date by now.
  await add('戊', { start_time: '11:20', end_time: '11:40' });
  const apply = () => post(`${path}/apply`, { date: today, assignment: found.assignment });
  expect((await apply()).status).toBe(400);
  const { bookings } = await ledger.get(`events/${event_id}`);
  // Just one of the two slots was lost, yet this guest has no time: the refused request must leave
  // the order as it was.
  expect(bookings.find((one: Row) => one.booking_id === guest).start_time).toBe(null);
});

test('agreed times keep their order when slots are given out', async () => {
  const { post, addEvent, addOrder } = ledger;
  const event_id = await addEvent({ title: '漫展', start_date: today, end_date: today });
  // The agreed time doubles as the client's name, so the pairs below read as slot given, then time
  // agreed.
  const add = async (start_time: string) =>
    (await addOrder({ event_id, date: today, client_cn: start_time, start_time })).booking_id;
  const late = await add('13:00');
  const early = await add('08:30');
  const bound = await add('14:00');
  // The slots are out of order on purpose: index 0 is 13:00, 1 is 08:30 and 2 is 10:00. Keeping
  // the order of times can't rest on the indexes.
  const slots = ['13:00', '08:30', '10:00'].map((start) => ({ start, end: `${start.slice(0, 3)}40` }));
  const preview = async (choices: Record<number, number[]>) => {
    const path = `/api/app/v1/bookings/events/${event_id}/auto-schedule/preview`;
    const { assignment } = await post(path, { date: today, slots, choices, seed: 0 });
    return assignment.map((one: Row) => [one.start_time, one.client_cn]);
  };
  expect(await preview({ [late]: [0, 1], [early]: [0, 1] })).toEqual([
    ['08:30', '08:30'],
    ['13:00', '13:00'],
  ]);
  // bound accepts 08:30 alone and pushes early out of it. early then goes to 10:00, still ahead of
  // late at 13:00.
  expect(await preview({ [late]: [0, 1, 2], [early]: [0, 1, 2], [bound]: [1] })).toEqual([
    ['08:30', '14:00'],
    ['10:00', '08:30'],
    ['13:00', '13:00'],
  ]);
});

test('who has agreed on a time that fits keeps it, unless somebody else would go without or another way is asked for', async () => {
  const { post, addEvent, addOrder } = ledger;
  const event_id = await addEvent({ title: '漫展', start_date: today, end_date: today });
  const guests: number[] = [];
  for (const [client_cn, start_time] of [['甲'], ['乙', '11:00'], ['丙'], ['丁', '10:20'], ['戊', '10:00']])
    guests.push((await addOrder({ event_id, date: today, client_cn, start_time })).booking_id);
  // Replacing the last digit gives slots of five minutes, such as 10:20 to 10:25, which don't
  // touch each other.
  const slots = ['10:00', '10:20', '10:40', '11:00', '11:20'].map((start) => ({
    start,
    end: `${start.slice(0, 4)}5`,
  }));
  // Wishes are listed in the order of guests, and so are the slots returned, whatever order the
  // assignment has.
  const preview = async (wishes: number[][], avoid = {}) => {
    const choices = Object.fromEntries(guests.map((guest, place) => [guest, wishes[place]]));
    const path = `/api/app/v1/bookings/events/${event_id}/auto-schedule/preview`;
    const { assignment } = await post(path, { date: today, slots, choices, seed: 0, avoid });
    return guests.map((guest) => assignment.find((one: Row) => one.booking_id === guest).slot);
  };
  const any = [0, 1, 2, 3, 4];
  const first = await preview([any, any, any, any, any]);
  // The agreed times 11:00, 10:20 and 10:00 are slots 3, 1 and 0. The two guests without a time
  // share what is left, 2 and 4.
  expect(first).toEqual([2, 3, 4, 1, 0]);
  // The first guest accepts only slot 1, which the fourth had agreed on. The fourth has to move,
  // but the second keeps slot 3.
  const [only, kept] = await preview([[1], any, any, any, any]);
  expect([only, kept]).toEqual([1, 3]);
  // Every other way moves somebody who has agreed on a time.
  const shown = Object.fromEntries(guests.map((guest, place) => [guest, first[place]]));
  // The first and third guests are pinned to the slots they had, so a different answer can only
  // come from those with agreed times.
  expect(await preview([[2], any, [4], any, any], shown)).not.toEqual(first);
});

test('a day shows its orders by time, and the oldest shoot is asked for its balance first', async () => {
  const { get, addOrder } = ledger;
  const shot = { status: 4, balance: 5000 };
  // The later hour is stored first, so the order of entry can't pass for the order by time.
  await addOrder({ date: today, start_time: '15:00', ...shot });
  await addOrder({ date: today, start_time: '09:30', ...shot });
  await addOrder({ date: '2026-10-03', start_time: '18:00', ...shot });
  const times = (orders: Row[]) => orders.map((order) => order.start_time);
  expect(times((await get(`calendar?start=${today}&end=${today}`)).bookings)).toEqual(['09:30', '15:00']);
  const [{ items }] = (await get(`${tasks}?today=${today}&kind=balance`)).groups;
  // The day counts before the hour: 18:00 leads because its shoot was on an earlier day.
  expect(times(items.map(({ booking }: { booking: Row }) => booking))).toEqual(['18:00', '09:30', '15:00']);
});

test('a month of open days reaches into the next one, also on its last day', async () => {
  const { get, put } = ledger;
  const share = async (day: string) =>
    (await get(`/api/app/v1/availability/share-text?months=1&today=${day}`)).text;
  const days = ['2026-12-31', '2027-01-31', '2027-02-28', '2027-03-01'];
  await put('/api/availability/days', { days, state: 1, today });
  // The contact line follows directly, so 1.31 is not yet within the month that starts on 12.31.
  expect(await share('2026-12-31')).toMatch(/^近期空档\n12.31 周四 · 可约\n联系方式/);
  expect(await share('2027-01-01')).toContain('1.31');
  // From 1.31 the month takes in 2.28, the last day of the shorter month, but not 3.1.
  expect(await share('2027-01-31')).toMatch(/1\.31.*\n2\.28.*\n联系/);
});

test('orders fill days by themselves, and days set by hand stay', async () => {
  const { get, put, addOrder } = ledger;
  const days = async () => (await get(`/api/availability?today=${today}`)).days;
  const set = (state: number) =>
    put('/api/availability/days', { days: ['2026-11-20'], state, city: '杭州', slot_note: '', today });
  await addOrder({ date: '2026-11-20', client_cn: '甲' });
  // Filling by orders is off until the settings turn it on, so the order leaves no mark yet.
  expect(await days()).toEqual([]);
  // With full_at at 2, one order gives state 2 and the second raises the day to state 3.
  await put('/api/availability/settings', { auto: true, full_at: 2, today });
  expect(await days()).toMatchObject([{ day: '2026-11-20', state: 2, manual: false }]);
  await addOrder({ date: '2026-11-20', client_cn: '乙' });
  expect(await days()).toMatchObject([{ state: 3, manual: false }]);
  await set(1);
  expect(await days()).toMatchObject([{ state: 1, manual: true, city: '杭州' }]);
  expect((await get(`/api/app/v1/availability/share-text?months=1&today=${today}`)).text).toContain(
    '11.20 周五',
  );
  // State 0 withdraws the choice made by hand, and the day falls back to what its two orders make
  // of it.
  await set(0);
  expect(await days()).toMatchObject([{ state: 3, manual: false }]);
  const past = await put('/api/availability/days', { days: ['2026-11-13'], state: 1, today });
  expect(past.status).toBe(400);
});
