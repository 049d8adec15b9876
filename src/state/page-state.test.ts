/*
 * Checks when a PageState page asks again and which reply it then shows, using small subclasses
 * whose `fetch` the test controls.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { connectionFailed } from '../net/api-error.ts';
import { PageState } from './page-state.ts';

afterEach(() => void vi.useRealTimers());

test('who comes back sees what is new, and where nothing can be had, what stood there', async () => {
  vi.useFakeTimers();
  const ask = vi.fn(async () => 'old');
  class Page extends PageState<string> {
    protected fetch = ask;
  }
  const page = new Page();
  const opened = performance.now();
  // Puts the start of the load after `opened`, so that coming back with that time asks nothing
  // more.
  vi.advanceTimersByTime(1);
  await page.load();
  // A save makes this page load again, and then leads back to it: one load is enough.
  await page.comeBack(opened);
  expect(ask).toHaveBeenCalledOnce();
  // After a load from before the user left, another phone may have changed something.
  vi.advanceTimersByTime(1);
  ask.mockResolvedValue('new');
  await page.comeBack(performance.now());
  expect(page.reply.value).toBe('new');
  vi.advanceTimersByTime(1000);
  ask.mockRejectedValue(connectionFailed());
  await page.comeBack(opened);
  // The third request failed quietly while 'new' was there to show, so `loadError` stays empty.
  expect([page.reply.value, page.loadError.value, ask.mock.calls.length]).toEqual(['new', '', 3]);
  page.close();
});

test('what an action has changed is not turned back by a load that began before it', async () => {
  const answers: ((reply: string) => void)[] = [];
  class Page extends PageState<string> {
    protected fetch = () => new Promise<string>((resolve) => answers.push(resolve));
    act = () => this.replace('changed');
  }
  const page = new Page();
  void page.load();
  // The first load is still open, so `replace` starts a second one, which answers[1] will settle.
  page.act();
  answers[0]!('old');
  // Lets the callbacks of the late 'old' run first; otherwise the check would pass before they
  // could do harm.
  await new Promise((done) => setTimeout(done));
  expect(page.reply.value).toBe('changed');
  answers[1]!('changed, with the news of others');
  await expect.poll(() => page.reply.value).toBe('changed, with the news of others');
  page.close();
});
