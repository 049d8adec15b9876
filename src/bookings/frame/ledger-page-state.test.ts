/*
 * Checks how a ledger page keeps its list right when answers come late, fail or get lost. The
 * small `Page` below has one load and one deletion. Loads stay open until the test answers them by
 * number, which lets it choose the order of the replies; the deletion's answer is given to
 * `openPage` beforehand.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import type { JsonObject } from '../../values/json.ts';
import { tellLedgerChanged } from '../common/ledger-news.ts';
import { LedgerPageState } from './ledger-page-state.ts';

const said = vi.hoisted((): string[] => []);
vi.mock('../../ui/layers/messages.tsx', () => ({
  // Empty texts are not recorded, so the lists compared below hold only what a user could read.
  showSnackMessage: (text: string) => void (text && said.push(text)),
}));

class Page extends LedgerPageState<JsonObject> {
  readonly #app;
  constructor(app: ConstructorParameters<typeof LedgerPageState>[0]) {
    super(app);
    this.#app = app;
  }
  protected fetch(signal: AbortSignal) {
    return this.#app.api.requestJson('GET', '/list', { signal });
  }
  /**
   * The text returned from the callback is what the page says after a success.
   */
  remove = () =>
    this.change(async () => {
      await this.#app.api.requestJson('DELETE', '/entry');
      return '已删除';
    });
}

async function openPage(deletion: TestAnswer | Promise<TestAnswer> = { json: { ok: true } }) {
  // One entry for each load in the order of the requests; deletions are answered before this point
  // and do not count.
  const answers: ((answer: TestAnswer) => void)[] = [];
  const { app, phone, recovered } = await testApp(({ method }) => {
    if (method === 'DELETE') return deletion;
    const answer = deferred<TestAnswer>();
    answers.push(answer.resolve);
    return answer.promise;
  });
  said.length = 0;
  const page = new Page(app);
  // Closed after the test, so that a later `tellLedgerChanged` does not set off loads in a page
  // that is done with.
  onTestFinished(() => page.close());
  /** Answers one of the loads, counted from 0. */
  const answer = async (place: number, reply: TestAnswer) => {
    // The load may not have been sent yet: place 2 waits until three loads have arrived.
    await vi.waitFor(() => expect(answers.length).toBeGreaterThan(place));
    answers[place]!(reply);
  };
  return { app, page, phone, answer, recovered };
}

const list = (...items: string[]): TestAnswer => ({ json: { ok: true, items } });
const refusal: TestAnswer = { status: 500, json: { ok: false, message: '稍后再试。' } };

test('a slow answer to an earlier load does not bring back what was deleted', async () => {
  const { page, answer } = await openPage();
  const first = page.load();
  await answer(0, list('a'));
  await first;
  // This is load 1, left open while the deletion runs. The page then starts load 2 by itself; its
  // empty list must stand when the older answer, still holding `a`, comes in last.
  const slow = page.load();
  expect(await page.remove()).toBe(true);
  await answer(2, list());
  await vi.waitFor(() => expect(page.reply.value?.items).toEqual([]));
  await answer(1, list('a'));
  await slow;
  expect(page.reply.value?.items).toEqual([]);
  expect(said).toEqual(['已删除']);
});

test('a change whose answer was lost may have been made: the page looks', async () => {
  const { page, answer } = await openPage({ fault: 'socket' });
  expect(await page.remove()).toBe(false);
  // The test has called no load. Load 0 is the page's own, made because the deletion may have gone
  // through.
  await answer(0, list());
  await vi.waitFor(() => expect(page.reply.value?.items).toEqual([]));
});

test.each([
  {
    who: 'who leaves before a change fails learns of it all the same',
    hears: ['刚才的修改可能没有保存，请核对。'],
  },
  { who: 'who signs in after the one who sent it does not', signsOut: true, hears: [] },
])('$who', async ({ signsOut, hears }) => {
  const deletion = deferred<TestAnswer>();
  const { app, page } = await openPage(deletion.promise);
  const removing = page.remove();
  // The deletion is sent first.
  await new Promise((done) => setTimeout(done));
  // The page has to be closed, and in the second case the session ended, before the deletion
  // fails. Only then does the failure arrive with no page left to show it.
  page.close();
  // With the tokens gone the warning would reach somebody who did not make the change, so nothing
  // may be said.
  if (signsOut) await app.api.tokens.clear();
  deletion.resolve({ fault: 'socket' });
  expect(await removing).toBe(false);
  expect(said).toEqual(hears);
});

test('a failed load says why; what is shown stays', async () => {
  const { page, answer, recovered } = await openPage();
  const failing = page.load();
  await answer(0, refusal);
  await failing;
  // With no list to show, the reason stands in `loadError` and no message pops up. Later, with `a`
  // on the page, the same refusal is said as a message and the list stays.
  expect([page.loadError.value, page.reply.value, said]).toEqual(['稍后再试。', undefined, []]);

  const retry = page.load();
  // The old error goes as soon as a new load starts, before its answer.
  expect(page.loadError.value).toBe('');
  await answer(1, list('a'));
  await retry;
  const reload = page.load();
  await answer(2, refusal);
  await reload;
  // Recovery was tried twice, once for each refused load.
  expect([page.reply.value?.items, said, recovered.length]).toEqual([['a'], ['稍后再试。'], 2]);
});

test('after a change elsewhere a page loads until it agrees, without a word', async () => {
  // Set before the page is made, so that its wait before another load runs on the fake clock.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { page, answer, recovered } = await openPage();
  tellLedgerChanged();
  await answer(0, refusal);
  // After the refusal the page loads again by itself within these ten seconds; nothing else here
  // asks for load 1.
  await vi.advanceTimersByTimeAsync(10_000);
  await answer(1, list('a'));
  await vi.waitFor(() => expect(page.reply.value?.items).toEqual(['a']));
  tellLedgerChanged();
  await answer(2, { status: 404, json: { ok: false, message: '已经删除。' } });
  await vi.waitFor(() => expect(page.loadError.value).toBe('已经删除。'));
  // The 404 takes the old list away and leaves its reason in `loadError`. As the user did not ask
  // for these loads, there is neither a message nor a recovery.
  expect([page.reply.value, said, recovered]).toEqual([undefined, [], []]);
});
