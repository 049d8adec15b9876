/*
 * Checks how form drafts are written, found again and deleted, on a simulated phone whose storage
 * map and pause listeners the tests inspect directly. Drafts go in through a store, by timer,
 * flush, pause or close, and are read back either as raw map entries or through the reader that
 * filters by record, version and owner. The later tests sign users in by calling
 * `dropDraftsOfOthers`, whose order relative to creating a store matters: a store stops writing
 * once the owner changes after its creation.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { TestPhone, TestStorage } from '../platform/test-dependencies.ts';
import {
  calendarLayersKey,
  dropDraftsOfOthers,
  lastPlaceKey,
  MiniAppDraftStore,
  newFormId,
  readLeftDrafts,
} from './draft-store.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const key = 'mini_draft_booking_7';

/**
 * Reading is not free of side effects: a draft whose version differs from `version` is deleted on
 * the way.
 */
async function storedDrafts({ secureStorage }: TestPhone['deps'], version?: string) {
  const drafts = await readLeftDrafts(secureStorage, 'booking', 7, version);
  return drafts.map(({ data }) => data);
}

test('a burst of changes writes once, with the last one', async () => {
  const phone = new TestPhone();
  const write = vi.spyOn(phone.storage, 'write');
  const drafts = new MiniAppDraftStore(phone.deps, 'booking', 7, 'v1');
  for (const title of ['a', 'ab', 'abc']) {
    drafts.saveSoon({ title });
    await vi.advanceTimersByTimeAsync(100);
  }
  // The last change came at 200 ms and restarted the 400 ms pause, so the write is due at 600 ms;
  // this step runs from 300 to 700 ms.
  await vi.advanceTimersByTimeAsync(400);
  expect(write).toHaveBeenCalledTimes(1);
  expect(await storedDrafts(phone.deps, 'v1')).toEqual([{ title: 'abc' }]);
});

test('the drafts of a record are not those of one whose id begins alike', async () => {
  const phone = new TestPhone();
  // All four keys begin with `mini_draft_booking_7`, so a lookup by prefix alone would also return
  // both drafts of record 71.
  for (const id of [7, newFormId(phone.deps, 7), 71, newFormId(phone.deps, 71)]) {
    const drafts = new MiniAppDraftStore(phone.deps, 'booking', id);
    drafts.saveSoon({ id });
    await drafts.flush();
  }
  // Newest first: the bare key sorts before the one with a form id, and the reader reverses that
  // order.
  expect(await storedDrafts(phone.deps)).toEqual([{ id: expect.stringContaining('7~') }, { id: 7 }]);
});

test('closing the form or leaving the app writes what still waits', async () => {
  const phone = new TestPhone();
  const drafts = new MiniAppDraftStore(phone.deps, 'booking', 7);
  drafts.saveSoon({ title: 'left' });
  // Nothing is awaited before the check, so the flush has to reach storage within the listener
  // call itself.
  for (const listener of phone.paused) listener();
  expect(phone.storage.values.get(key)).toContain('left');
  drafts.saveSoon({ title: 'closed' });
  drafts.close();
  expect(phone.storage.values.get(key)).toContain('closed');
  expect(phone.paused.size).toBe(0);
});

test('a draft of another version is deleted, a cleared one does not come back', async () => {
  const phone = new TestPhone();
  const old = new MiniAppDraftStore(phone.deps, 'booking', 7, 'v1');
  old.saveSoon({ title: 'old' });
  await old.flush();
  expect(await storedDrafts(phone.deps, 'v2')).toEqual([]);
  expect(phone.storage.values.has(key)).toBe(false);
  old.saveSoon({ title: 'waiting' });
  await old.clear();
  // Well past the 400 ms pause: a timer that outlived `clear` would have written by now.
  await vi.advanceTimersByTimeAsync(1000);
  expect(phone.storage.values.has(key)).toBe(false);
});

test('a form that hears its answer after somebody else has signed in leaves them no draft', async () => {
  const phone = new TestPhone();
  // Must precede the store's creation: a first sign-in also counts as a change of owner, and a
  // store made earlier would refuse to write.
  await dropDraftsOfOthers(phone.deps, 1);
  const left = new MiniAppDraftStore(phone.deps, 'booking', 'new');
  const draftAfterSignIn = async (uid: number) => {
    await dropDraftsOfOthers(phone.deps, uid);
    await left.moveTo(7);
    left.saveSoon({ client: '小白' });
    left.close();
    return phone.storage.values.has(key);
  };
  expect(await draftAfterSignIn(1)).toBe(true);
  expect(await draftAfterSignIn(2)).toBe(false);
  const own = new MiniAppDraftStore(phone.deps, 'booking', 7);
  own.saveSoon({ client: '小满' });
  await own.flush();
  // Both stores now point at the same key, so a late `clear` from the former user's form would
  // otherwise delete the new user's draft.
  await left.clear();
  expect(await storedDrafts(phone.deps)).toEqual([{ client: '小满' }]);
});

test.each([
  ['the place that the photo calendar showed last', lastPlaceKey, '{"where":{"lat":"30.2","lon":"120.1"}}'],
  ['what is hidden in the calendar', calendarLayersKey, '{"bookings":false}'],
])('%s stays for its user, and is gone for whoever else signs in', async (_, key, stored) => {
  const phone = new TestPhone();
  await dropDraftsOfOthers(phone.deps, 1);
  await phone.storage.write(key, stored);
  await dropDraftsOfOthers(phone.deps, 1);
  expect(phone.storage.values.has(key)).toBe(true);
  await dropDraftsOfOthers(phone.deps, 2);
  expect(phone.storage.values.has(key)).toBe(false);
});

test('unfinished photos wait for their user, and are gone from the phone once another one signs in', async () => {
  const { deps } = new TestPhone();
  await dropDraftsOfOthers(deps, 1);
  const photos = await deps.journal.open('1', { takesOver: true, onLost: () => {} });
  await photos!.write('photo', new Blob(['private']));
  await dropDraftsOfOthers(deps, 1);
  expect(await deps.journal.isEmpty('1')).toBe(false);
  await dropDraftsOfOthers(deps, 2);
  expect(await deps.journal.isEmpty('1')).toBe(true);
});

test('a window in which the former user is still signed in leaves the next one no draft', async () => {
  const phone = new TestPhone();
  await dropDraftsOfOthers(phone.deps, 1);
  const left = new MiniAppDraftStore(phone.deps, 'booking', 7);
  // Owners are remembered per storage object, so a second object over the same values acts as
  // another window with its own signed-in user.
  const secureStorage = Object.assign(new TestStorage(), { values: phone.storage.values });
  const otherWindow = { ...phone.deps, secureStorage };
  await dropDraftsOfOthers(otherWindow, 2);
  left.saveSoon({ client: '小白' });
  await left.flush();
  expect(phone.storage.values.get(key)).toContain('小白');
  // The draft is still stored, but it carries owner 1 while this window has owner 2, so the reader
  // skips it.
  expect(await storedDrafts(otherWindow)).toEqual([]);
});
