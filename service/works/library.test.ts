/*
 * Tests private libraries from the outside: works stay hidden until released, a release is all or
 * nothing, and a lapsed library is deleted after its grace period. `libraryOf` signs an account in
 * and returns helpers bound to its token, so one test can handle two libraries side by side.
 * Deadlines are reached by moving the service's clock, not by waiting.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Json } from '../core/area.ts';
import { formWith, takePhoto } from '../uploads/test-uploads.ts';
import { idsOf, type ListedWork, openWorks } from './test-works.ts';

let tavlo: Awaited<ReturnType<typeof openWorks>>;
beforeEach(async () => {
  tavlo = await openWorks();
});
afterEach(() => tavlo.service.close());

const member = '13800138009';
const formerMember = '13800138010';

async function libraryOf(account: string) {
  const { access_token: token } = await tavlo.service.signIn(account);
  const call = (method: string, path: string, body?: Json) =>
    tavlo.service.call(method, path, { token, body });
  const read = async (query = '') => {
    const { json } = await call('GET', `/api/library${query}`);
    return { next: json.next_cursor, ids: idsOf(json.items as ListedWork[]), status: json.status as Json };
  };
  return { call, read };
}

test('works of a library show to nobody and nowhere else, until they are released', async () => {
  const { call, read } = await libraryOf(member);
  const first = await read();
  const { ids: rest } = await read(`?cursor=${first.next}`);
  const all = [...first.ids, ...rest];
  // Two pages together hold all 30 works. The set would be smaller than 30 if the second page
  // repeated any of the first.
  expect([all.length, new Set(all).size, first.status.count]).toEqual([30, 30, 30]);
  expect((await read('?sort=oldest')).ids[0]).toBe(all.at(-1));
  // `all` runs from newest to oldest, so in the oldest-first order the work before `all[1]` is
  // `all[2]` and the one after it is `all[0]`.
  const beside = await call('GET', `/api/app/v1/images/${all[1]}/viewer?context=library&sort=oldest`);
  expect(beside.json).toMatchObject({ prev_id: all[2], next_id: all[0] });
  const released = all.slice(2, 4);

  const lists = [
    '/api/images?sort=time&limit=60',
    '/api/images?sort=random&seed=5&limit=60',
    '/api/app/v1/profile/1010/works',
    '/api/app/v1/home',
    ...['likes_new_work', 'likes_day', 'likes_month'].map((mode) => `/api/ranking?mode=${mode}`),
    ...['/', '/search', '/ranking', '/profile/1010'],
  ];
  /** Everything that others, guests and the owner find outside the library. */
  const seen = async () => {
    const texts: string[] = [];
    for (const path of lists) {
      texts.push((await tavlo.call('demo', 'GET', path)).text, (await tavlo.call('guest', 'GET', path)).text);
      texts.push((await call('GET', path)).text);
    }
    // The paths above fetch one page each. These walks go through the remaining pages too, where a
    // private work could otherwise go unnoticed.
    for (const who of ['demo', 'guest'] as const)
      for (const path of ['/api/images?sort=time', '/api/images?sort=random&seed=5'])
        texts.push(JSON.stringify((await tavlo.walk(who, path)).all));
    // Searching the raw text finds an id in any field or link, not just in lists of items. The
    // result keeps the order of `all`.
    return all.filter((id) => texts.some((text) => text.includes(id)));
  };
  expect(await seen()).toEqual([]);
  for (const path of [
    `/api/image/${all[0]}/detail`,
    `/api/app/v1/images/${all[0]}/viewer`,
    `/artwork/${all[0]}`,
  ])
    expect((await tavlo.call('demo', 'GET', path)).status).toBe(404);
  // A private work can be reported by its id, and the reporter's own moderation page then names it
  // by that id.
  const report = { target_type: 'image', target_id: all[0], reason: 'porn' };
  await tavlo.call('demo', 'POST', '/api/reports', report);
  expect((await tavlo.call('demo', 'GET', '/api/app/v1/account/moderation')).text).toContain(
    `图片 ${all[0]}`,
  );

  // The second round finds both works public already and must still succeed without moving them.
  for (let time = 0; time < 2; time++)
    expect((await call('POST', '/api/library/release', { image_ids: released })).json.ok).toBe(true);
  expect(await seen()).toEqual(released);
  // A release hands out new moments from the oldest work to the newest, so `all[2]` still stands
  // before `all[3]` and both lead the feed.
  expect(idsOf(await tavlo.works('demo', '/api/images?sort=time')).slice(0, 2)).toEqual(released);
  expect((await read()).status.count).toBe(28);
});

test('nobody releases a work of somebody else, nor a part of what they asked for', async () => {
  const { call, read } = await libraryOf(member);
  const others = await libraryOf(formerMember);
  // The caller's own work comes first on purpose: a release that published works one by one would
  // have let it out before failing on the second.
  const image_ids = [(await read()).ids[0], (await others.read()).ids[0]];
  expect((await call('POST', '/api/library/release', { image_ids })).status).toBe(404);
  expect((await read()).status.count).toBe(30);
});

test('a library outlives its membership by thirty days, and then it is gone', async () => {
  expect((await tavlo.call('demo', 'GET', '/api/library')).json.code).toBe('membership_required');
  const { read } = await libraryOf(formerMember);
  const { status, ids } = await read();
  expect(status).toMatchObject({ state: 'expired', count: 4, can_upload: false });
  // The reply gives seconds while the clock counts milliseconds, hence the factor of 1000.
  const dueIn = (status.purge_due_at as number) * 1000 - tavlo.service.clock.now.getTime();
  expect(dueIn / 86_400_000).toBe(18);
  // `pass` takes minutes. This moves the clock right to the deadline, and a library counts as over
  // from that very moment.
  tavlo.service.pass(dueIn / 60_000);
  const again = await libraryOf(formerMember);
  const refused = (await again.call('GET', '/api/library')).json;
  expect(refused).toMatchObject({
    code: 'membership_required',
    library_ended: '高级会员已于11月2日到期，私人图库里的 4 张作品已删除',
  });
  expect((await again.call('GET', `/api/image/${ids[0]}/detail`)).status).toBe(404);
});

test('after a month without the service, renewals count before libraries go', async () => {
  const renewing = '13800138014';
  const { access_token: token } = await tavlo.service.signIn(renewing);
  const photo = formWith('files', await takePhoto());
  const upload = await tavlo.service.call('POST', '/upload?dest=library', { token, body: photo });
  expect(upload.text).toContain('已上传 1 张');
  // Jumps 75 days, or 108,000 minutes, in one step, which is longer than the thirty days of grace.
  // If libraries were swept before the renewals due in between were counted, this membership would
  // look long expired and the uploaded photo would be deleted.
  tavlo.service.pass(75 * 24 * 60);
  expect((await (await libraryOf(renewing)).read()).status).toMatchObject({ state: 'active', count: 1 });
});
