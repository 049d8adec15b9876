/*
 * Tests plans through the requests of a running service, from saving and sharing to paid advice
 * and the long picture. Each test gets a service of its own, so revisions start at 0 and nothing
 * carries over. Two accounts that share one queue play the partners, and the service's clock is
 * moved forward where something has to end.
 */
import sharp from 'sharp';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { demoAccount } from '../accounts/samples.ts';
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

// The queue that both share.
const path = '/api/reference-queues/303/plan';
/**
 * Has the shape in which the service returns the form, so the same object can be sent and then
 * compared.
 */
const fields = {
  shoot_date: '2026-11-20',
  place: null,
  character: '爱丽丝',
  costume: '蓝裙',
  props: [
    { text: '怀表', done: true },
    { text: '茶壶', done: false },
  ],
  notes: '下午三点前到。',
};
/**
 * Calls the plan's address, or one below it with rest, as the demo account unless another token is
 * given.
 */
const plan = (method: string, rest = '', body?: Json, token = demo) =>
  service.call(method, path + rest, { token, body });
const read = async (token = demo) => (await plan('GET', '', undefined, token)).json as Record<string, Json>;

test('a plan is saved over the revision that was read, and sharing it raises none', async () => {
  expect((await read()).plan).toMatchObject({ revision: 0, exists: false, share: { active: false } });
  // Shares a plan that was never saved. The save below still sends 0, which would be refused if
  // sharing had raised the revision.
  expect((await plan('POST', '/share', { days: 7 })).status).toBe(200);
  expect((await plan('PUT', '', { fields, revision: 0 })).json.revision).toBe(1);
  // The partner still sends 0 while the plan is at 1, so his notes must not get in.
  const late = await plan('PUT', '', { fields: { ...fields, notes: '别的' }, revision: 0 }, member);
  expect(late.json).toMatchObject({ code: 'plan_changed' });
  expect((await read(member)).plan).toMatchObject({ revision: 1, exists: true, fields, share: { days: 7 } });
});

test('a partner keeps a place that only its proposer can choose', async () => {
  const proposed = { city_code: '330100', name: '没人知道的院子' };
  const reply = await service.call('POST', '/api/places', { token: member, body: proposed });
  const place = reply.json.place as Json;
  const save = (revision: number, token: string) =>
    plan('PUT', '', { fields: { ...fields, place }, revision }, token);
  // The plan has no place yet, so there is none to keep and the demo account cannot choose it. The
  // refusal leaves the revision at 0, which the next save relies on.
  expect((await save(0, demo)).status).toBe(400);
  expect((await save(0, member)).status).toBe(200);
  // The same request by the same account now passes, because the id is the one that the plan has
  // already.
  expect((await save(1, demo)).status).toBe(200);
  expect((await read()).plan).toMatchObject({ fields: { place: { name: '没人知道的院子', pending: true } } });
});

test('the place of a plan stays when the partner who has proposed it leaves for good', async () => {
  const proposed = { city_code: '330100', name: '没人知道的院子' };
  const { place } = (await service.call('POST', '/api/places', { token: demo, body: proposed })).json;
  expect((await plan('PUT', '', { fields: { ...fields, place }, revision: 0 })).status).toBe(200);
  const body = { password: demoAccount.password, confirm: true };
  await service.call('POST', '/api/app/v1/settings/deletion', { token: demo, body });
  // The clock moves in minutes: 15 days and one minute, or 21601.
  service.pass(15 * 24 * 60 + 1);
  // Signs in anew after the jump, so the result does not hang on how long the first token lasts.
  const { access_token: token } = await service.signIn('13800138009');
  expect((await read(token)).plan).toMatchObject({ fields: { place } });
});

