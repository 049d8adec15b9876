/*
 * Drives a PagedList through requests that each test settles by hand, under fake timers. Every
 * fetch adds a line to `asked` and a promise to `answers`, so the same index in both means the
 * same request, and leaving one open plays a slow network. After an answer, `settle` lets the
 * waiting callbacks run before the list is read. Messages land in `said`, which tells a failure
 * announced to the user from one kept in `loadError`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { connectionFailed, refusedReply } from '../net/api-error.ts';
import { deferred } from '../platform/test-dependencies.ts';
import { type ListPage, PagedList } from './paged-list.ts';

/**
 * vi.mock is moved above the imports, so the array that its factory uses has to be created up
 * there as well.
 */
const said = vi.hoisted(() => [] as string[]);
vi.mock('../ui/layers/messages.tsx', () => ({ showSnackMessage: (text: string) => void said.push(text) }));
beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  // Emptied in place, because the mocked function keeps writing to this same array.
  said.length = 0;
});

/** A list over requests that the test answers, in any order. */
function openList() {
  const asked: string[] = [];
  const answers: ReturnType<typeof deferred<ListPage<string>>>[] = [];
  const list = new PagedList<string, string>({
    fetch: (query, from) => {
      // A first page is asked for without `from` and noted as 'new first'; a later one carries the
      // `next` of the page before it, as in 'new 2'.
      asked.push(`${query} ${from ?? 'first'}`);
      answers.push(deferred());
      return answers.at(-1)!.promise;
    },
  });
  // Zero milliseconds run the promise callbacks without bringing a later retry any nearer.
  const settle = () => vi.advanceTimersByTimeAsync(0);
  return { list, asked, answers, settle };
}

test('pages follow one another, and continue the list that is shown', async () => {
  const { list, asked, answers, settle } = openList();
  void list.load('new');
  expect([list.loading.value, list.items.value]).toEqual(['list', undefined]);
  answers[0]!.resolve({ items: ['a', 'b'], next: '2', total: 3 });
  await settle();
  void list.load('hot');
  // While a new list loads, there is no next page to ask for.
  void list.loadMore();
  answers[1]!.reject(connectionFailed());
  await settle();
  expect([list.items.value, said.length]).toEqual([['a', 'b'], 1]);
  // Two calls make one request. It continues 'new', since 'hot' failed and its query was given up
  // with it.
  void list.loadMore();
  void list.loadMore();
  // 'a' is removed while page 2 is on its way. The page must join the list as it is on arrival,
  // giving ['b', 'c'].
  list.update((items) => items.filter((item) => item !== 'a'));
  answers[2]!.resolve({ items: ['c'] });
  await settle();
  expect(asked).toEqual(['new first', 'hot first', 'new 2']);
  expect([list.items.value, list.hasMore.value, list.query.value]).toEqual([['b', 'c'], false, 'new']);
});

test('who comes back has the whole list anew, or without a network as it was', async () => {
  const { list, answers, settle } = openList();
  void list.load('new');
  answers[0]!.resolve({ items: ['a'], next: '2' });
  await settle();
  void list.loadMore();
  answers[1]!.resolve({ items: ['b'], next: '3' });
  await vi.advanceTimersByTimeAsync(1000);
  void list.comeBack();
  answers[2]!.resolve({ items: ['b'], next: '2' });
  await settle();
  // The renewed first page is here, but the old rows stay until the second has come too, so the
  // list does not shrink under the user.
  expect(list.items.value).toEqual(['a', 'b']);
  answers[3]!.resolve({ items: ['c'] });
  await vi.advanceTimersByTimeAsync(1000);
  void list.comeBack();
  answers[4]!.reject(connectionFailed());
  await settle();
  expect([list.items.value, list.loadError.value, said]).toEqual([['b', 'c'], '', []]);
});

