/*
 * Runs QueueEditorState against fake services and checks what it sends. Saving first reads the
 * queue as it is now, merges the user's edits into it and then sends one PATCH. The tests
 * therefore differ in what that read returns and in whether the reply arrives. Snack messages are
 * caught in a shared array that is emptied before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { AppScope } from '../../app-scope.ts';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import type { JsonObject } from '../../values/json.ts';
import { queueListPath, readQueue, readQueueItem } from '../reference-queue.ts';
import { QueueEditorState } from './queue-editor-state.ts';

/**
 * Vitest lifts vi.mock above the imports, so the array that its replacement writes to is made by
 * vi.hoisted, which is lifted as well.
 */
const said = vi.hoisted(() => [] as string[]);
vi.mock('../../ui/layers/messages.tsx', async (load) => ({
  ...(await load<object>()),
  showSnackMessage: (text: string) => void said.push(text),
}));
// Emptied in place, because the mocked function keeps pushing to this same array.
beforeEach(() => void said.splice(0));

const item = (image_id: string, reference_type = 'pose') => ({ image_id, reference_type });
const [a, b, c, d] = [item('A'), item('B'), item('C'), item('D')];

const edit = (app: AppScope, items: JsonObject[]) =>
  new QueueEditorState(app, readQueue({ queue_id: 3, name: '旧名' }), items.map(readQueueItem));

/** The editor over a queue which somebody else may have changed since; `sent` is what was saved. */
async function openEditor(opened: JsonObject[], now = opened, name = '旧名') {
  // Collects the PATCH bodies only; the read that precedes each save is answered but not recorded.
  const sent: unknown[] = [];
  const { app, opened: routes } = await testApp(({ method, json }) => {
    if (method === 'PATCH') sent.push(json);
    return { json: { ok: true, queue: { queue_id: 3, name }, items: now } };
  });
  return { editor: edit(app, opened), sent, routes };
}

test('the new order, what was taken out and the types go out at once', async () => {
  const { editor, sent } = await openEditor([a, b, c, item('D', 'video')]);
  expect(editor.isUnsaved).toBe(false);
  // Removing B and C leaves A, D, and moving index 1 to 0 gives D, A. That differs from the opened
  // order, so the user's order is sent.
  editor.remove('B');
  editor.remove('C');
  editor.move(1, 0);
  editor.name.value = ' 新名 ';
  expect([editor.isUnsaved, await editor.save()]).toEqual([true, true]);
  // The name goes out trimmed, and the type "video" has been read as "pose".
  expect(sent).toEqual([
    {
      name: '新名',
      image_ids: ['D', 'A'],
      removed_image_ids: ['B', 'C'],
      reference_types: { D: 'pose', A: 'pose' },
    },
  ]);
});

// The user has not reordered, so the partner's order X, D, B, A holds, less the removed D. C stays
// gone because the partner took it out. A keeps the partner's lighting, while B gets the type that
// the user chose.
test('what a partner has changed meanwhile stays, unless the user has changed it too', async () => {
  const partners = [item('X'), d, item('B', 'lighting'), item('A', 'lighting')];
  const { editor, sent } = await openEditor([a, b, c, d], partners, '伙伴改的名字');
  editor.setType('B', 'composition');
  editor.remove('D');
  await editor.save();
  expect(sent).toEqual([
    {
      name: '伙伴改的名字',
      image_ids: ['X', 'B', 'A'],
      removed_image_ids: ['D'],
      reference_types: { X: 'pose', B: 'composition', A: 'lighting' },
    },
  ]);
});

test('what was saved without an answer can be taken back, and a partner’s picture stays', async () => {
  const service = { name: '旧名', items: [a, b, item('X')], isLost: true };
  const { app } = await testApp(({ method, json }) => {
    if (method === 'PATCH') {
      const { name, image_ids, removed_image_ids, reference_types } = json as unknown as {
        name: string;
        image_ids: string[];
        removed_image_ids: string[];
        reference_types: Record<string, string>;
      };
      // This service keeps pictures that a change does not name, unless they are listed as
      // removed. The second save sends just A and B, and X survives through this.
      const added = service.items.map((one) => one.image_id).filter((id) => !image_ids.includes(id));
      const kept = [...image_ids, ...added].filter((id) => !removed_image_ids.includes(id));
      Object.assign(service, { name, items: kept.map((id) => item(id, reference_types[id])) });
      // The change is already stored at this point; only the reply is lost.
      if (service.isLost) return { fault: 'socket' };
    }
    return { json: { ok: true, queue: { queue_id: 3, name: service.name }, items: service.items } };
  });
  const editor = edit(app, [a, b]);
  editor.name.value = '新名';
  editor.setType('A', 'lighting');
  expect([await editor.save(), service.name]).toEqual([false, '新名']);
  service.isLost = false;
  // Name and type are now as they were when the editor opened. They count as changes only because
  // the editor remembers the unanswered save and finds it on the service; otherwise the service's
  // "新名" would be kept.
  editor.name.value = '旧名';
  editor.setType('A', 'pose');
  expect([await editor.save(), service.name]).toEqual([true, '旧名']);
  // The order is left open here; what counts is that all three are there with their old types.
  expect(service.items).toEqual(expect.arrayContaining([a, b, item('X')]));
});

test.each<[string, TestAnswer, string[]]>([
  ['arrives', { json: { ok: true } }, []],
  ['fails, and the user hears of it', { fault: 'socket' }, ['网络连接失败，请检查网络后重试。']],
])('a save whose editor is left meanwhile %s', async (_, answer, hears) => {
  const sent: unknown[] = [];
  // Holds back the read at the start of the save, so that the editor can be closed in the middle
  // of it.
  const reading = deferred<TestAnswer>();
  const { app } = await testApp(({ method, json }) => {
    if (method === 'GET') return reading.promise;
    sent.push(json);
    return answer;
  });
  const editor = edit(app, [a]);
  editor.name.value = '新名';
  const saving = editor.save();
  // Lets pending promises run, so the save is waiting for the read before the editor closes.
  await new Promise((done) => setTimeout(done));
  editor.close();
  reading.resolve({ json: { ok: true, queue: { queue_id: 3, name: '旧名' }, items: [a] } });
  await saving;
  // The PATCH goes out in both cases. Success is silent once the editor is closed, but a failure
  // is still told.
  expect([sent.length, said]).toEqual([1, hears]);
});

// The name is checked after trimming, so a single space counts as empty, and 21 characters are one
// too many. The fault returns before the service is asked.
test('a name that is too long or empty is not sent', async () => {
  const { editor, sent } = await openEditor([a]);
  for (const [name, fault] of [
    [' ', '队列名称'],
    ['长'.repeat(21), '最多 20 个字符'],
  ] as const) {
    editor.name.value = name;
    expect([await editor.save(), editor.errorText.value]).toEqual([false, fault]);
  }
  expect(sent).toEqual([]);
});

// Both answers have status 404, but only the one with the service's JSON counts as a deleted queue
// and leads to the list. The HTML page proves nothing about the queue, so the editor stays where
// it is.
test.each<[string, TestAnswer, string[]]>([
  [
    'was deleted by an earlier try',
    { status: 404, json: { ok: false, message: '没有这个队列。' } },
    [queueListPath],
  ],
  ["stands behind a hotel's login page", { status: 404, text: '<html>' }, []],
])('deleting a queue that %s', async (_, answer, left) => {
  const { app, opened } = await testApp(() => answer);
  await edit(app, [a]).delete();
  expect(opened).toEqual(left);
});
