/*
 * Tests the library and its selection together against a small imitation of the service, which
 * keeps its works in an array. Each test opens a library, picks works, and bends chosen replies
 * through `meddle`. It then compares the messages told, the questions asked and the works still
 * picked. The emphasis is on answers that are lost or refused, and on a change of user while a
 * request is under way.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { testTokens } from '../../net/test-client.ts';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import { LibrarySelection } from './library-selection.ts';
import { LibraryState } from './library-state.ts';

// Vitest lifts these mocks above the constants they use. That works because `said`, `asked` and
// `isMeant` are read when a message or dialog is shown, not when the mock is set up.
vi.mock('../../ui/layers/messages.tsx', () => ({ showSnackMessage: (text: string) => void said.push(text) }));
vi.mock('../../ui/layers/dialogs.tsx', () => ({
  showConfirmDialog: async ({ message }: { message: string }) => {
    asked.push(message);
    return isMeant;
  },
}));
const said: string[] = [];
const asked: string[] = [];
let isMeant = true;
// The arrays are emptied in place, as the mocks hold on to the same ones.
beforeEach(() => {
  isMeant = true;
  said.splice(0);
  asked.splice(0);
});

/**
 * Small enough that nine works fill three pages, of 4, 4 and 1.
 */
const pageSize = 4;
const dead: TestAnswer = { fault: 'socket' };
const done: TestAnswer = { json: { ok: true } };

/** The library of a member over a service that keeps its works. `meddle` can replace its replies. */
async function openLibrary(count: number) {
  const kept = Array.from({ length: count }, (_, index) => `w${index}`);
  const world = {
    kept,
    // `undefined` lets the request through to the ordinary service below.
    meddle: (_key: string): TestAnswer | Promise<TestAnswer> | undefined => undefined,
  };
  // The ids must still be in `kept`: for a missing one `indexOf` gives -1, and `splice` would then
  // remove the last work.
  const drop = (ids: readonly string[]) => {
    for (const id of ids) kept.splice(kept.indexOf(id), 1);
  };
  const { app, phone } = await testApp(({ method, url, json }) => {
    const key = `${method} ${url.pathname}`;
    const meddled = world.meddle(key);
    if (meddled) return meddled;
    const id = /\/api\/image\/(\w+)/.exec(key)?.[1];
    if (id && !kept.includes(id)) return { status: 404, json: { ok: false, message: '没有这张图。' } };
    if (method === 'DELETE') drop([id!]);
    if (key.endsWith('/release')) drop((json as { image_ids: string[] }).image_ids);
    // One reply serves lookups, deletions and releases alike.
    if (key !== 'GET /api/library') return { json: { ok: true, image: { image_id: id } } };
    const sorted = url.searchParams.get('sort') === 'oldest' ? kept.toReversed() : kept;
    // The cursor is the id of the last work on the page before. 'w3' stands at 3 in the newest
    // order, so the next page starts at 4; without a cursor -1 + 1 gives 0.
    const start = sorted.indexOf(url.searchParams.get('cursor') ?? '') + 1;
    const items = sorted.slice(start, start + pageSize).map((image_id) => ({ image_id }));
    const has_more = start + pageSize < kept.length;
    const next_cursor = has_more ? items.at(-1)!.image_id : '';
    return { json: { ok: true, items, has_more, next_cursor, status: { count: kept.length } } };
  });
  const library = new LibraryState(app);
  const selection = new LibrarySelection(app, library);
  await library.load();
  selection.toggleManaging();
  const shown = () => library.works.value?.map(({ imageId }) => imageId).join(' ');
  // A dash means that the selection mode is off, and an empty text that it is on with nothing
  // picked.
  const picked = () => [...(selection.selectedIds.value ?? ['-'])].join(' ');
  return { app, phone, world, drop, library, selection, shown, picked };
}

// `at` answers the deletion of w2, after w0 and w1 have gone. `look`, where given, answers every
// request after that. In the first case w2 itself is in doubt, so 4 - 2 - 1 leaves 1; where w2 is
// known to be kept, 4 - 2 leaves 2.
test.each([
  {
    name: 'the network dies for good',
    at: () => dead,
    look: dead,
    picked: 'w2 w3',
    text: /已删除 2 张，1 张不确定是否已删除，还有 1 张没有删除。$/,
  },
  {
    name: 'the service refuses one',
    at: () => ({ status: 409, json: { ok: false, message: '忙' } }),
    picked: 'w2 w3',
    text: /^忙。已删除 2 张，还有 2 张没有删除。$/,
  },
  {
    name: 'one answer is lost, and the work still there',
    at: () => dead,
    picked: 'w2 w3',
    text: /。已删除 2 张，还有 2 张没有删除。$/,
  },
  {
    name: 'one answer is lost, and the work gone',
    at: (drop: (ids: string[]) => void) => {
      drop(['w2']);
      return dead;
    },
    picked: '-',
    text: /^已删除$/,
  },
])('deleting four works: $name', async ({ at, look, picked, text }) => {
  const opened = await openLibrary(4);
  opened.selection.selectAll();
  let isDead = false;
  opened.world.meddle = (key) => {
    if (isDead) return look;
    if (key !== 'DELETE /api/image/w2') return undefined;
    // Without a `look` the service recovers at once, so it can be asked whether w2 is still there.
    isDead = look !== undefined;
    return at(opened.drop);
  };
  await opened.selection.deleteSelected();
  expect(asked).toEqual(['删除选中的 4 张？删除后无法恢复。']);
  expect(said).toEqual([expect.stringMatching(text)]);
  expect(opened.picked()).toBe(picked);
  // With the last work gone the reloaded library is empty, which also ends the selection mode.
  expect(opened.shown()).toBe(picked === '-' ? '' : picked);
});

