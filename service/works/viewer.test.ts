/*
 * Checks that the viewer names the same neighbours for a work as the list from which it was
 * opened, even while that list changes. A test reads the list from its own address, then steps
 * through the viewer with a query that stands for the same list. Each test opens a service of its
 * own, which is closed afterwards.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { idsOf, openWorks } from './test-works.ts';

let tavlo: Awaited<ReturnType<typeof openWorks>>;
beforeEach(async () => {
  tavlo = await openWorks();
});
afterEach(() => tavlo.service.close());

const look = (id: string, query = '') => tavlo.get('demo', `/api/app/v1/images/${id}/viewer?${query}`);

/** Goes through a list from its first work to its last, and back again. */
async function walkBeside(first: string, query: string, meanwhile?: (id: string) => Promise<unknown>) {
  const forth: string[] = [];
  // The walk ends at the first reply without a `next_id`, so a ring of neighbours would never end.
  for (let id: unknown = first; id; id = (await look(String(id), query)).next_id) {
    forth.push(String(id));
    await meanwhile?.(String(id));
  }
  const back: string[] = [];
  // The way back starts where the way forth ended, so both must hold the same ids in opposite
  // order.
  for (let id: unknown = forth.at(-1); id; id = (await look(String(id), query)).prev_id)
    back.push(String(id));
  expect(back.reverse()).toEqual(forth);
  return forth;
}

test.each([
  ['/api/images?sort=random&seed=7&lighting=1', 'context=search&sort=random&seed=7&lighting=1&lang=zh'],
  ['/api/images?feed=following', 'context=search&feed=following'],
  ['/api/ranking?mode=likes_day', 'context=ranking&mode=likes_day'],
  ['/api/app/v1/profile/1001/works', 'context=works'],
  ['/api/app/v1/profile/1101/works', 'context=profile&uid=1101'],
  ['/api/app/v1/profile/1001/favorites', 'context=favorites'],
])('beside a work of %s stand those of that list', async (path, query) => {
  // The ranking is read from a single reply, the other lists page by page.
  const listed = path.includes('ranking')
    ? await tavlo.works('demo', path)
    : (await tavlo.walk('demo', path)).all;
  // Three works are the fewest with one that has a neighbour on both sides.
  expect(listed.length).toBeGreaterThan(2);
  expect(await walkBeside(listed[0]!.image_id, query)).toEqual(idsOf(listed));
});

test('what somebody does with the works of a list moves none of them', async () => {
  const ids = ['202609180003', '202609180005', '202609180009', '202609180011'];
  for (const id of ids) await tavlo.get('demo', `/api/image/${id}/detail`);
  const shown = idsOf(await tavlo.works('demo', '/api/app/v1/profile/1001/history')).slice(0, 4);
  // The latest view comes first: opened as 03, 05, 09, 11, the list begins with 11, 09, 05, 03.
  expect(shown).toEqual([...ids].reverse());
  // Opening the detail at each step counts as a new view, which would bring that work to the front
  // if the walk didn't keep its order.
  const seen = await walkBeside(shown[0]!, 'context=history', (id) =>
    tavlo.get('demo', `/api/image/${id}/detail`),
  );
  expect(seen.slice(0, 4)).toEqual(shown);

  const [first, second, third] = idsOf(await tavlo.works('demo', '/api/app/v1/profile/1001/favorites'));
  await tavlo.call('demo', 'DELETE', `/api/image/${second}/favorite`);
  // The removed favourite still knows its old neighbours, while the first work now skips it and
  // leads straight to the third.
  expect(await look(second!, 'context=favorites')).toMatchObject({ prev_id: first, next_id: third });
  expect(await look(first!, 'context=favorites')).toMatchObject({ next_id: third });
});

test('a work alone has nothing beside it, and one that was taken down no picture', async () => {
  const [work] = await tavlo.works('demo', '/api/images?sort=time');
  const alone = await look(work!.image_id, 'context=single');
  expect(alone).not.toHaveProperty('next_id');
  expect(alone).toMatchObject({ image_id: work!.image_id, state: 'normal', can_unfavorite: false });

  const gone = '202609190002';
  const addresses = { state: 'taken_down', image: {} };
  expect(await look(gone)).toMatchObject({ ...addresses, can_unfavorite: true });
  // A work that was taken down can still leave the favourites, and only `can_unfavorite` changes.
  await tavlo.call('demo', 'DELETE', `/api/image/${gone}/favorite`);
  expect(await look(gone)).toMatchObject({ ...addresses, can_unfavorite: false });
  // Uses `call`, as `get` would drop the status.
  expect((await tavlo.call('other', 'GET', '/api/app/v1/images/202609190001/viewer')).status).toBe(404);
});