test('a link shows the plan as it is to everybody, without hidden pictures, until it ends', async () => {
  expect((await plan('POST', '/share', { days: 30 })).json.code).toBe('vip_required');
  // Gives the last part of the link's address, which is the token.
  const share = async (days: number) => {
    const { url } = (await plan('POST', '/share', { days })).json.share as { url: string };
    return url.split('/').pop() ?? '';
  };
  const open = async (token: string) => (await service.call('GET', `/api/app/v1/plans/${token}`)).json;
  const old = await share(7);
  // A second link replaces the first, whose token must stop working at once although its seven
  // days have not passed.
  const token = await share(1);
  expect(token).toMatch(/^[\w-]{40,64}$/);
  expect((await open(old)).code).toBe('plan_not_found');
  // Saved after the link was made: the link has to show the plan as it is now, not a copy from
  // when it was shared.
  await plan('PUT', '', { fields, revision: 0 });
  const shown = (await open(token)).plan as Record<string, Json[]>;
  expect(shown.fields).toEqual(fields);
  // Compared with toEqual, so a title, an address or tags of the hidden picture would fail the
  // test.
  expect(shown.items?.[5]).toEqual({ index: 6, reference_type: 'lighting', visible: false });
  expect(shown.items?.[4]).toMatchObject({ visible: true, tags: { scene: ['影棚'] } });

  const page = await service.call('GET', `/plan/${token}`);
  expect([page.status, page.text]).toEqual([200, expect.stringContaining('茶壶（未备）')]);
  expect(page.headers.get('referrer-policy')).toBe('no-referrer');
  // Exactly the one day of the link: it has to be over at that moment, not just after it.
  service.pass(24 * 60);
  expect((await open(token)).code).toBe('plan_not_found');
  expect((await service.call('GET', `/plan/${token}`)).status).toBe(404);
});

test('better advice is paid once for the same plan', async () => {
  const credits = async () =>
    (await service.call('GET', '/api/billing/ai/estimate?task=shoot_plan_polish', { token: demo })).json
      .available;
  const polish = async () => {
    const { json } = await service.call('POST', '/api/shoot-plans/303/polish', { token: demo, body: {} });
    return json.polished as Json;
  };
  const before = Number(await credits());
  // Sent together, as by a double tap. Both must get the same advice.
  const [first, second] = await Promise.all([polish(), polish()]);
  expect(second).toEqual(first);
  const after = Number(await credits());
  expect(after).toBeLessThan(before);
  // The advice belongs to the plan, so the partner reads it without asking for it himself.
  expect((await read(member)).polished).toEqual(first);
  // Asking again for an unchanged plan brings the same text and leaves the credits as they were.
  expect([await polish(), await credits()]).toEqual([first, after]);
  // New fields make it another plan for the advice: it names the character now and costs credits
  // again.
  await plan('PUT', '', { fields, revision: 0 });
  expect(JSON.stringify(await polish())).toContain('爱丽丝');
  expect(await credits()).toBeLessThan(after);
});

test('the long picture shows the form as it stands, however much is in it', async () => {
  // Both lists go to their limits: 40 props, and notes of 5 characters 400 times, which is 2000.
  const props = Array.from({ length: 40 }, (_, index) => ({ text: `道具 ${index}`, done: false }));
  const long = { ...fields, props, notes: '写得很长。'.repeat(400) };
  const query = new URLSearchParams({ queue_id: '305', fields: JSON.stringify(long) });
  const path = `/api/app/v1/render/shoot-plan-image?${query}`;
  const images = (await service.call('GET', path, { token: demo })).json.images as Json[];
  // Phones' albums scale down higher pictures.
  for (const { height } of images) expect(height).toBeLessThanOrEqual(4096);
  const response = await fetch(service.base + images[0]?.url, {
    headers: { authorization: `Bearer ${demo}` },
  });
  // Measures the file itself, since the height in the answer is only what the layout announced.
  const picture = await sharp(await response.arrayBuffer()).metadata();
  expect(picture).toMatchObject({ format: 'png', width: 1080, height: images[0]?.height });
});
