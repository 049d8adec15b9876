/*
 * The tests drive reference queues over HTTP, with a service started for each test, so that one
 * may delete works or share queues without touching the next. Two users are signed in: demo is
 * user 1001, who owns the sample queues 301, 302, 304 and 305, and member is user 1010, who owns
 * 303 and shares it with demo. The helpers hide paths and tokens, and the expected counts rest on
 * the sample queues.
 */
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
/**
 * Looks in both lists of demo, so it counts 303 too, though another user owns it. A queue that
 * demo can't see gives undefined, not 0.
 */
const countOf = async (id: number) => {
  const { own, shared } = await list(demo);
  return [...own, ...shared].find((queue) => queue.queue_id === id)?.item_count;
};
const add = (id: number, image_ids: string[], token = demo) =>
  service.call('POST', `${path}/${id}/items`, { token, body: { image_ids, reference_type: 'pose' } });
/**
 * The status isn't looked at: a test that expects a refusal has to use service.call itself.
 */
const read = async (id: number, token: string) =>
  (await service.call('GET', `${path}/${id}`, { token })).json as { queue: Json; items: Json[] };
/**
 * Asks as demo, so it fits only queues that demo owns.
 */
const share = (id: number, user_id: number) =>
  service.call('POST', `${path}/${id}/members`, { token: demo, body: { user_id } });
const plan = (method: string, rest: string, body?: Json, token = demo) =>
  service.call(method, `${path}/301/plan${rest}`, { token, body });
/**
 * Ids are texts: work(9) is '202609180009'.
 */
const work = (number: number) => String(202609180000 + number);

test('a work goes into a queue once, and out of it when it is deleted', async () => {
  const sword = work(9);
  // Seven in the sample data, and work 9 is not among them.
  const before = Number(await countOf(301));
  expect((await add(301, [sword])).json).toMatchObject({ added: 1, skipped: [] });
  // A repeated work is no error and isn't "skipped" either: that list is for ids that can't be
  // added.
  expect((await add(301, [sword])).json).toMatchObject({ added: 0, skipped: [] });
  expect(await countOf(301)).toBe(before + 1);
  // The deletion goes to the image, not to the queue, and still the count falls from 8 back to 7.
  await service.call('DELETE', `/api/image/${sword}`, { token: demo });
  expect(await countOf(301)).toBe(before);

  // An unknown work is an error: clients read "0 added" as "it is in the queue already".
  expect((await add(301, ['202609190002'])).status).toBe(400);
  // One known work is enough for success; the unknown one is then named in the answer.
  expect((await add(301, ['202609190002', work(1)])).json).toMatchObject({
    added: 1,
    skipped: ['202609190002'],
  });
});

test('a queue has the room that its owner pays for, whoever adds', async () => {
  // Works 41 to 110, none of which are in 302 or 303.
  const many = Array.from({ length: 70 }, (_, index) => work(41 + index));
  const refused = await add(302, many);
  expect(refused.json).toMatchObject({
    code: 'queue_full',
    message: expect.stringContaining('最多放 60 张'),
  });
  // 3 and 70 would make 73. The request is refused as a whole, instead of filling the queue up to
  // 60.
  expect(await countOf(302)).toBe(3);
  // 3 + 57 is exactly 60, which is still allowed.
  expect((await add(302, many.slice(0, 57))).json.added).toBe(57);
  // The queue is full now, but works that are in it already need no room, so sending them again is
  // no error.
  expect((await add(302, many.slice(0, 57))).json.added).toBe(0);
  expect((await add(302, [work(1)])).json.code).toBe('queue_full');
  // Demo adds here as well, but 303 belongs to member, whose queues may hold 300.
  expect((await add(303, many)).json.added).toBe(70);
});

test('what two partners change at the same time stands together', async () => {
  const ids = async (token: string) =>
    (await read(303, token)).items.map(({ image_id, reference_type }) => [image_id, reference_type]);
  const before = (await ids(member)).map(([id]) => String(id));
  const [first = '', second = '', ...rest] = before;
  // Demo adds a work after member has read the queue, so the change below is made from an old
  // list.
  await add(303, [work(1)]);
  // The list leaves out work 1, which member hasn't seen, and names an id that isn't in the queue.
  // Only `removed_image_ids` takes something out; being absent from `image_ids` does not.
  const change = {
    name: '改过的名字',
    image_ids: [...rest, second, 'unknown'],
    removed_image_ids: [first],
    reference_types: { [second]: 'lighting' },
  };
  expect((await service.call('PATCH', `${path}/303`, { token: member, body: change })).status).toBe(200);
  // The work that the list didn't mention stays, behind those that it puts in order, and 'unknown'
  // is dropped.
  expect((await ids(demo)).map(([id]) => id)).toEqual([...rest, second, work(1)]);
  expect(await ids(demo)).toContainEqual([second, 'lighting']);
  // One work went and one came, so the count is the same as before.
  expect((await read(303, demo)).queue).toMatchObject({ name: '改过的名字', item_count: before.length });
});

