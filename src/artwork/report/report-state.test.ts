/*
 * Runs `ReportState` against a scripted service, without drawing the dialog. `openWith` queues the
 * replies, and each test then loads the reasons, fills in the form and submits. The tests check
 * the texts shown, the body sent, and when the dialog's callback comes relative to the thanks and
 * to error recovery.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { testClient } from '../../net/test-client.ts';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import * as messages from '../../ui/layers/messages.tsx';
import { ReportState } from './report-state.ts';

// The first test installs fake timers, while the last one waits on a real `setTimeout`.
afterEach(() => void vi.useRealTimers());

/**
 * Replies are used up in order, the first one by `load`. After the last, each request gets a bare
 * success without a message.
 */
async function openWith(...answers: TestAnswer[]) {
  const { client, phone } = await testClient(() => answers.shift() ?? { json: { ok: true } });
  return { app: { api: client, handleApiErrorWithRecovery: vi.fn(async () => true) }, phone };
}

/**
 * Two entries test the reading: the id 5 is no string, so that reason is dropped, and a maximum of
 * 0 becomes 500.
 */
const reasons = {
  json: {
    ok: true,
    reasons: [
      { id: 'spam', label: '广告' },
      { id: 5, label: '坏的' },
    ],
    card_reasons: [{ id: 'fake', label: '冒充他人' }],
    description_max: 0,
  },
};

test('a report is sent as it was written, and its dialog closes after the thanks', async () => {
  vi.useFakeTimers();
  const { app, phone } = await openWith(reasons, { fault: 'timeout' });
  const onDone = vi.fn();
  const state = new ReportState(app, 'image', '202609180001', onDone);
  await state.load();
  expect([state.offeredReasons, state.reasons.value?.descriptionMax]).toEqual([[['spam', '广告']], 500]);
  await state.submit();
  expect(state.statusText.value).toBe('请选择举报原因。');

  state.reason.value = 'spam';
  state.description.value = '第一行\n';
  await state.submit();
  expect([state.statusText.value, state.busy.value]).toEqual(['连接超时，请检查网络后重试。', false]);

  // The queue is empty now, so the reply has no message and the default thanks appear. They stay
  // for 1600 ms: after 1000 the dialog is still open, after 2000 it has closed.
  const sending = state.submit();
  await vi.advanceTimersByTimeAsync(1000);
  expect([state.statusText.value, onDone.mock.calls.length]).toEqual(['已收到举报。', 0]);
  await vi.advanceTimersByTimeAsync(1000);
  await sending;
  expect(onDone).toHaveBeenCalledWith(true);
  // The line break at the end of the description is still there, as the text is not trimmed.
  expect(phone.requests.at(-1)?.json).toEqual({
    target_type: 'image',
    target_id: '202609180001',
    reason: 'spam',
    description: '第一行\n',
  });
});

test('when a report needs something settled first, the dialog goes before the question comes', async () => {
  const restricted = { status: 403, json: { ok: false, code: 'account_restricted', message: '不能举报' } };
  const { app } = await openWith(reasons, restricted);
  // The expectation inside the callback checks the order: when the dialog closes, recovery must
  // not have begun.
  const onDone = vi.fn(() => expect(app.handleApiErrorWithRecovery).not.toHaveBeenCalled());
  const state = new ReportState(app, 'creator_page', 'abc', onDone);
  await state.load();
  state.reason.value = state.offeredReasons[0]?.[0];
  await state.submit();
  expect(onDone).toHaveBeenCalledWith(false);
  expect(app.handleApiErrorWithRecovery).toHaveBeenCalledOnce();
});

test('who leaves while a report goes out hears that it did not arrive', async () => {
  const say = vi.spyOn(messages, 'showSnackMessage').mockReturnValue();
  const { app, phone } = await openWith(reasons);
  const state = new ReportState(app, 'image', '1', () => {});
  await state.load();
  state.reason.value = 'spam';
  const late = deferred<TestAnswer>();
  phone.service = () => late.promise;
  const sending = state.submit();
  // Lets the submit get as far as its request before the state is closed.
  await new Promise((done) => setTimeout(done));
  state.close();
  late.resolve({ status: 503, json: { ok: false, message: '服务器忙。' } });
  await sending;
  // With the form gone, its status line can't show the refusal, so the message has to come as a
  // snack.
  expect(say.mock.calls).toEqual([['服务器忙。']]);
});
