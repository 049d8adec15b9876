/*
 * Checks `BillingApi` against a pretended service: `testClient` takes a function that makes the
 * replies, and `phone` keeps the requests that were sent. The tests compare what the methods make
 * of a reply with the paths and bodies that went out. Assigning `phone.service` changes the
 * replies halfway through a test.
 */
import { expect, test } from 'vitest';
import { testClient } from '../net/test-client.ts';
import { BillingApi, newAppRequestId, readCheckoutReply } from './billing-api.ts';

test('records are read page by page, from replies without "ok" too', async () => {
  // The entry `2` is no JSON object and is dropped from the page, and the cursor `'17'` arrives as
  // text but is read as a number.
  const { client, phone } = await testClient(() => ({ json: { items: [{ id: 1 }, 2], next_cursor: '17' } }));
  const api = new BillingApi(client);
  expect(await api.fetchRecords('orders')).toEqual({ items: [{ id: 1 }], nextCursor: 17 });
  await api.fetchRecords('orders', 17);
  // The slash in the id has to be sent as `%2F`, or it would split the path into another one. The
  // reply holds no status, hence the empty text.
  expect(await api.syncOrder('a/b')).toBe('');
  expect(phone.requests.map((request) => request.url.pathname + request.url.search)).toEqual([
    '/api/billing/records/orders',
    '/api/billing/records/orders?before=17',
    '/api/billing/orders/a%2Fb/sync',
  ]);
});

test('an order names what is bought in one way alone, and needs a clear yes', async () => {
  const { client, phone } = await testClient(() => ({ json: { ok: true, order: { id: 7, amount: '600' } } }));
  const api = new BillingApi(client);
  const common = { provider: 'wechat', terms: '' };
  // The id 7 becomes text and the amount `'600'` a number. `tier` and `plan` are sent only when
  // given, so neither body below holds the other's field.
  const reply = await api.createOrder('app-1', { ...common, kind: 'AI_TOPUP', tier: 600 });
  expect(reply).toEqual({ orderId: '7', amount: 600, status: '', payType: '', payUrl: '' });
  await api.createOrder('app-2', { ...common, kind: '', plan: 'year' });
  const body = { ...common, agreed: true };
  expect(phone.requests.map(({ json }) => json)).toEqual([
    { ...body, kind: 'AI_TOPUP', idempotency: 'app-1', tier: 600 },
    { ...body, kind: '', idempotency: 'app-2', plan: 'year' },
  ]);
  // `createOrder` does not switch off `requireOk`, so a reply without `ok` fails.
  // `readCheckoutReply` alone is lenient and turns the same empty reply into empty texts.
  phone.service = () => ({ json: {} });
  await expect(api.createOrder('app-3', { ...common, kind: '' })).rejects.toThrow();
  expect(readCheckoutReply({})).toMatchObject({ orderId: '', payType: '', payUrl: '' });
});

test('queues that can not be counted hold nothing up', async () => {
  const { client, phone } = await testClient(() => ({ json: { queues: [{}, {}] } }));
  const api = new BillingApi(client);
  // Two empty records still count as two queues, as only the length of the list matters. The list
  // that the reply lacks counts as 0.
  expect(await api.fetchQueueCounts()).toEqual({ queues: 2, shared_queues: 0 });
  phone.service = () => ({ status: 500, json: {} });
  expect(await api.fetchQueueCounts()).toBeUndefined();
});

test('the name of a purchase is new each time', () => {
  const names = Array.from({ length: 50 }, newAppRequestId);
  expect(new Set(names).size).toBe(50);
  // Each of the 14 random bytes gives one hex digit from its low four bits: 0xab becomes `b`.
  for (const name of names) expect(name).toMatch(/^app-[0-9a-f]{14}$/);
});
