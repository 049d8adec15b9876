/*
 * Checks when booking reminders ring, what they say and whether they count as unread, through the
 * service's own routes. Each test starts with a newly opened ledger and moves the service's clock
 * by hand. The usual path is to set the lead time, enter orders, let time pass and then compare
 * the unread count with `events`, which pairs each text with its age in minutes. An age thus shows
 * at which step a reminder came.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { newcomer, type OpenLedger, openLedger, today } from '../bookings/test-ledger.ts';
import type { Json } from '../core/area.ts';

/**
 * Not a constant, because the last test opens a second ledger over the same data; `afterEach`
 * closes the one held here at the end.
 */
let ledger: OpenLedger;
beforeEach(async () => {
  ledger = await openLedger(newcomer);
});
afterEach(() => ledger.close());

const minute = 60_000;
/**
 * Sends both settings each time, so a call without the second argument turns shoot reminders on
 * again.
 */
const remind = (deliver_days_before: number, shoot_reminder = true) =>
  ledger.put('calendar/settings', { deliver_days_before, shoot_reminder });
const readAll = () => ledger.post('/api/notifications/read/reminders');
const unread = async () => (await ledger.get('/api/notifications')).stats.new_received_reminders;
/** Each reminder's text, with how many minutes ago it came. */
const events = async () => {
  const { items } = await ledger.get('/api/notifications/events/reminders');
  // Rounded, so differences of less than half a minute do not show in the expected ages.
  const ago = (time: string) => Math.round((ledger.service.clock.now.getTime() - Date.parse(time)) / minute);
  return (items as Json[]).map(({ body, created_at }) => [body, ago(String(created_at))]);
};
const order = (client_cn: string, fields: Json) => ledger.addOrder({ client_cn, ...fields });
/**
 * Delivery days are counted from this date: with 6 of them the order is due on 16 November.
 */
const shot = { date: '2026-11-10', status: 2, needs_retouch: false };

// Each row has a step before and the save that should ring. In both the reminder's day is already
// over at the save: 16 November less 3 days is the 13th, 24 November less 14 days is the 10th.
test.each<[string, () => Promise<unknown>, () => Promise<unknown>, string]>([
  [
    'a rush order',
    () => remind(3),
    () => order('阿狸', { ...shot, deliver_days: 6 }),
    '11月16日前交 1 单：阿狸',
  ],
  [
    'a delivery of which reminders now come earlier',
    () => order('阿狸', { ...shot, deliver_days: 14 }),
    () => remind(14),
    '11月24日前交 1 单：阿狸',
  ],
])('%s rings from the save on, once', async (_, before, save, text) => {
  await before();
  // Clears the count, so that the one unread reminder below can come from nothing but the save.
  await readAll();
  // Sets the save apart from the step before it: an age of 1 minute can then mean the save alone,
  // while 6 would mean the earlier step.
  ledger.service.pass(5);
  await save();
  ledger.service.pass(1);
  expect([await unread(), await events()]).toEqual([1, [[text, 1]]]);
  await readAll();
  // Moves the reminder's day once more, again to one that is over. What has rung must not ring a
  // second time.
  await remind(13);
  ledger.service.pass(1);
  expect(await unread()).toBe(0);
});

test.each([
  ['entered on its day', () => order('阿狸', { date: today })],
  ['entered afterwards', () => order('阿狸', { date: '2026-11-13' })],
  [
    'moved to today',
    async () => {
      // The id goes into the path; the other fields are sent back as they came, so that the date
      // is all that changes.
      const { booking_id, ...fields } = await order('阿狸', { date: '2026-11-20' });
      await ledger.put(`orders/${booking_id}`, { ...fields, date: today });
    },
  ],
  [
    'for which reminders were off until its day',
    async () => [await remind(3, false), await order('阿狸', { date: today }), await remind(3)],
  ],
])('a shoot %s has no reminder, not even an old one', async (_, enter) => {
  await enter();
  ledger.service.pass(1);
  expect(await events()).toEqual([]);
});

