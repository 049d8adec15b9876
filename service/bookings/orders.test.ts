/*
 * Checks the booking service from outside, by sending requests and reading the replies. The tests
 * cover refused input, repeated saves, the range of the home list, changes from two devices and
 * reference pictures. Each test opens a ledger of its own and closes it afterwards, so the counts
 * it expects include only what it has added itself.
 */
import sharp from 'sharp';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Json } from '../core/area.ts';
import { newcomer, type OpenLedger, openLedger } from './test-ledger.ts';

let ledger: OpenLedger;
// Opened anew for each test, since an order left over from another would break the exact lengths
// below.
beforeEach(async () => {
  ledger = await openLedger(newcomer);
});
afterEach(() => ledger.close());

test.each([
  ['orders', { date: '2026-02-30' }, '日期不正确。'],
  ['orders', { start_time: '10:30', end_time: '10:30' }, '结束时间要晚于开始时间。'],
  ['orders', { start_time: '9:30' }, '时间不正确。'],
  ['orders', { price_total: 12.5 }, '金额不正确。'],
  ['orders', { deposit: null }, '金额不正确。'],
  ['orders', { status: 5 }, '选项不正确，请重新选择。'],
  ['orders', { event_id: 999 }, '这场漫展已经不存在，请重新选择。'],
  ['orders', { client_cn: '很'.repeat(81) }, 'CN最多 80 个字。'],
  ['orders', { client_cn: ' ', people: 1, status: 1 }, '请至少填写 CN、日期或漫展。'],
  ['events', { title: ' \u3164 ' }, '请填写标题。'],
  [
    'events',
    { title: '漫展', start_date: '2026-05-02', end_date: '2026-05-01' },
    '结束日期不能早于开始日期。',
  ],
  ['expenses', { amount: 0 }, '请填写金额（大于 0 的数字）。'],
  ['presets', { name: '单人', deposit_ratio: 150 }, '定金比例要在 0–100 之间。'],
  ['/api/app/v1/bookings/todos', { title: '待办', due_at: '18:00' }, '截止时间不正确。'],
  ['parse', { text: '你好' }, '没有识别出拍摄信息，可以直接在下面填写。'],
])('%s refuses %j', async (path, body, message) => {
  expect(await ledger.post(path, body)).toEqual({ status: 400, ok: false, code: 'bad_request', message });
});

test('a save that arrives again under its key adds one order, and equal ones without a key are several', async () => {
  const { service, token } = ledger;
  const send = (headers = {}) =>
    service.call('POST', '/api/bookings/orders', { token, headers, body: { client_cn: '阿狸' } });
  const key = { 'x-tavlo-idempotency-key': 'app-1' };
  // The second request is sent after the first reply is in, and must get the same reply, including
  // the id of the order.
  expect((await send(key)).json).toEqual((await send(key)).json);
  await Promise.all([send(), send()]);
  // One order for the two requests with the key, and two for the pair without.
  expect((await ledger.get('home')).standalone).toHaveLength(3);
});

test('the home list goes a year back, and names the years in which earlier orders stand', async () => {
  // The third and fourth dates lie on either side of the limit: a year before 2026-11-14 is
  // 2025-11-14, which still belongs to the home list, while the day before does not. The order
  // without a date stays in the list as well.
  const dates = ['2026-12-01', null, '2025-11-14', '2025-11-13', '2025-02-01', '2022-02-07'];
  for (const date of dates) await ledger.addOrder({ date, client_cn: '小白' });
  const datesOf = ({ standalone }: { standalone: Json[] }) => standalone.map(({ date }) => date);
  const home = await ledger.get('home?today=2026-11-14');
  expect(datesOf(home)).toEqual(dates.slice(0, 3));
  // 2025 counts two and not three, because 2025-11-14 is already in the home list.
  expect(home.earlier_years).toEqual([
    { year: '2025', count: 2 },
    { year: '2022', count: 1 },
  ]);
  // The list of a year leaves out what the home list shows, so no order appears in both.
  expect(datesOf(await ledger.get('home/2025?today=2026-11-14'))).toEqual(dates.slice(3, 5));
});

