import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Json } from '../core/area.ts';
import { startService } from '../test-service.ts';

let service: Awaited<ReturnType<typeof startService>>;
let demo: string;
let member: string;
beforeEach(async () => {
  service = await startService();
  demo = (await service.signIn()).access_token;
  member = (await service.signIn('13800138009')).access_token;
});
afterEach(() => service.close());

const path = '/api/reference-queues';
const list = async (token: string) => {
  const { queues, shared_queues } = (await service.call('GET', path, { token })).json;
  return { own: queues as Json[], shared: shared_queues as Json[] };
};
const countOf = async (id: number) => {
  const { own, shared } = await list(demo);
  return [...own, ...shared].find((queue) => queue.queue_id === id)?.item_count;
};
const add = (id: number, image_ids: string[], token = demo) =>
  service.call('POST', `${path}/${id}/items`, { token, body: { image_ids, reference_type: 'pose' } });
const work = (number: number) => String(202609180000 + number);

test('a work goes into a queue once, and out of it when it is deleted', async () => {
  const sword = work(9);
  const before = Number(await countOf(301));
  expect((await add(301, [sword])).json).toMatchObject({ added: 1, skipped: [] });
  expect((await add(301, [sword])).json).toMatchObject({ added: 0, skipped: [] });
  expect(await countOf(301)).toBe(before + 1);
  await service.call('DELETE', `/api/image/${sword}`, { token: demo });
  expect(await countOf(301)).toBe(before);

  // Whoever hears that none was added takes the work for one that is there already.
  expect((await add(301, ['202609190002'])).status).toBe(400);
  expect((await add(301, ['202609190002', work(1)])).json).toMatchObject({
    added: 1,
    skipped: ['202609190002'],
  });
});

test('a queue has the room that its owner pays for, whoever adds', async () => {
  const many = Array.from({ length: 70 }, (_, index) => work(41 + index));
  const refused = await add(302, many);
  expect(refused.json).toMatchObject({
    code: 'queue_full',
    message: expect.stringContaining('最多放 60 张'),
  });
  expect(await countOf(302)).toBe(3);
  expect((await add(302, many.slice(0, 57))).json.added).toBe(57);
  expect((await add(302, many.slice(0, 57))).json.added).toBe(0);
  expect((await add(302, [work(1)])).json.code).toBe('queue_full');
  expect((await add(303, many)).json.added).toBe(70);
});

test('owner and partners see one queue, in the ledger too; others see nothing of it', async () => {
  const [{ own, shared }, theirs] = [await list(demo), await list(member)];
  expect(shared).toMatchObject([{ queue_id: 303, is_owner: false, item_limit: 300 }]);
  expect(theirs.own).toEqual([{ ...shared[0], is_owner: true }]);
  const options = (await service.call('GET', '/api/bookings/form-options', { token: demo })).json;
  const asChoice = (isShared: boolean) => (queue: Json) => ({
    queue_id: queue.queue_id,
    name: queue.name,
    shared: isShared,
  });
  expect(options.queues).toEqual([...own.map(asChoice(false)), ...shared.map(asChoice(true))]);
  expect((await add(301, [work(1)], member)).status).toBe(404);
});
