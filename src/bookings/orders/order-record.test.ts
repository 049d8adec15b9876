/*
 * Checks how orders are read, merged and written, and how a preset is summed up, by calling plain
 * functions without a service. `readOrder` turns JSON into form fields, with cents as yuan texts,
 * and `writeOrder` turns them back.
 */
import { expect, test } from 'vitest';
import { mergeOrder, readOrder, writeOrder } from './order-record.ts';
import { describePreset, readPreset } from './price-preset.ts';

test('an empty order is written with its defaults', () => {
  expect(writeOrder(readOrder({}))).toMatchObject({
    event_id: null,
    date: null,
    people: 1,
    photo_count: 0,
    coop: 1,
    needs_retouch: true,
    price_total: 0,
    balance: 0,
    deliver_days: null,
    status: 1,
  });
});

test('a balance that was agreed anew on another phone stands, whatever price is typed here', () => {
  const money = (price_total: string, balance: string) => ({
    ...readOrder({}),
    ...{ price_total, deposit: '100', balance },
  });
  // The price was typed anew, but the balance of 50 matches neither 400 − 100 nor the shown 300 −
  // 100, so it counts as agreed and is not recalculated. It was not typed here, so the 80 from the
  // other phone wins.
  const merged = mergeOrder(money('400', '50'), money('300', '50'), money('300', '80'));
  expect([merged.price_total, merged.balance]).toEqual(['400', '80']);
});

test.each([
  [false, null],
  [true, '2026-05-03'],
])('an order of the service comes back as it was; its balance is in: %s', (isPaid, paidOn) => {
  const order = {
    event_id: 12,
    date: '2026-05-01',
    start_time: '10:30',
    end_time: '24:00',
    client_cn: '小白',
    client_contact: 'QQ 1',
    character_tag_id: 7,
    character_text: '芙宁娜',
    character_path: [{ tag_id: 7, name: '芙宁娜' }],
    costume: '',
    people: 2,
    photo_count: 4,
    coop: 9,
    coop_text: '换稿',
    needs_retouch: false,
    price_total: 12345,
    deposit: 2000,
    balance: 10345,
    deliver_days: 0,
    queue_id: null,
    status: 4,
    note: ' 两行\n',
    deposit_received: true,
    deposit_received_on: '2026-04-01',
    balance_received: isPaid,
    balance_received_on: paidOn,
  };
  // Compared as strings, so the order of keys counts too. 12345 cents pass through “123.45”, 0
  // days must not become null, and the note keeps its outer whitespace.
  expect(JSON.stringify(writeOrder(readOrder(order)))).toBe(JSON.stringify(order));
});

test('loosely typed values, and a status that cannot be', () => {
  // Without retouching, status 3 falls back to 2. Amounts are cents even when they come as text,
  // and a missing one stays empty.
  const fields = readOrder({ needs_retouch: 0, status: 3, price_total: '12300', deposit_received: '1' });
  expect(fields).toMatchObject({ status: 2, price_total: '123', deposit_received: true, deposit: '' });
});

// A count, ratio or delivery time that is zero or missing is left out, while a price of 0 is still
// shown.
test.each([
  [{ people: 2, photo_count: 0, price: 19900, deposit_ratio: 0, deliver_days: null }, '双人 · ¥199'],
  [
    { people: 1, photo_count: 4, price: 29900, deposit_ratio: 30, deposit: 9000, deliver_days: 14 },
    '单人 · 4 张 · ¥299 · 定金 30%（¥90） · 14 天交片',
  ],
  [{ people: 4, price: 0 }, '¥0'],
])('the summary of a preset', (preset, text) => {
  expect(describePreset(readPreset(preset)).join(' · ')).toBe(text);
});
