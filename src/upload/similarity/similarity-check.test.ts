/*
 * Plays whole similarity checks against a scripted service and answers the questions as a user
 * would. openCheck builds the batch from a plain set of ids, starts the check and returns helpers:
 * asked runs time forward until a question stands, answer picks a choice by its label. Tests
 * alternate the two and then look at the ids sent and the ids still queued.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { testClient } from '../../net/test-client.ts';
import type { TestAnswer } from '../../platform/test-dependencies.ts';
import type { JsonObject } from '../../values/json.ts';
import { SimilarityApi } from './similarity-api.ts';
import { SimilarityCheck } from './similarity-check.ts';

// Only the timers are faked. The pause between status requests uses setTimeout, while idle time is
// measured on the phone's clock, so both have to be moved.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
afterEach(() => void vi.useRealTimers());

const library = { kind: 'library', url: '/images/1' };
const draft = (draft_id: string) => ({ kind: 'draft', draft_id, url: `/api/upload-drafts/${draft_id}/file` });
const found = (draft_id: string, ...matches: object[]) => ({ draft_id, url: '/own', matches });

/** Each status request gets the next of `replies`; the last one repeats. */
async function openCheck(
  ids: string[],
  replies: (JsonObject | TestAnswer)[],
  { largest = 100, stuck = '' } = {},
) {
  const sent: unknown[] = [];
  const queued = new Set(ids);
  const { client, phone } = await testClient(({ json, method }) => {
    if (method === 'POST') {
      sent.push((json as JsonObject).draft_ids);
      return { json: { ok: true, token: 't' } };
    }
    // The last reply is never shifted out, so a single reply serves any number of requests.
    const reply = replies.length > 1 ? replies.shift()! : replies[0]!;
    // A reply with a status property goes out as it is, such as a 500. Any other is laid over a
    // completed status, so an empty object stands for a finished check.
    if ('status' in reply) return reply as TestAnswer;
    return { json: { ok: true, state: 'complete', done: 1, total: 1, ...reply } };
  });
  const done = vi.fn();
  const batch = {
    draftIds: ids,
    isQueued: (id: string) => queued.has(id),
    // The id given as stuck stays queued, like a picture that can't be taken out.
    removeFromQueue: (id: string) => void (id !== stuck && queued.delete(id)),
    localPicture: () => new Blob(),
    largest,
    pollSeconds: 0,
  };
  const check = new SimilarityCheck(new SimilarityApi(client), phone.deps.clock, batch, done);
  void check.load();
  /** Waits for the next question and gives its title and text. */
  const asked = async () => {
    // Moves both clocks by a second per step. The limit turns a check that never asks into a
    // failed test instead of an endless loop.
    for (let step = 0; !check.view.value.choices; step++) {
      if (step > 300) throw new Error('Nothing is asked.');
      phone.advance(1000);
      await vi.advanceTimersByTimeAsync(1000);
    }
    return `${check.view.value.title} ${check.view.value.message}`;
  };
  const answer = async (label: string) => {
    const choice = check.view.value.choices!.find((one) => one.label === label)!;
    choice.choose();
    // Lets the waiting promises run, so that the answered question has left the view before asked
    // looks for the next one.
    await vi.advanceTimersByTimeAsync(0);
  };
  return { check, sent, queued, done, asked, answer };
}

test('a pair of equal pictures is asked about once when one of them goes', async () => {
  const results = [
    found('a', draft('b')),
    found('b', draft('a')),
    found('c', library),
    found('gone', library),
  ];
  // Four results make two questions: b with a mirrors a with b, and the draft named gone isn't
  // queued.
  const { answer, asked, check, done, queued } = await openCheck(['a', 'b', 'c'], [{ results }]);
  expect(await asked()).toBe('相似图片确认 1 / 2');
  expect(check.view.value.panes!.map(({ label }) => label)).toEqual(['队列中已有图片', '本次待上传图片']);
  await answer('移出队列');
  expect(await asked()).toBe('相似图片确认 2 / 2');
  await answer('保留上传');
  expect([await asked(), [...queued]]).toEqual([
    '上传成功 2 张图片已载入队列，请继续选择 Tag 并完成入库。',
    ['b', 'c'],
  ]);
  await answer('开始选择 Tag');
  expect(done).toHaveBeenCalledOnce();
});

test('whoever keeps both of a pair is not asked about it from the other side', async () => {
  // Of these four matches, the last two mirror the first two, which leaves two questions.
  const results = [found('a', draft('b'), draft('c')), found('b', draft('a')), found('c', draft('a'))];
  const { answer, asked } = await openCheck(['a', 'b', 'c'], [{ results }]);
  for (const place of [1, 2]) {
    expect(await asked()).toBe(`相似图片确认 ${place} / 2`);
    await answer('保留上传');
  }
  expect(await asked()).toContain('上传成功 3 张图片');
});

test('a check that fails, or hangs for a minute, can be repeated or left out', async () => {
  const refusal = { status: 500, json: { ok: false, message: '坏了' } };
  // The refusal fails the first check. The running reply then repeats with done at 0, so the
  // second check runs into the idle limit.
  const replies = [refusal, { state: 'running', done: 0, total: 1 }];
  const { answer, asked, check, sent } = await openCheck(['a'], replies);
  expect(await asked()).toBe('相似图片检查未完成 坏了');
  await answer('重新检查');
  expect(await asked()).toContain('没有进展');
  expect([sent, check.view.value.choices!.length]).toEqual([[['a'], ['a']], 2]);
  await answer('暂不检查，继续');
  expect(await asked()).toContain('图片载入完成');
});

test('many pictures go in several checks; what a partial one has found is asked about', async () => {
  const replies = [{ missing: 1, results: [found('a', library)] }, {}];
  // With at most two per check, the ids go as a, b and then c. As a can't be removed, the final
  // count is still 3.
  const { answer, asked, sent } = await openCheck(['a', 'b', 'c'], replies, { largest: 2, stuck: 'a' });
  expect(await asked()).toContain('部分图片未完成检查');
  await answer('继续');
  expect(await asked()).toBe('相似图片确认 1 / 1');
  expect(sent).toEqual([['a', 'b'], ['c']]);
  await answer('移出队列');
  expect(await asked()).toBe('图片载入完成 3 张图片已载入队列，请继续选择 Tag 并完成入库。');
});
