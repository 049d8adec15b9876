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
  await page.load();
  // A save tells its page the news, and leads back to it.
  await page.comeBack();
  expect(ask).toHaveBeenCalledOnce();
  vi.advanceTimersByTime(1000);
  ask.mockResolvedValue('new');
  await page.comeBack();
  expect(page.reply.value).toBe('new');
  vi.advanceTimersByTime(1000);
  ask.mockRejectedValue(connectionFailed());
  await page.comeBack();
  expect([page.reply.value, page.loadError.value, ask.mock.calls.length]).toEqual(['new', '', 3]);
  page.close();
});
