/*
 * Tests the state behind the share sheet against a small fake service that keeps one link per
 * plan. `openSheet` wires the service, a plan with a reply signal and the state together; the
 * tests then change the service behind the sheet's back to play another phone, a refusal or a lost
 * answer. Links are numbered by `made`, and that number shows in both address and expiry, so an
 * assertion can tell which link the sheet knows.
 */
import { signal } from '@preact/signals';
import { expect, test, vi } from 'vitest';
import { ApiError } from '../../net/api-error.ts';
import { testApp } from '../../test-app.ts';
import { asJsonMap, type JsonObject } from '../../values/json.ts';
import { type OpenPlan, type PlanShare, readShootPlan } from '../shoot-plan.ts';
import { formatShareExpiry, PlanShareSheetState } from './plan-share-sheet-state.ts';

/**
 * `vi.mock` is moved above the imports, so the array its factory uses must be hoisted as well.
 */
const said = vi.hoisted(() => [] as string[]);
vi.mock('../../ui/layers/messages.tsx', async (load) => ({
  ...(await load<object>()),
  showSnackMessage: (text: string) => said.push(text),
}));

/**
 * The '3' is text on purpose: a link of 3 days must still match it as a number.
 */
const shareDays = [
  { days: 1, allowed: true },
  { days: '3', allowed: true },
  { days: 30, allowed: false },
];

/** A service with the link of one plan, and the editor that has the plan open. */
async function openSheet(share: JsonObject = { active: false }) {
  const service = {
    share,
    made: 0,
    fault: 0,
    isAnswerLost: false,
    // A field rather than a constant, so that a test can make the service answer with another
    // host.
    address: (link: number) => `/plan/${link}`,
    make(days: unknown = 1) {
      // The expiry is 60 seconds times the link's number: link 2 ends at 120.
      service.share = { active: true, expires_at: ++service.made * 60, days };
    },
  };
  const { app } = await testApp(({ method, json }) => {
    // A fault answers before anything changes, so the service keeps its former link.
    if (service.fault) return { status: service.fault, json: { ok: false, message: '没有成功' } };
    // Reading the plan gives the share without its address; the address comes only in the replies
    // to changes.
    if (method === 'GET') return { json: { ok: true, plan: { share: service.share } } };
    const { days } = asJsonMap(json);
    if (method === 'POST') service.make(days);
    else service.share = { active: false };
    // The change has already happened here. The flag clears itself, so a request that follows gets
    // a proper answer.
    if (service.isAnswerLost) {
      service.isAnswerLost = false;
      return { status: 502, json: {} };
    }
    return { json: { ok: true, share: { ...service.share, url: service.address(service.made) } } };
  });
  const reply = signal(readShootPlan({ plan: { share }, membership: { share_days: shareDays } }));
  const plan = {
    queueId: 3,
    reply,
    body: {},
    saveRest: vi.fn(async () => {}),
    takeShare(next: PlanShare) {
      reply.value = { ...reply.value, share: next };
    },
  } satisfies OpenPlan;
  return { state: new PlanShareSheetState(app, plan), service, plan };
}

// The days of an active link are taken over if they are offered. 7 is not in the list and an
// inactive link doesn't count, so both give 1.
test.each([
  [{ active: true, days: 3 }, 3],
  [{ active: true, days: 7 }, 1],
  [{ active: false, days: 3 }, 1],
])('a link %o opens the sheet with %s days', async (share, days) => {
  expect((await openSheet(share)).state.days.value).toBe(days);
});

test('a link is made, made again and revoked, and its address stays in the sheet', async () => {
  const { state, service, plan } = await openSheet();
  await state.createLink();
  expect(state.link.value).toBe('https://tavlo.test/plan/1');
  expect([state.isActive.value, state.expiry.value]).toEqual([true, formatShareExpiry(60)]);
  // The address must not get into the plan's reply, which other parts of the editor read.
  expect(JSON.stringify(plan.reply.value)).not.toContain('/plan/1');
  state.chooseDays(3);
  await state.createLink();
  expect([state.link.value, service.share.days]).toEqual(['https://tavlo.test/plan/2', 3]);
  // An address on another host is not offered, though the link itself counts as active.
  service.address = () => 'https://elsewhere.test/plan/3';
  await state.createLink();
  expect([state.link.value, state.isActive.value]).toEqual(['', true]);
  await state.revokeLink();
  expect([state.isActive.value, state.expiry.value]).toEqual([false, undefined]);
});

test.each([
  ['at once', false],
  ['also when the answer is lost', true],
])('a link that was switched off is no longer offered, %s', async (_, isAnswerLost) => {
  const { state, service } = await openSheet();
  await state.createLink();
  expect(state.link.value).toBe('https://tavlo.test/plan/1');
  service.isAnswerLost = isAnswerLost;
  await state.revokeLink();
  expect(state.link.value).toBe('');
  // The address must be gone at once, but the active mark may follow later when the answer was
  // lost.
  await vi.waitFor(() => expect(state.isActive.value).toBe(false));
});

