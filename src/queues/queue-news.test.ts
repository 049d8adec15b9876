/*
 * Tests that news of a changed queue reaches the screens that show it, and that the reloads it
 * causes die down. Real screen states run against `testApp`, whose callback plays the service; the
 * tests change variables that the callback reads, and so change its answers midway. The news is
 * shared by the whole module, so listeners and states have to be closed, or they would still hear
 * the tests that follow.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { AppScope } from '../app-scope.ts';
import { AddToQueueSheetState } from '../artwork/detail/add-to-queue-state.ts';
import { testApp } from '../test-app.ts';
import { QueueDetailState } from './detail/queue-detail-state.ts';
import { QueueEditorState } from './editor/queue-editor-state.ts';
import { QueueListState } from './list/queue-list-state.ts';
import type { QueueUser } from './members/queue-members.ts';
import { QueueShareSheetState } from './members/queue-share-sheet-state.ts';
import { ReferencePickerState } from './picker/reference-picker-state.ts';
import { ShootPlanEditorState } from './plan/shoot-plan-editor-state.ts';
import { onQueueChanged, tellQueueChanged } from './queue-news.ts';
import { readQueue } from './reference-queue.ts';

test('a work that its own page puts into a queue is news, unless it was there already', async () => {
  // The callback spreads this object anew for each request, so changing `added` later changes the
  // next reply.
  const service = { added: 1 };
  const { app } = await testApp(() => ({ json: { ok: true, ...service } }));
  const heard: number[] = [];
  onTestFinished(onQueueChanged((id) => void heard.push(id)));
  const sheet = new AddToQueueSheetState(app, { imageId: '7', onClose: () => {}, onError: () => {} });
  await sheet.addToQueue({ queueId: '3', name: '', itemCount: 0 });
  service.added = 0;
  await sheet.addToQueue({ queueId: '4', name: '', itemCount: 0 });
  // Told directly to prove that the listener still works: the missing 4 is then due to the reply
  // with 0 added, not to a dead listener.
  tellQueueChanged(5);
  expect(heard).toEqual([3, 5]);
});

// Each row gives a different way to run into the 404: three by loading, the editor by saving.
test.each<[string, (app: AppScope) => unknown]>([
  ['its page', (app) => new QueueDetailState(app, 3).load()],
  ['its editor', (app) => new QueueEditorState(app, readQueue({ queue_id: 3, name: '春天' }), []).save()],
  ['its picker', (app) => new ReferencePickerState(app, 3, 'works', 'pose').load()],
  ['its plan', (app) => new ShootPlanEditorState(app, 3).load()],
])('a queue that somebody else has deleted leaves all screens once %s finds out', async (_, findOut) => {
  // Emptied later to play the deletion. The list then comes back empty, and requests for the queue
  // itself get a 404.
  let queues = [{ queue_id: 3 }];
  let asked = 0;
  const { app } = await testApp(({ url }) => {
    asked++;
    if (url.pathname === '/api/reference-queues') return { json: { ok: true, queues, shared_queues: [] } };
    const [queue] = queues;
    return queue
      ? { json: { ok: true, queue, items: [] } }
      : { status: 404, json: { message: '队列不存在。' } };
  });
  const [list, page] = [new QueueListState(app), new QueueDetailState(app, 3)];
  onTestFinished(() => [list, page].forEach((state) => void state.close()));
  await Promise.all([list.load(), page.load()]);
  queues = [];
  // Counts only what follows the deletion, not the two first loads.
  asked = 0;
  await findOut(app);
  // The screens reload on their own after the news, and `findOut` doesn't wait for them, hence the
  // polling.
  await vi.waitFor(() => expect([list.own.value, page.reply.value]).toEqual([[], undefined]));
  // Both screens have loaded again because of the news. That must not make them reload each other endlessly.
  await new Promise((done) => setTimeout(done, 50));
  // A loose bound: the exact number of reloads doesn't matter, only that they stop.
  expect(asked).toBeLessThan(10);
});

test('the page behind shows that a queue is shared now, although it cannot be loaded at first', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const members: object[] = [];
  let isDown = false;
  const { app } = await testApp(({ method }) => {
    // Reading fails from the moment the POST has been taken, so the reload that the news causes
    // meets a dead connection.
    if (method === 'GET')
      return isDown ? { fault: 'socket' } : { json: { ok: true, queue: { queue_id: 3 }, members } };
    members.push({ user_id: 7, status: 'accepted' });
    isDown = true;
    return { json: { ok: true } };
  });
  const page = new QueueDetailState(app, 3);
  const sheet = new QueueShareSheetState(app, 3);
  await Promise.all([page.load(), sheet.load()]);
  await sheet.toggleFanShare({ id: 7, name: '阿狸', isShared: false } as QueueUser);
  sheet.close();
  await vi.advanceTimersByTimeAsync(1000);
  isDown = false;
  // Nothing here calls `load` again, so `isShared` can turn true only if the page itself tries
  // again within these ten seconds.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(page.isShared.value).toBe(true);
  page.close();
});

test('pickers whose pictures are missing do not wake each other without end', async () => {
  let asked = 0;
  const { app } = await testApp(async ({ url }) => {
    asked++;
    // The delay makes each reply wait for a timer, so even pickers that reloaded endlessly would
    // let the test reach its check.
    await new Promise((done) => setTimeout(done, 2));
    return url.pathname.endsWith('/3')
      ? { json: { ok: true, queue: { queue_id: 3 }, items: [] } }
      : { status: 404, json: { message: '不存在。' } };
  });
  // Both pickers show queue 3, which exists, while their picture requests get a 404. Only the
  // first is loaded by hand; the second can be woken only by news.
  const pickers = [1, 2].map(() => new ReferencePickerState(app, 3, 'works', 'pose'));
  onTestFinished(() => pickers.forEach((state) => void state.close()));
  await pickers[0]!.load();
  await new Promise((done) => setTimeout(done, 100));
  // At about 2 ms a reply, an endless exchange would pass this bound long before the 100 ms are
  // over.
  expect(asked).toBeLessThan(8);
});