test('back at the question neither deletes works nor makes them public, and they stay picked', async () => {
  const { selection, phone, picked } = await openLibrary(2);
  selection.selectAll();
  isMeant = false;
  await selection.deleteSelected();
  await selection.releaseSelected();
  expect([asked.length, said, picked()]).toEqual([2, [], 'w0 w1']);
  expect(phone.requests.filter(({ method }) => method !== 'GET')).toEqual([]);
});

test('while works are deleted nothing can be picked or deleted again, and signing out ends it', async () => {
  const { app, selection, world, phone, picked } = await openLibrary(3);
  selection.selectAll();
  // Holds the first deletion open, so that the steps below happen while it runs.
  const answer = deferred<TestAnswer>();
  world.meddle = (key) => (key.startsWith('DELETE') ? answer.promise : undefined);
  const deletes = () => phone.requests.filter(({ method }) => method === 'DELETE').length;
  const deletion = selection.deleteSelected();
  await vi.waitFor(() => expect(deletes()).toBe(1));
  selection.toggle('w1');
  await selection.deleteSelected();
  expect([picked(), selection.progress.value]).toEqual(['w0 w1 w2', '正在删除，已删除 0 / 3 张']);
  // The user has to change before the answer arrives. `isOurs` is then false when the first
  // deletion returns, and the loop ends without a second request or a message.
  await app.api.tokens.clear();
  await app.api.tokens.startSession(testTokens(phone, 'another'));
  selection.close();
  answer.resolve(done);
  await deletion;
  expect([deletes(), said]).toEqual([1, []]);
});

test('a release that has ended after somebody else has signed in is not told to them', async () => {
  const { app, selection, world, phone } = await openLibrary(2);
  selection.selectAll();
  const answer = deferred<TestAnswer>();
  world.meddle = () => answer.promise;
  const release = selection.releaseSelected();
  // Waits until the release has been sent, so that the change of user falls between request and
  // reply.
  await vi.waitFor(() => expect(phone.requests.at(-1)?.method).toBe('POST'));
  await app.api.tokens.clear();
  await app.api.tokens.startSession(testTokens(phone, 'another'));
  selection.close();
  answer.resolve(done);
  await release;
  expect(said).toEqual([]);
});

test('of works picked here and deleted on another phone the others can still be released', async () => {
  const { selection, world, drop, picked } = await openLibrary(9);
  for (const id of ['w0', 'w1']) selection.toggle(id);
  drop(['w1']);
  const missing = { status: 404, json: { ok: false, message: '没有这张图。' } };
  // A 404 makes the selection read the library again: w0 is found and w1 is not, so w0 stays
  // picked and one work is reported as left.
  world.meddle = (key) => (key.endsWith('/release') ? missing : undefined);
  await selection.releaseSelected();
  expect([said, picked()]).toEqual([['没有这张图。还有 1 张没有释放。'], 'w0']);
});

test.each([
  { name: 'done', isDone: true, text: /^已释放到公共图库$/, picked: '' },
  { name: 'not done', text: /还有 2 张没有释放。$/, picked: 'w0 w5' },
  { name: 'nobody knows', isDead: true, text: /不确定这 2 张是否已释放。$/, picked: 'w0 w5' },
])('a release whose answer was lost: $name', async ({ isDone, isDead, text, picked }) => {
  const opened = await openLibrary(9);
  // w5 is on the second page, which has to be loaded before it can be picked from the list.
  await opened.library.loadMore();
  for (const id of ['w0', 'w5']) opened.selection.toggle(id);
  let isLost = false;
  opened.world.meddle = (key) => {
    // The check after the lost reply fails too, so nothing is known of either work and the picks
    // stay as they were.
    if (isLost && isDead) return dead;
    if (!key.endsWith('/release')) return undefined;
    isLost = true;
    if (isDone) opened.drop(['w0', 'w5']);
    return dead;
  };
  await opened.selection.releaseSelected();
  expect(said).toEqual([expect.stringMatching(text)]);
  expect(opened.picked()).toBe(picked);
});

test('another order overtakes a running load, and what was picked before is not forgotten', async () => {
  const { library, selection, shown, picked } = await openLibrary(9);
  selection.toggle('w0');
  const refresh = library.load();
  // The second load starts before the first has ended, and its order must win.
  await Promise.all([refresh, library.load('oldest')]);
  await library.loadMore();
  // Two pages hold eight of the nine works. w0 would come on the third, so it stays picked though
  // unseen: missing works are dropped only once the whole list has loaded.
  expect([library.sort.value, shown()]).toEqual(['oldest', 'w8 w7 w6 w5 w4 w3 w2 w1']);
  await selection.releaseSelected();
  expect(asked[0]).toMatch(/^释放 1 张到公共图库？.*其中 1 张不在当前显示的列表里。$/);
  expect([said, picked()]).toEqual([['已释放到公共图库'], '']);
});

test('who is no member finds the library locked until they are one', async () => {
  const { app, library, world, selection } = await openLibrary(2);
  const library_ended = '私人图库已删除';
  const json = { ok: false, code: 'membership_required', message: '会员', library_ended };
  world.meddle = () => ({ status: 403, json });
  await library.load();
  expect(library.endText.value).toBe(library_ended);
  // The lock hides the selection, and the refusal is shown by the locked state instead of a
  // message.
  expect([library.isLocked.value, selection.selectedIds.value, said]).toEqual([true, undefined, []]);
  // Must come before the account changes, as the load that follows the new membership has to
  // succeed to lift the lock.
  world.meddle = () => undefined;
  const billing = app.billingAccount as { value: unknown };
  for (const vip of [false, true]) billing.value = { vip_bar: { title: '会员', vip } };
  await vi.waitFor(() => expect(library.isLocked.value).toBe(false));
});
