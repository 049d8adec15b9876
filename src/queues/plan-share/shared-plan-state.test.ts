/*
 * Checks how `SharedPlanState` treats a refused link and pictures that are hidden, with `testApp`
 * giving the service's replies.
 */
import { expect, test, vi } from 'vitest';
import type { AppScope } from '../../app-scope.ts';
import { testApp } from '../../test-app.ts';
import { readSharedPlan } from '../shoot-plan.ts';
import { SharedPlanState } from './shared-plan-state.ts';

// The last column counts the errors that reach the recovery. The first two codes are in
// `finalCodes` and stop before it; the third is passed on.
test.each([
  [404, 'plan_not_found', 0],
  [429, 'rate_limited', 0],
  [426, 'app_update_required', 1],
])('a link refused with %s %s says so, and %s way on is offered', async (status, code, ways) => {
  const { app, recovered, phone } = await testApp(() => ({
    status,
    json: { ok: false, code, message: '失效' },
  }));
  // The space and the slash show that the token is encoded as a single path segment: `a b/c` has
  // to arrive as `a%20b%2Fc`.
  const state = new SharedPlanState(app, 'a b/c');
  await state.load();
  expect([state.loadError.value, recovered.length]).toEqual(['失效', ways]);
  expect(phone.requests.at(-1)?.url.pathname).toBe('/api/app/v1/plans/a%20b%2Fc');
});

test('pictures that are no longer public are not downloaded', async () => {
  const items = ['seen', 'hidden'].map((name) => ({ thumb_url: `/${name}.jpg`, visible: name === 'seen' }));
  const { app } = await testApp(() => ({ json: { ok: true, plan: { items } } }));
  const loaded: string[] = [];
  const images = {
    load: (url: URL) => {
      loaded.push(url.pathname);
      // The path is noted before this, so a failed download still counts as asked for.
      throw new Error('no network');
    },
    retain() {},
    release() {},
  } as unknown as AppScope['images'];
  const state = new SharedPlanState({ ...app, images }, 'token');
  await state.load();
  await vi.waitFor(() => expect(loaded).toContain('/seen.jpg'));
  // `accept` starts its search without waiting for it. This second one is awaited, so the check
  // below comes after a full pass over both pictures.
  await state.colours.find(readSharedPlan({ plan: { items } }).items, state.closed);
  expect(loaded).not.toContain('/hidden.jpg');
});
