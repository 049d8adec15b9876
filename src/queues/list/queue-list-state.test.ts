/*
 * Runs the list and the form for new queues against a small service in memory, which keeps the
 * order, refuses outdated changes and can hold back or lose replies. `openService` loads the list
 * first, so each test starts from a known order. The tests then look at both sides: `shown` is
 * what the user sees, `order` what the service has. Since saving goes on in the background after
 * `moveQueue` returns, they wait for the result with `vi.waitFor`.
 */
import { expect, test, vi } from 'vitest';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import type { JsonObject } from '../../values/json.ts';
import { NewQueueState } from './new-queue-state.ts';
import { QueueListState } from './queue-list-state.ts';

const said: string[] = [];
// Vitest hoists this call above the declaration of `said`. That works because the array is touched
// only when a message is shown.
vi.mock('../../ui/layers/messages.tsx', () => ({ showSnackMessage: (text: string) => void said.push(text) }));

const refused = { status: 409, json: { ok: false, message: '队列已经变化' } };

/**
 * A service that stores queues in their order; each function in `answers` replaces the reply to one of the
 * next changes.
 */
async function openService(...ids: number[]) {
  const service = {
    queues: ids.map((queue_id) => ({ queue_id, name: `队列 ${queue_id}` })) as JsonObject[],
    answers: [] as ((done: TestAnswer) => TestAnswer | Promise<TestAnswer>)[],
    orders: [] as unknown[],
    /** Replies with the list wait for this. */
    listed: undefined as Promise<void> | undefined,
  };
  const order = () => service.queues.map((queue) => queue.queue_id);
  const { app, opened } = await testApp(async ({ method, json }) => {
    const body = json as JsonObject;
    if (method === 'GET') {
      // Takes the array before waiting for `listed`. A saved order assigns a new array, so a reply
      // that was held back still carries the old order.
      const json = { ok: true, queues: service.queues, shared_queues: [] };
      await service.listed;
      return { json };
    }
    const change = (): TestAnswer => {
      if (method === 'POST') {
        // The id follows from the number of queues: with one queue there, the next gets 11.
        const queue = { queue_id: 10 + service.queues.length, name: body.name };
        service.queues.push(queue);
        return { json: { ok: true, queue } };
      }
      service.orders.push(body);
      // As text, two orders are equal only if the same ids stand in the same places. An order
      // based on an outdated list gets the 409.
      if (String(order()) !== String(body.previous_queue_ids)) return refused;
      const wanted = body.queue_ids as unknown[];
      service.queues = wanted.map((id) => service.queues.find((queue) => queue.queue_id === id)!);
      return { json: { ok: true } };
    };
    const answer = service.answers.shift();
    // The number of parameters decides: `(_done) => …` has one, so the change is made and just its
    // reply is replaced, as when an answer is lost. `() => …` has none, so the service stays as it
    // was.
    return answer ? answer(answer.length > 0 ? change() : { json: {} }) : change();
  });
  const list = new QueueListState(app);
  await list.load();
  const shown = () => list.own.value?.map(({ id }) => id);
  return { service, order, app, opened, list, shown };
}

// In the first row, taking 1 out leaves 2, 3; queue 3 stood at index 2, so 1 goes in there, at the
// end.
test.each([
  [1, 3, [2, 3, 1]],
  [3, 1, [3, 1, 2]],
  [1, 2, [2, 1, 3]],
])('queue %i dropped on queue %i takes its place', async (from, to, expected) => {
  const { service, order, list, shown } = await openService(1, 2, 3);
  list.moveQueue(from, to);
  expect(shown()).toEqual(expected);
  await vi.waitFor(() => expect(order()).toEqual(expected));
  expect(service.orders).toEqual([{ queue_ids: expected, previous_queue_ids: [1, 2, 3] }]);
});