test('two phones: each change makes a new version, and what is gone stays gone', async () => {
  const event_id = await ledger.addEvent({ title: '漫展' });
  const order = await ledger.addOrder({ event_id, client_cn: '小白', needs_retouch: false, status: 3 });
  // Sent with status 3 and no retouching, the order comes back with status 2: the service adjusts
  // the pair when it saves.
  expect(order).toMatchObject({ status: 2, kind: 'convention', event: { title: '漫展' } });
  const path = `orders/${order.booking_id}`;

  const { booking: same } = await ledger.put(path, { client_cn: '小白' });
  // Saving values that are already there is no change and must not look like a new version to the
  // other phone.
  expect(same.updated_at).toBe(order.updated_at);
  const { booking: changed } = await ledger.put(path, { note: '改了' });
  expect(changed).toMatchObject({ client_cn: '小白', note: '改了' });
  // Compared as text, so a later `updated_at` must also sort later.
  expect(changed.updated_at > order.updated_at).toBe(true);

  await ledger.remove(`events/${event_id}`);
  // The order itself still exists; it is the removed event that makes the service refuse the
  // change.
  expect((await ledger.put(path, { event_id })).message).toBe('这场漫展已经不存在，请重新选择。');
  expect((await ledger.remove(path)).status).toBe(200);
  // The second removal succeeds too, since the order is gone either way. A change to it gets 404
  // and does not bring it back.
  expect((await ledger.remove(path)).status).toBe(200);
  expect((await ledger.put(path, { note: '晚了' })).status).toBe(404);
});

test('reference images are kept with their order, for its owner alone', async () => {
  const order = await ledger.addOrder({ client_cn: '小白' });
  const path = `orders/${order.booking_id}`;
  const pictures = await Promise.all(
    Array.from({ length: 10 }, (_, index) =>
      sharp({ create: { width: 8 + index, height: 8, channels: 3, background: '#7349d8' } })
        .png()
        .toBuffer(),
    ),
  );
  const upload = (bytes: Uint8Array) => {
    const form = new FormData();
    // The name ends in ".png" whatever the bytes are, so the refusal of the SVG text shows that
    // the content decides.
    form.append('image', new Blob([new Uint8Array(bytes)]), '参考.png');
    return ledger.post(`${path}/images`, form);
  };
  expect((await upload(new TextEncoder().encode('<svg/>'))).message).toBe(
    '只支持 JPG、PNG、WebP 和 GIF 图片。',
  );
  // Without its last 30 bytes the picture still begins like a PNG. It passes the check of the type
  // and is refused by the one for completeness.
  const half = pictures[0]!.subarray(0, -30);
  expect((await upload(half)).message).toBe('这张图片不完整或已损坏，请重新选择。');
  const statuses: number[] = [];
  // One after the other, so that it is certain which upload comes tenth. The two refused ones
  // before have not used up a place: nine still fit.
  for (const picture of pictures) statuses.push((await upload(picture)).status);
  expect(statuses).toEqual([...Array(9).fill(200), 400]);

  const { booking } = await ledger.get(path);
  expect(booking.updated_at).toBe(order.updated_at);
  const [{ url }] = booking.images;
  // The bytes come back exactly as they were sent; the service does not encode the picture anew.
  expect(await ledger.bytes(url)).toEqual({ type: 'image/png', bytes: new Uint8Array(pictures[0] ?? []) });
  const { access_token } = await ledger.service.signIn();
  // Another account gets the reply for a picture that does not exist, which does not reveal that
  // there is one.
  expect((await ledger.service.call('GET', url, { token: access_token })).status).toBe(404);
  await ledger.remove(url);
  expect((await ledger.get(path)).booking.images).toHaveLength(8);
});
