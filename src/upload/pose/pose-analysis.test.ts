/*
 * Plays an analysis from the tap to the stored result, with the user's answers and the service's
 * replies given in advance. The upload queue and the actions are real; the dialogs and the cost
 * sheet are replaced by prepared answers. The tests follow three outcomes: a result that outlives
 * its page, a lack of credits, and a lost reply.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import { layers } from '../../ui/layers/layer-stack.ts';
import { ItemActions } from '../item/item-actions.ts';
import { addPhotos, testUploads, until } from '../queue/test-uploads.ts';
import { UploadConfig, UploadToolSwitches } from '../upload-config.ts';

vi.mock('../../ui/layers/messages.tsx', () => ({ showSnackMessage: () => {} }));
const questions = vi.hoisted((): string[] => []);
// The user says yes to every question: `push` returns the new length, which is at least 1. The
// texts are kept for the last test.
vi.mock('../../ui/layers/dialogs.tsx', () => ({
  showConfirmDialog: async ({ message }: { message: string }) => questions.push(message) > 0,
}));
// Only these two are faked, so promises and other callbacks go on by themselves.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
afterEach(() => void vi.restoreAllMocks());

const pose = { pose_summary: '回眸', guidance_steps: ['1. 回头'] };
const tools = new UploadToolSwitches(
  new UploadConfig({ tools: { pose_analysis: { task: 'pose_pro' } } }),
  true,
);

/**
 * One stored picture. `answers` are the user's to the cost sheet, `replies` the service's to each analysis.
 */
async function openItem(answers: unknown[], replies: (TestAnswer | Promise<TestAnswer>)[], estimate = {}) {
  const run = await testUploads();
  const { queue, service } = run;
  const [item] = await addPhotos(queue, 'a.jpg');
  await until(() => item!.now.isDraftSaved);
  const asked: string[] = [];
  // Only analysis requests are recorded and take a prepared reply; the others get `undefined` and
  // thus no trouble.
  service.trouble = (request) => {
    if (!request.endsWith('/pose/analyze')) return undefined;
    asked.push(request);
    return replies.shift();
  };
  const tasks: (string | null)[] = [];
  // This app answers the request for the estimate, so `tasks` gets one entry for each time the
  // cost was asked.
  const { app, opened } = await testApp(({ url }) => {
    tasks.push(url.searchParams.get('task'));
    return { json: { ok: true, ...estimate } };
  });
  // Once the answers are used up, `shift` gives `undefined`, which counts as cancelling the cost
  // sheet.
  vi.spyOn(layers, 'open').mockImplementation(async () => answers.shift() as undefined);
  return { ...run, app, actions: new ItemActions(app, queue), item: item!, asked, tasks, opened };
}

test('one tap or two, one analysis: it reaches its picture also when the page has closed', async () => {
  const reply = deferred<TestAnswer>();
  const { app, actions, item, queue, asked, tasks, service } = await openItem([true], [reply.promise]);
  const running = actions.analysePose(item, tools);
  // The first call has already taken the picture, so this one ends without asking anything, and
  // `tasks` has a single entry below.
  void actions.analysePose(item, tools);
  await until(() => asked.length === 1);
  expect([tasks, actions.isItemEditable(item)]).toEqual([['pose_pro'], false]);
  actions.close();
  // A new page on the same queue gets the analysis that is still running, not a fresh one that
  // could charge again.
  const reopened = new ItemActions(app, queue);
  void reopened.analysePose(item, tools);
  expect([reopened.pose.isRunning.value, reopened.isItemEditable(item)]).toEqual([true, false]);
  reply.resolve({ json: { ok: true, pose } });
  await running;
  expect([item.now.pose, reopened.pose.statusText.value, asked.length]).toEqual([pose, '动作分析完成', 1]);
  // The result reaches the item first and the draft on the service only with the next save.
  await until(() => item.now.isDraftSaved);
  expect(service.drafts.get(item.now.draftId!)?.fields.pose).toEqual(pose);
});

test('who lacks credits gets to where there are more, and nothing is analysed', async () => {
  // The estimate names no address for the top-up, so the default one is opened.
  const { actions, item, asked, opened } = await openItem([false], [], { short: true });
  await actions.analysePose(item, tools);
  expect([opened, asked, actions.pose.isRunning.value]).toEqual([['/billing/topup'], [], false]);
});

test('a lost answer is said to have cost something perhaps, before the next try', async () => {
  // A broken socket leaves open whether the service did the work, and that marks the picture for a
  // warning.
  const { actions, item } = await openItem([true], [{ fault: 'socket' }]);
  await actions.analysePose(item, tools);
  expect(actions.pose.statusText.value).toContain('网络');
  // No second answer was prepared, so this try ends at the cost sheet, after the question has been
  // asked.
  await actions.analysePose(item, tools);
  // The tests share `questions` and nothing empties it, so only the last two texts belong to this
  // test.
  expect(questions.slice(-2).map((text) => text.includes('可能已经计费'))).toEqual([false, true]);
  expect(item.now.pose).toBeUndefined();
});