test('two quick moves of which the first is refused end in the order that the service has', async () => {
  const { service, order, list, shown } = await openService(1, 2, 3);
  const first = deferred<TestAnswer>();
  service.answers.push(() => first.promise);
  list.moveQueue(1, 3);
  // Starts from the order already shown, 2, 3, 1, and not from the saved one.
  list.moveQueue(2, 1);
  expect(shown()).toEqual([3, 1, 2]);
  // Another order appears on the service meanwhile. The refusal drops both moves, and the reload
  // brings 3, 2, 1.
  service.queues.reverse();
  first.resolve(refused);
  await vi.waitFor(() => expect(shown()).toEqual([3, 2, 1]));
  expect(order()).toEqual([3, 2, 1]);
  // Succeeds only if the list now names the reloaded order as the previous one; otherwise the
  // service would refuse again.
  list.moveQueue(1, 3);
  await vi.waitFor(() => expect(order()).toEqual([1, 3, 2]));
  expect(shown()).toEqual([1, 3, 2]);
});

test('an order whose answer was lost stays, and the next move goes on from it', async () => {
  const { service, order, list, shown } = await openService(1, 2, 3);
  // The service has made the change. The list finds that out by fetching the queues, and goes on
  // with the second move.
  service.answers.push((_done) => ({ fault: 'socket' }));
  list.moveQueue(1, 3);
  list.moveQueue(3, 2);
  await vi.waitFor(() => expect(order()).toEqual([3, 2, 1]));
  expect(shown()).toEqual([3, 2, 1]);
});

test.each(['before', 'after'])(
  'a reload that began before a save and arrives %s its answer does not bring the old order back',
  async (moment) => {
    const { service, list, shown } = await openService(1, 2);
    const [listed, saved] = [deferred<void>(), deferred<void>()];
    service.listed = listed.promise;
    service.answers.push((done) => saved.promise.then(() => done));
    const reload = list.load();
    list.moveQueue(1, 2);
    await vi.waitFor(() => expect(service.orders).toHaveLength(1));
    // In the "after" case the save is finished when the old list arrives, so the count of saves
    // has to give it away; in the "before" case the save is still running.
    if (moment === 'after') {
      saved.resolve();
      await vi.waitFor(() => expect(said.at(-1)).toBe('队列顺序已保存。'));
    }
    listed.resolve();
    await reload;
    expect(shown()).toEqual([2, 1]);
    saved.resolve();
    await list.load();
    expect(shown()).toEqual([2, 1]);
  },
);

test('a double tap and a lost answer make one queue', async () => {
  const { service, app, opened, shown } = await openService(1);
  const form = new NewQueueState(app);
  form.name.value = '   ';
  await form.create();
  expect(form.errorText.value).toBe('队列名称');
  form.name.value = ' 春天 ';
  service.answers.push((_done) => ({ fault: 'socket' }));
  // Both calls start before the first has its answer, yet the service may get just one queue.
  await Promise.all([form.create(), form.create()]);
  expect([form.errorText.value, opened]).toEqual([expect.stringContaining('网络'), []]);
  await vi.waitFor(() => expect(shown()).toEqual([1, 11]));
  // The retry finds queue 11 under the same name and opens it.
  await form.create();
  expect(opened).toEqual(['/mini-apps/reference-queues/11']);
  expect(service.queues.map(({ name }) => name)).toEqual(['队列 1', '春天']);
  expect([form.name.value, form.isOpen.value]).toEqual(['', false]);
  await vi.waitFor(() => expect(shown()).toEqual([1, 11]));
});

test('a queue whose answer was lost is left alone by the next one, once its form was closed', async () => {
  const { service, app } = await openService();
  const form = new NewQueueState(app);
  form.name.value = '春天';
  service.answers.push((_done) => ({ fault: 'socket' }));
  await form.create();
  // Without this the next name would go out as a retry and could rename the first queue.
  form.cancel();
  form.name.value = '夏天';
  await form.create();
  expect(service.queues.map(({ name }) => name)).toEqual(['春天', '夏天']);
});
