import { expect, test } from 'vitest';
import { testClient } from '../net/test-client.ts';
import { BillingApi } from './billing-api.ts';

test('records are read page by page, from replies without "ok" too', async () => {
  const { client, phone } = await testClient(() => ({ json: { items: [{ id: 1 }, 2], next_cursor: '17' } }));
  const api = new BillingApi(client);
  expect(await api.fetchRecords('orders')).toEqual({ items: [{ id: 1 }], nextCursor: 17 });
  await api.fetchRecords('orders', 17);
  expect(await api.syncOrder('a/b')).toBe('');
  expect(phone.requests.map((request) => request.url.pathname + request.url.search)).toEqual([
    '/api/billing/records/orders',
    '/api/billing/records/orders?before=17',
    '/api/billing/orders/a%2Fb/sync',
  ]);
});
