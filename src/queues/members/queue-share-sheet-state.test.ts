/*
 * Drives a `QueueShareSheetState` against an in-memory service whose `members` array is the truth
 * about the queue, and compares the rows of the sheet with it. `openSheet` answers the requests
 * for members, fans and changes, and loads the state before it hands it over. The tests then steer
 * the service through the fields of `service`: they refuse changes, lose reads or hold answers
 * back, so that a failure or a late answer falls exactly between two calls.
 */
import { signal } from '@preact/signals';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { deferred } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import type { JsonObject } from '../../values/json.ts';
import { QueueShareSheetState } from './queue-share-sheet-state.ts';

// The mock is hoisted above the imports, but `isMeant` is read only when a question is asked, so
// each test can still choose the answer.
vi.mock('../../ui/layers/dialogs.tsx', () => ({ showConfirmDialog: async () => isMeant }));
let isMeant = true;
beforeEach(() => {
  isMeant = true;
});

/** Two fans of the owner, and a member who follows nobody any more. */
async function openSheet(role = 'owner') {
  const people = new Map([7, 8, 9].map((user_id) => [user_id, { user_id, username: `u${user_id}` }]));
  const service = {
    members: [9],
    fault: 0,
    lostReads: 0,
    slow: undefined as Promise<void> | undefined,
    /** Holds up the answers about fans. */
    slowFans: undefined as Promise<void> | undefined,
  };
  const payload = () => ({ ok: true, role, members: service.members.map((id) => people.get(id)) });
  const { app, phone } = await testApp(async ({ method, url, json }) => {
    // Only a GET counts down, so a change gets through while the reads around it fail. Below zero
    // reads pass again.
    if (method === 'GET' && service.lostReads-- > 0) return { fault: 'socket' };
    if (url.pathname.endsWith('/fans')) {
      const search = url.searchParams.get('q');
      if (search === 'slow') await service.slow;
      const fans = [7, 8].filter((id) => !search || search === `u${id}`);
      // Made before the wait for `slowFans`: a held answer carries the `shared` flags from the
      // time of its request, not from the time it arrives.
      const json = {
        ok: true,
        fans: fans.map((id) => ({ ...people.get(id), shared: service.members.includes(id) })),
      };
      await service.slowFans;
      return { json };
    }
    // Comes before the members are touched, so a refused change leaves them as they were. Fans are
    // still answered.
    if (service.fault) return { status: service.fault, json: { ok: false, message: '名额已经用完' } };
    const id =
      method === 'POST' ? Number((json as JsonObject).user_id) : Number(url.pathname.split('/').at(-1));
    // A POST also removes the id first, so that nobody is in the list twice.
    if (method !== 'GET') service.members = service.members.filter((one) => one !== id);
    if (method === 'POST') service.members.push(id);
    // The answer to a change says only that it is done.
    return { json: method === 'GET' ? payload() : { ok: true } };
  });
  const account = signal({ uid: 9, displayName: '', handle: '' });
  const state = new QueueShareSheetState({ ...app, account }, 3);
  await state.load();
  // `load` doesn't wait for the fans, which are fetched for an owner only after the members are
  // there.
  if (role === 'owner') await vi.waitFor(() => expect(state.found.value).toBeDefined());
  const listed = () => state.listed.value.map(({ id, isShared }) => [id, isShared]);
  return { state, service, listed, phone };
}

test('the owner adds fans, and removes also who follows him no more', async () => {
  const { state, service, listed } = await openSheet();
  expect(listed()).toEqual([
    [9, true],
    [7, false],
    [8, false],
  ]);
  // Adding 8 makes the members 9 and 8, and removing 9 leaves 8. User 9 then loses his row, being
  // neither a member nor a fan.
  await state.toggleFanShare(state.listed.value[2]!);
  await state.toggleFanShare(state.listed.value[0]!);
  expect([service.members, listed()]).toEqual([
    [8],
    [
      [7, false],
      [8, true],
    ],
  ]);
  service.fault = 400;
  await state.toggleFanShare(state.listed.value[0]!);
  expect([state.errorText.value, listed()[0]]).toEqual(['名额已经用完', [7, false]]);
});

test('a change that the service has made shows, although the lists cannot be loaded after it', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { state, service, listed } = await openSheet();
  // These objects keep their flags from before the changes, so `!user.isShared` below is what each
  // has to become: true for 8, false for 9, who has no row at all by then.
  const [stranger, , fan] = state.listed.value;
  for (const user of [fan!, stranger!]) {
    // The change itself succeeds and the next nine reads fail, so the list has to show it without
    // a fresh answer.
    service.lostReads = 9;
    await state.toggleFanShare(user);
    await vi.advanceTimersByTimeAsync(100);
    expect([listed().find(([id]) => id === user.id)?.[1] ?? false, state.errorText.value]).toEqual([
      !user.isShared,
      '',
    ]);
  }
  // Meanwhile another phone has added somebody.
  service.members = [7, 8];
  service.lostReads = 0;
  // The state has to find user 7 by itself within this time; the test makes no further call.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(listed()).toEqual([
    [7, true],
    [8, true],
  ]);
  state.close();
});

test('a late answer from before a change does not undo it, although nothing else can be loaded', async () => {
  const { state, service, listed, phone } = await openSheet();
  const late = deferred<void>();
  service.slowFans = late.promise;
  phone.requests.length = 0;
  void state.loadFans();
  // The request must be under way before the change, since only then does its answer still say
  // that 7 is not shared.
  await vi.waitFor(() => expect(phone.requests).toHaveLength(1));
  service.lostReads = 99;
  await state.toggleFanShare(state.listed.value[1]!);
  late.resolve();
  // Gives the late answer time to arrive; checked at once, the list would look right even if the
  // answer were taken.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(listed()).toContainEqual([7, true]);
  state.close();
});

test('a late answer to an older search replaces nothing', async () => {
  const { state, service, listed } = await openSheet();
  const late = deferred<void>();
  service.slow = late.promise;
  // No fan matches 'slow', so this answer would empty the list if it were taken.
  state.keyword.value = 'slow';
  const older = state.loadFans();
  // The blanks are trimmed before the search, and the request goes out after the typing pause.
  state.onSearchChanged(' u8 ');
  await vi.waitFor(() => expect(state.found.value?.search).toBe('u8'));
  late.resolve();
  await older;
  expect([state.found.value?.search, listed()]).toEqual(['u8', [[8, false]]]);
});

test('who leaves is gone only when the service says so', async () => {
  const { state, service } = await openSheet('member');
  service.fault = 400;
  expect([await state.leaveQueue(), service.members]).toEqual([false, [9]]);
  service.fault = 0;
  expect([await state.leaveQueue(), service.members]).toEqual([true, []]);
});

test('back at the question takes nobody out of the queue, neither a fan nor oneself', async () => {
  isMeant = false;
  const owner = await openSheet();
  // The first row is 9, who is shared with already. Only a removal asks first; an addition would
  // go through.
  await owner.state.toggleFanShare(owner.state.listed.value[0]!);
  const member = await openSheet('member');
  expect(await member.state.leaveQueue()).toBe(false);
  expect([owner.service.members, member.service.members]).toEqual([[9], [9]]);
});