test('who comes back has the list that they chose last, and hears why it does not come', async () => {
  const { list, asked, answers, settle } = openList();
  void list.load('all cities');
  answers[0]!.resolve({ items: ['a', 'b'] });
  await vi.advanceTimersByTimeAsync(1000);
  void list.load('mine');
  await vi.advanceTimersByTimeAsync(1000);
  // answers[1] stays open: coming back asks for 'mine' a second time, and answers[2] belongs to
  // that request.
  void list.comeBack();
  answers[2]!.reject(connectionFailed());
  await settle();
  // `query` names the list on show, which is still 'all cities' after the failure.
  expect([list.query.value, said.length, list.loadError.value]).toEqual([
    'all cities',
    1,
    expect.stringContaining('网络'),
  ]);
  // The choice that failed is remembered: this asks for 'mine' again, not for the list on show.
  void list.comeBack();
  answers[3]!.resolve({ items: ['b'] });
  await settle();
  expect([list.query.value, list.items.value]).toEqual(['mine', ['b']]);
  expect(asked).toEqual(['all cities', 'mine', 'mine', 'mine'].map((query) => `${query} first`));
});

test('a newer list overtakes whatever is on its way', async () => {
  const { list, answers, settle } = openList();
  void list.load('old');
  answers[0]!.resolve({ items: ['a'], next: '2' });
  await settle();
  void list.loadMore();
  void list.load('new');
  // This page continues 'old', which the load of 'new' has overtaken. It must neither be added to
  // ['a'] nor end the loading state.
  answers[1]!.resolve({ items: ['late'] });
  await settle();
  expect([list.items.value, list.loading.value]).toEqual([['a'], 'list']);
  answers[2]!.resolve({ items: ['b'] });
  await settle();
  expect([list.items.value, list.loading.value]).toEqual([['b'], '']);
});

test('a page that failed comes by itself a while later, however often somebody scrolls', async () => {
  const { list, asked, answers, settle } = openList();
  void list.load('all');
  answers[0]!.resolve({ items: ['a'], next: '2' });
  await settle();
  void list.loadMore();
  answers[1]!.reject(connectionFailed());
  await settle();
  // While the failed page waits for its next try, plain calls send nothing: the count of requests
  // stays at 2.
  for (let stroke = 0; stroke < 5; stroke++) await list.loadMore();
  expect([asked.length, list.loadError.value]).toEqual([2, expect.stringContaining('网络')]);
  await vi.advanceTimersByTimeAsync(5000);
  expect(asked).toHaveLength(3);
  answers[2]!.reject(connectionFailed());
  await settle();
  // Passing `true` asks at once, without waiting out the pause after the second failure.
  void list.loadMore(true);
  answers[3]!.resolve({ items: ['b'] });
  await settle();
  list.close();
  // No retry may be left over from that failure: a minute after closing, the count is still 4.
  await vi.advanceTimersByTimeAsync(60_000);
  expect([list.items.value, asked.length]).toEqual([['a', 'b'], 4]);
});

test('a page that the service has no time for comes by itself', async () => {
  const { list, answers, settle } = openList();
  void list.load('all');
  answers[0]!.resolve({ items: ['a'], next: '2' });
  await settle();
  void list.loadMore();
  answers[1]!.reject(refusedReply(429, { ok: false }));
  // One call both delivers the rejection and lets the pause run out, so the retry has already
  // filled answers[2].
  await vi.advanceTimersByTimeAsync(5000);
  answers[2]!.resolve({ items: ['b'] });
  await settle();
  expect(list.items.value).toEqual(['a', 'b']);
});

test('a page that the service refuses is asked for again only when somebody goes on', async () => {
  const { list, asked, answers, settle } = openList();
  void list.load('all');
  answers[0]!.resolve({ items: ['a'], next: '2' });
  await settle();
  void list.loadMore();
  answers[1]!.reject(refusedReply(400));
  await settle();
  for (let stroke = 0; stroke < 5; stroke++) await list.loadMore();
  // Unlike the 429 above, a 400 brings no request by itself, even after a minute.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(asked).toHaveLength(2);
  // By now a plain call is enough. The request goes out within the call, so `asked` can be checked
  // without settling.
  void list.loadMore();
  expect(asked).toHaveLength(3);
});
