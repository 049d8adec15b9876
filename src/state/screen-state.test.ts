/*
 * Checks that `run` returns false, without an error text, when closing the page ends its action.
 */
import { expect, test } from 'vitest';
import { ScreenState } from './screen-state.ts';

class Page extends ScreenState {
  /** Waits for something that ends with the page. */
  wait(): Promise<boolean> {
    // Rejects with the signal's own reason, because `run` recognises the closing by that very
    // object.
    return this.run(
      () => new Promise((_, fail) => this.closed.addEventListener('abort', () => fail(this.closed.reason))),
    );
  }
}

test('an action that ends because its page closes is no failure', async () => {
  const page = new Page();
  const waiting = page.wait();
  page.close();
  expect([await waiting, page.errorText.value, page.busy.value]).toEqual([false, '', false]);
});