test('a link that another phone has made lives until it was seen here, and a dead one is not handed on', async () => {
  const { state, service } = await openSheet();
  service.make();
  // The sheet believed that no link existed. This first try makes none: `made` stays 1, and the
  // sheet learns the expiry but not the address. The second try, with link 1 now seen, replaces
  // it.
  await state.createLink();
  expect([service.made, state.link.value, state.expiry.value]).toEqual([1, '', formatShareExpiry(60)]);
  await state.createLink();
  expect([service.made, await state.present()]).toEqual([2, 'https://tavlo.test/plan/2']);
  // Link 3 kills link 2, whose address the sheet holds. `present` must notice this and return an
  // empty text; the expiry of 180 is that of link 3.
  service.make();
  expect([await state.present(), state.link.value, state.errorText.value]).toEqual([
    '',
    '',
    '链接已经在别处改过。',
  ]);
  expect(state.expiry.value).toBe(formatShareExpiry(180));
  // Link 4 is unknown to the sheet, so the first revoke leaves it active. The second one, after it
  // was seen, switches it off.
  service.make();
  await state.revokeLink();
  expect([service.share.active, state.errorText.value]).toEqual([true, '链接已经在别处改过。']);
  await state.revokeLink();
  expect([service.share.active, state.isActive.value]).toEqual([false, false]);
  // When no link is active any more, a new one replaces nobody's.
  await state.createLink();
  expect(state.link.value).toBe('https://tavlo.test/plan/5');
});

// Each row holds the message expected, the trouble, and whether the link is still active
// afterwards. In the last row the link is gone, but the sheet can't know that and must warn.
test.each<[string, { isOther?: boolean; fault?: number; isAnswerLost?: boolean }, boolean]>([
  ['', {}, false],
  ['策划的分享链接还开着：它在别处改过，没有撤销。', { isOther: true }, true],
  ['策划的分享链接可能还开着，请再撤销一次。', { fault: 500 }, true],
  ['策划的分享链接可能还开着，请再撤销一次。', { isAnswerLost: true }, false],
])(
  'who revokes a link and closes the sheet at once is told: "%s", after %o',
  async (text, { isOther = false, ...fault }, isActive) => {
    // The array is shared by all cases, so messages of an earlier one must go.
    said.length = 0;
    const { state, service } = await openSheet();
    await state.createLink();
    if (isOther) service.make();
    // Set only after the link was made, so that the trouble hits the revoke and not `createLink`.
    Object.assign(service, fault);
    const revoking = state.revokeLink();
    state.close();
    await revoking;
    expect([said, service.share.active]).toEqual([text ? [text] : [], isActive]);
  },
);

test('no new link is made once the sheet has closed', async () => {
  const { state, service } = await openSheet();
  // Not awaited, so that the sheet closes while the making is still under way.
  const making = state.createLink();
  state.close();
  await making;
  expect(service.made).toBe(0);
});

test('no link is made of a plan that could not be saved, and the sheet says why', async () => {
  const { state, service, plan } = await openSheet();
  // The plan is saved before its link is made, so a failed save must leave `made` at 0 and free
  // the sheet again.
  plan.saveRest.mockRejectedValueOnce(new ApiError(409, 'plan_changed', '已经在别处改过'));
  await state.createLink();
  expect([service.made, state.errorText.value, state.busy.value]).toEqual([0, '已经在别处改过', false]);
});

test('when the answer to a new link is lost, the old one is shown no more', async () => {
  const { state, service } = await openSheet();
  await state.createLink();
  // A refusal proves that link 1 still stands, so its address stays. After a lost answer it may be
  // dead and must go.
  service.fault = 400;
  await state.createLink();
  expect([state.link.value, state.errorText.value]).toEqual(['https://tavlo.test/plan/1', '没有成功']);
  service.fault = 0;
  service.isAnswerLost = true;
  state.chooseDays(3);
  await state.createLink();
  expect(state.link.value).toBe('');
  // Link 2 was made all the same: its expiry, 2 × 60, arrives later, without an address. `made`
  // stays at 2, so the request wasn't repeated.
  await vi.waitFor(() => expect(state.expiry.value).toBe(formatShareExpiry(120)));
  expect([state.isActive.value, service.made]).toEqual([true, 2]);
});

test('the end of a link is told by the phone’s clock', () => {
  // Months count from 0, so 2 is March. The date is built in local time, which makes the expected
  // text hold in any time zone, and divided by 1000 because expiries are in seconds.
  const noon = new Date(2026, 2, 7, 9, 5).getTime() / 1000;
  expect([formatShareExpiry(noon), formatShareExpiry(undefined)]).toEqual(['2026-03-07 09:05', '']);
});