test('clients who are entered on the evening before their shoot share one reminder, which rings once', async () => {
  const tomorrow = { date: '2026-11-15' };
  await order('阿狸', tomorrow);
  // Ten and a half hours on, the reminder is 30 minutes old, so it rang ten hours after the start.
  await ledger.pass(10 * 60 + 30);
  const onTime = ['11月15日拍摄 1 单：阿狸', 30];
  expect(await events()).toEqual([onTime]);
  // Comes after the ring, so it opens a second reminder and leaves the first one's text and time
  // alone.
  await order('小鹿', tomorrow);
  ledger.service.pass(5);
  await readAll();
  // Joins the reminder of 小鹿, which has been read by now. That one keeps its time, 5 + 1 = 6
  // minutes ago, and stays read; the first is 30 + 6 = 36 minutes old.
  await order('星野', tomorrow);
  ledger.service.pass(1);
  expect([await unread(), await events()]).toEqual([
    0,
    [
      ['11月15日拍摄 2 单：小鹿、星野', 6],
      ['11月15日拍摄 1 单：阿狸', 36],
    ],
  ]);
});

// Due on 10 + 8 = 18 November. The first two orders are entered before the reminder rings and so
// share it.
test('orders of a day ring together, one that joins later by itself, and one that was ticked by mistake not again', async () => {
  const { booking_id } = await order('阿狸', { ...shot, deliver_days: 8 });
  await order('小鹿', { ...shot, deliver_days: 8 });
  // This shoot was long over when its order was added: it needs no reminder.
  await order('星野', { date: '2026-11-02' });
  expect(await unread()).toBe(0);
  await ledger.pass(24 * 60);
  const together = ['11月18日前交 2 单：阿狸、小鹿', 60];
  expect([await unread(), (await events())[0]]).toEqual([1, together]);
  // Entered after the ring: it gets a reminder of its own, aged 0 minutes, beside the shared one.
  await order('夜色', { ...shot, deliver_days: 8 });
  // The reply brings the body that the undo call needs. Ticking and undoing must leave 阿狸 in the
  // shared reminder, with its time unchanged.
  const { undo } = await ledger.post('/api/app/v1/bookings/tasks/complete', { kind: 'deliver', booking_id });
  await ledger.post('/api/app/v1/bookings/tasks/undo', undo);
  expect([await unread(), (await events()).slice(0, 2)]).toEqual([
    2,
    [['11月18日前交 1 单：夜色', 0], together],
  ]);
});

test('what has come and was read stays so when deliveries are called for later', async () => {
  // The order is due on 10 + 18 = 28 November, so 14 days ahead its reminder comes on the 14th,
  // the day of the save.
  await remind(14);
  await order('阿狸', { ...shot, deliver_days: 18 });
  await ledger.pass(24 * 60);
  await readAll();
  // By then also the later reminder would have come.
  await ledger.pass(14 * 24 * 60);
  // Moves the reminder's day to 25 November, which is over too. The age must still be 1 + 14 = 15
  // days, counted from the first ring.
  await remind(3);
  expect([await unread(), await events()]).toEqual([0, [['11月28日前交 1 单：阿狸', 15 * 24 * 60]]]);
});

test('in the data of an earlier version each reminder keeps its time', async () => {
  for (const day of ['10-20', '10-30', '11-13', '11-14', '11-15'])
    await order(day, { date: `2026-${day}`, deliver_days: 5 });
  await readAll();
  const { dataFolder } = ledger.service;
  // The data has to outlive the service, as the file is edited and opened again below.
  await ledger.service.close({ keepData: true });
  const file = join(dataFolder, 'service.json');
  const stored = JSON.parse(readFileSync(file, 'utf8'));
  // Takes the record of reminders out of each ledger, so the service has to do without it when it
  // opens the data.
  for (const data of Object.values<Json>(stored.bookings)) delete data.reminders;
  writeFileSync(file, JSON.stringify(stored));

  // The new ledger must take the place of the closed one, or `afterEach` would close the wrong
  // one.
  ledger = await openLedger(newcomer, { dataFolder });
  const before = await events();
  expect([await unread(), before.length]).toEqual([0, 6]);
  // A save after the reopening must neither add a reminder nor make an old one unread.
  await order('阿狸', {});
  ledger.service.pass(1);
  expect([await unread(), (await events()).length]).toEqual([0, 6]);
});
