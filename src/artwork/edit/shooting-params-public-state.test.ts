/*
 * Checks how `ShootingParamsPublicState` shows a change before it is saved and settles it by the
 * reply. The tests script the service as a plain list of answers, so the order of the requests
 * matters: the first answer goes to the load in `openRow`, the others to the changes and to the
 * reloads that follow lost replies.
 */
import { expect, test } from 'vitest';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import { worksOf } from '../work-store.ts';
import { ShootingParamsPublicState } from './shooting-params-public-state.ts';

async function openRow(...answers: (TestAnswer | Promise<TestAnswer>)[]) {
  const { app, phone } = await testApp(() => answers.shift()!);
  const works = worksOf(app.api);
  const work = works.put({ image_id: 'a' }, works.asking);
  const row = new ShootingParamsPublicState(app.api, work);
  await row.load();
  return { row, work, phone };
}

/**
 * Has no `public` field. As the reply to a load it reads as public; as the reply to a change it
 * confirms the value sent.
 */
const open: TestAnswer = { json: { ok: true } };

test('a change shows at once and ends as the service says; a second tap meanwhile is none', async () => {
  const { row, work, phone } = await openRow(open, { json: { ok: true, public: false } });
  expect(row.isPublic.value).toBe(true);
  const taps = [row.setPublic(false), row.setPublic(true)];
  expect(row.isPublic.value).toBe(false);
  await Promise.all(taps);
  expect([row.isPublic.value, work.shootingParamsPublic, row.statusText.value]).toEqual([
    false,
    false,
    '已保存。',
  ]);
  // One load and one change: the second tap came while the first was busy.
  expect(phone.requests).toHaveLength(2);
});

test('a refused change goes back; after a lost answer the service is asked', async () => {
  const refused = { status: 403, json: { ok: false, message: '不能修改。' } };
  const { row } = await openRow(open, refused, { fault: 'socket' }, { json: { ok: true, public: false } });
  await row.setPublic(false);
  expect([row.isPublic.value, row.statusText.value]).toEqual([true, '不能修改。']);
  await row.setPublic(false);
  // Polled because `setPublic` starts the reload after a lost reply without waiting for it.
  await expect.poll(() => row.isPublic.value).toBe(false);
});

test('a change whose answer says only that it is saved counts as it was sent', async () => {
  const { row } = await openRow(open, open, { fault: 'socket' });
  await row.setPublic(false);
  expect([row.isPublic.value, row.statusText.value]).toEqual([false, '已保存。']);
});

test('what was asked before a change does not undo it; what is found out stands in the work too', async () => {
  const late = deferred<TestAnswer>();
  const closed: TestAnswer = { json: { ok: true, public: false } };
  const { row, work } = await openRow(
    open,
    { fault: 'socket' },
    late.promise,
    closed,
    { fault: 'socket' },
    open,
  );
  // The reply is lost, so the value returns to true and a reload starts that hangs on `late`. The
  // next change must abort that reload, or its "public" would overwrite the saved `false`.
  await row.setPublic(false);
  await row.setPublic(false);
  late.resolve(open);
  // Something that must not happen can't be polled for, so the late reply gets a moment to do its
  // harm.
  await new Promise((resolve) => setTimeout(resolve, 5));
  expect([row.isPublic.value, work.shootingParamsPublic]).toEqual([false, false]);
  await row.setPublic(true);
  await expect.poll(() => [row.isPublic.value, work.shootingParamsPublic]).toEqual([true, true]);
});

test('a failed load leaves the row away', async () => {
  expect((await openRow({ status: 500, json: {} })).row.isPublic.value).toBeUndefined();
});