test('a new order counts only over the order that the user has seen', async () => {
  const order = async () => (await list(demo)).own.map((queue) => queue.queue_id);
  const put = async (queue_ids: unknown[], previous_queue_ids: unknown[]) =>
    (await service.call('PUT', `${path}/order`, { token: demo, body: { queue_ids, previous_queue_ids } }))
      .status;
  const before = await order();
  // Moves the first queue to the end: a, b, c, d becomes b, c, d, a.
  const wanted = [...before.slice(1), before[0]];
  expect(await put(wanted, before)).toBe(200);
  expect(await order()).toEqual(wanted);
  // `before` is no longer the order that stands, so this is a conflict, even though the list
  // itself is complete.
  expect(await put(before, before)).toBe(409);
  // Here the order seen is the right one, but the new list lacks a queue.
  expect(await put(wanted.slice(1), wanted)).toBe(400);
  expect(await order()).toEqual(wanted);
});

test('only queues that nobody shares take up room', async () => {
  const create = () => service.call('POST', path, { token: demo, body: { name: '新的' } });
  // Demo starts with four queues that nobody shares. The fifth fits, the sixth is refused.
  expect((await create()).status).toBe(200);
  expect((await create()).json.code).toBe('queue_limit');
  // Sharing 302 takes it out of the count, which leaves four and makes room for one more.
  await share(302, 1010);
  expect((await create()).status).toBe(200);
});

test('a partner sees a shared queue at once, and nothing of it once he is out', async () => {
  const names = async () => (await list(member)).shared.map(({ name }) => name);
  expect((await share(301, 1009)).json.message).toBe('对方没有关注你，不能共享。');
  expect((await share(301, 1010)).json).toMatchObject({ role: 'owner', members: [{ user_id: 1010 }] });
  expect(await names()).toEqual(['古风单人姿势']);
  // Without a membership a queue can be shared with one person.
  expect((await share(301, 1101)).json.code).toBe('vip_required');
  // The other half of that rule: the same partner, but a second queue.
  expect((await share(302, 1010)).json.code).toBe('share_limit');
  // 403, since a partner knows the queue but doesn't own it. Once he is out, the same queue
  // answers 404.
  expect((await service.call('DELETE', `${path}/301`, { token: member })).status).toBe(403);

  // The partner makes this link, not the owner, so it has to end together with his membership.
  const { share: link } = (await plan('POST', '/share', { days: 30 }, member)).json as { share: Json };
  // Opened without a token, as by anybody who was sent the link; the last part of its address is
  // the secret.
  const open = () => service.call('GET', `/api/app/v1/plans/${String(link.url).split('/').pop()}`);
  expect((await open()).status).toBe(200);
  await service.call('DELETE', `${path}/301/members/1010`, { token: demo });
  expect(await names()).toEqual([]);
  expect((await service.call('GET', `${path}/301`, { token: member })).status).toBe(404);
  expect((await open()).json.code).toBe('plan_not_found');
  // He may not have heard of it yet.
  const left = await service.call('DELETE', `${path}/301/members/1010`, { token: member });
  // Leaving a queue that he is no longer in counts as done, not as an error.
  expect(left.status).toBe(200);
});

test('what can be added is public, of the source, and marked when it is in the queue', async () => {
  const pick = async (query: string) =>
    (await service.call('GET', `${path}/305/picker?${query}`, { token: demo })).json as Json & {
      items: Json[];
    };
  const found = await pick('source=search&sort=random&seed=7');
  // 305 holds works 41 to 100, which are the 60 that it may have, so nothing remains. Works can be
  // looked through all the same.
  expect(found).toMatchObject({ has_more: true, queue: { remaining: 0 } });
  const next = await pick(`source=search&sort=random&seed=7&cursor=${found.next_cursor}`);
  const ids = [...found.items, ...next.items].map(({ image_id }) => image_id);
  // The set drops repeats, so the second page must go on in the same random order, which the seed
  // and the cursor carry over.
  expect(new Set(ids).size).toBe(48);
  const own = await pick('source=works');
  expect(own.items.every(({ uploader_id }) => uploader_id === 1001)).toBe(true);
  // The same id that the first test can't add to a queue.
  expect((await pick('source=favorites')).items).not.toContainEqual(
    expect.objectContaining({ image_id: '202609190002' }),
  );
  for (const { image_id, in_queue } of found.items) {
    // '202609180041' gives 41. The id is compared along with the mark, so that a failure tells
    // which work it was.
    const number = Number(String(image_id).slice(-4));
    expect([image_id, in_queue]).toEqual([image_id, number >= 41 && number <= 100]);
  }
});

test('owner and partners see one queue, in the ledger too; others see nothing of it', async () => {
  const [{ own, shared }, theirs] = [await list(demo), await list(member)];
  // The limit follows the owner: 300 here, while demo's own queues end at 60.
  expect(shared).toMatchObject([{ queue_id: 303, is_owner: false, item_limit: 300 }]);
  // Both sides get the same entry, apart from `is_owner`.
  expect(theirs.own).toEqual([{ ...shared[0], is_owner: true }]);
  const options = (await service.call('GET', '/api/bookings/form-options', { token: demo })).json;
  const asChoice = (isShared: boolean) => (queue: Json) => ({
    queue_id: queue.queue_id,
    name: queue.name,
    shared: isShared,
  });
  // The booking form offers the same queues in the same order, demo's own first.
  expect(options.queues).toEqual([...own.map(asChoice(false)), ...shared.map(asChoice(true))]);
  // 301 isn't shared here, so member is told that there is no such queue, not that it is
  // forbidden.
  expect((await add(301, [work(1)], member)).status).toBe(404);
});
