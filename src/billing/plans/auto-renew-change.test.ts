/*
 * Checks how ending a contract turns out when the service's answer arrives, is lost, says nothing
 * or is a refusal. `openContract` sets up the change on a fake service that remembers the
 * contract's status between requests, so reading the contract again after a failed call tells what
 * really happened. The tests compare the message shown, the questions asked and the number of
 * POSTs.
 */
import { expect, test } from 'vitest';
import type { TestAnswer } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import { BillingApi } from '../billing-api.ts';
import { BillingDocuments } from '../billing-documents.ts';
import { BillingMessage } from '../billing-message.ts';
import { AutoRenewChange } from './auto-renew-change.ts';

const lost: TestAnswer = { fault: 'socket' };
/**
 * Carries no contract status, so the call counts as failed and the contract is read again.
 */
const silent: TestAnswer = { json: { ok: true } };

/** A contract that the service ends; `answers` are given in place of its own. */
async function openContract(
  answers: TestAnswer[] = [],
  { endsIt = true, paysBack = true, isMeant = true } = {},
) {
  const contract = { status: 'ACTIVE' };
  const { app, phone } = await testApp(({ method, url }) => {
    if (url.pathname.endsWith('/records/orders')) {
      // `membership_start` makes this order count as a month, and only `refunded` above 0 proves a
      // refund after a lost answer.
      return { json: { items: [{ membership_start: 1, refunded: paysBack ? 2500 : 0 }] } };
    }
    if (method === 'POST') {
      // The status changes before the answer is picked: with `lost` the contract has ended, though
      // the caller sees only a failure.
      if (endsIt) contract.status = 'ENDED';
      return answers.shift() ?? { json: contract };
    }
    return { json: { ok: true, ...contract } };
  });
  const api = new BillingApi(app.api);
  const documents = new BillingDocuments(api, () => false);
  const message = new BillingMessage(app.deps.lifecycle);
  message.addPlace();
  const questions: string[] = [];
  // `push` gives the new length, at least 1, so the reply is `isMeant` alone; the title is noted
  // on the way.
  const ask = async ({ title = '' }) => questions.push(title) > 0 && isMeant;
  const change = new AutoRenewChange({ app, api, documents, message, ask });
  await documents.load();
  const sent = () => phone.requests.filter(({ method }) => method === 'POST').length;
  return { change, documents, message, questions, sent };
}

test('two quick taps ask once and send once, and the end shows at once', async () => {
  const { change, documents, message, questions, sent } = await openContract();
  // The second call starts while the first still waits for its question, so it finds the change
  // busy and does nothing.
  await Promise.all([change.end('refund'), change.end('refund')]);
  expect([questions, sent()]).toEqual([['申请退款'], 1]);
  expect(documents.contract.value?.isActive).toBe(false);
  expect(message.text.value).toBe('退款申请已提交，自动续费已取消。');
});

test.each(['cancel', 'refund'] as const)(
  'back at the question of a %s leaves the contract as it is',
  async (way) => {
    const { change, documents, message, questions, sent } = await openContract([], { isMeant: false });
    await change.end(way);
    expect([questions.length, sent(), message.text.value]).toEqual([1, 0, '']);
    expect([documents.contract.value?.isActive, change.busy.value]).toEqual([true, false]);
  },
);

// If the contract read after a failure is still active, the first error is shown. If it has ended,
// a cancellation counts as done, but a refund needs proof: 2500 passes, while 0 from `paysBack:
// false` keeps the network error.
test.each<[string, 'cancel' | 'refund', Parameters<typeof openContract>, text: string]>([
  ['a lost answer to a cancellation', 'cancel', [[lost]], '已取消自动续费，到期后不再扣费。'],
  ['a lost answer to a refund', 'refund', [[lost]], '退款申请已提交，自动续费已取消。'],
  ['a cancellation that never arrived', 'cancel', [[lost], { endsIt: false }], '网络连接失败'],
  [
    'a cancellation of which the answer says nothing',
    'cancel',
    [[silent]],
    '已取消自动续费，到期后不再扣费。',
  ],
  ['the same of a contract that goes on', 'cancel', [[silent], { endsIt: false }], '暂时无法访问'],
  ['a contract that was ended without a refund', 'refund', [[lost], { paysBack: false }], '网络连接失败'],
  [
    'a refusal',
    'refund',
    [[{ status: 409, json: { ok: false, message: '不能退款' } }], { endsIt: false }],
    '不能退款',
  ],
])('%s', async (_, way, fixture, text) => {
  const { change, message } = await openContract(...fixture);
  await change.end(way);
  expect(message.text.value).toContain(text);
});
