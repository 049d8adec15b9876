/*
 * Checks what leaves the ledger as files: the workbook, the rendered pictures and the calendar
 * feed. Each test gets a fresh newcomer ledger, fills it through the service and then reads the
 * produced bytes or text back, unpacking or decoding them instead of relying on the status alone.
 * The expected days rest on today being 2026-11-14.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { strFromU8, unzipSync } from 'fflate';
import sharp from 'sharp';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { newcomer, type OpenLedger, openLedger, today } from './test-ledger.ts';

let ledger: OpenLedger;
beforeEach(async () => {
  ledger = await openLedger(newcomer);
});
afterEach(() => ledger.close());

// The client name looks like a formula, the note holds a control character that XML 1.0 forbids,
// and the title needs escaping, so one export covers all three.
test('the workbook holds every record, and what clients write is never a formula', async () => {
  const event_id = await ledger.addEvent({ title: 'A & B <漫展>', start_date: today });
  await ledger.addOrder({
    event_id,
    date: today,
    client_cn: '=1+1',
    price_total: 12_345,
    note: '\u0007响铃',
  });
  // A name that looks like a date has to stay text and not become a day number.
  await ledger.addOrder({ client_cn: '2027-05-01' });
  const { type, bytes } = await ledger.bytes('/api/bookings/export.xlsx');
  expect(type).toContain('spreadsheetml.sheet');

  const files = unzipSync(bytes);
  // A part that is absent reads as empty text, so the expectation on it fails with a clear
  // message.
  const read = (name: string) => strFromU8(files[name] ?? new Uint8Array());
  const sheets = [...read('xl/workbook.xml').matchAll(/<sheet name="([^"]+)"/g)].map(([, name]) => name);
  expect(sheets).toEqual(['漫展', '单子', '支出', '按月收支']);
  for (const part of read('[Content_Types].xml').matchAll(/PartName="\/([^"]+)"/g)) {
    // The name is passed as an array because a plain string would be split at its dots.
    expect(files).toHaveProperty([part[1] ?? '']);
  }
  const orders = read('xl/worksheets/sheet2.xml');
  expect(orders).toContain('t="inlineStr"><is><t xml:space="preserve">=1+1</t>');
  expect(orders).toContain('A &amp; B &lt;漫展&gt;');
  // Amounts are held in hundredths: 12_345 is written as 123.45.
  expect(orders).toContain('<v>123.45</v>');
  // The spreadsheet's day number for 2026-11-14, which shows that dates are stored as numbers.
  expect(orders).toContain('<v>46340</v>');
  expect(orders).toContain('>2027-05-01</t>');
  expect(orders).toContain('>响铃<');
  expect(orders).not.toContain('<f>');
});

test('records of an older version have what records have learnt since', async () => {
  const event_id = await ledger.addEvent({ title: '漫展', start_date: today });
  await ledger.addOrder({ event_id, client_cn: '老客人' });
  const { dataFolder } = ledger.service;
  // The data folder has to outlast this service, since the test edits its file and opens it again.
  await ledger.service.close({ keepData: true });
  const file = join(dataFolder, 'service.json');
  // With a string pattern, replace takes out the first match only, so one record lacks the field
  // while others may keep it.
  const older = readFileSync(file, 'utf8').replace('"costume":"",', '').replace('"venue":"",', '');
  writeFileSync(file, older.replace('"scheduleDrafts":{},', ''));

  // Reassigned so that afterEach closes the reopened ledger and not the one closed above.
  ledger = await openLedger(newcomer, { dataFolder });
  const { type } = await ledger.bytes('/api/bookings/export.xlsx');
  expect(type).toContain('spreadsheetml.sheet');
  const draft = await ledger.get(`/api/app/v1/bookings/events/${event_id}/auto-schedule/draft?date=${today}`);
  expect(draft).toMatchObject({ status: 200, draft: { saved: false } });
});

test('pictures have the size that their list names', async () => {
  const event_id = await ledger.addEvent({ title: '漫展', start_date: today });
  for (let guest = 1; guest <= 31; guest++) {
    await ledger.addOrder({ event_id, date: today, client_cn: `客人 ${guest}` });
  }
  const list = async (path: string) => (await ledger.get(`/api/app/v1/render/${path}`)).images;
  const images = [
    ...(await list(`booking-sheet?event_id=${event_id}&date=${today}&mode=cn`)),
    ...(await list(`availability-share?months=3&today=${today}`)),
  ];
  expect(images).toHaveLength(3);
  // Width and height from the list are compared with those of the decoded picture.
  for (const { url, width, height } of images) {
    const { bytes } = await ledger.bytes(url);
    expect(await sharp(bytes).metadata()).toMatchObject({ format: 'png', width, height });
  }
});

test('the calendar feed tells no names, and a reset address is dead', async () => {
  await ledger.addOrder({
    date: today,
    start_time: '23:30',
    client_cn: '秘密客人',
    character_text: '嫦娥, 奔月',
  });
  // The feed gives a full URL, while the service is called with the path alone.
  const read = async ({ feed }: { feed: { url: string } }) =>
    (await ledger.service.call('GET', new URL(feed.url).pathname)).text;
  const first = await ledger.post('calendar/feed');
  const file = await read(first);
  // Commas in calendar text must be escaped with a backslash, or they would read as separators.
  expect(file).toContain('SUMMARY:正片 · 嫦娥\\, 奔月\r\n');
  // 23:30 at UTC+8 is 15:30 UTC; the order has no end, and the entry closes at local midnight.
  expect(file).toContain('DTSTART:20261114T153000Z\r\nDTEND:20261114T160000Z\r\n');
  expect(file).not.toContain('秘密客人');
  const second = await ledger.post('calendar/feed');
  expect(await read(first)).not.toContain('VCALENDAR');
  expect(await read(second)).toContain('VCALENDAR');
  expect((await ledger.remove('calendar/feed')).feed.enabled).toBe(false);
});

test('a delivery day keeps its entry in the calendar when the shoot moves', async () => {
  const event_id = await ledger.addEvent({ title: '漫展', start_date: today, end_date: '2026-11-15' });
  const first = await ledger.addOrder({ event_id, date: today, deliver_days: 7 });
  await ledger.addOrder({ event_id, date: '2026-11-15', deliver_days: 7 });
  const { feed } = await ledger.post('calendar/feed');
  const dues = async () => {
    const { text } = await ledger.service.call('GET', new URL(feed.url).pathname);
    // The pattern allows exactly one line between the UID and the start day.
    const entries = text.matchAll(/UID:(due\S+)\r\n.*\r\nDTSTART;VALUE=DATE:(\d+)/g);
    return new Map([...entries].map(([, id, day]) => [id, day]));
  };
  const before = await dues();
  // Seven days after the 14th and the 15th: two shooting days of one event give two delivery
  // entries.
  expect([...before.values()]).toEqual(['20261121', '20261122']);
  await ledger.put(`orders/${first.booking_id}`, { date: '2026-11-18' });
  const after = await dues();
  // The ids must survive the move, though the first order is now due on the 25th, seven days after
  // the 18th.
  expect(new Set(after.keys())).toEqual(new Set(before.keys()));
  expect([...after.values()].sort()).toEqual(['20261122', '20261125']);
});
