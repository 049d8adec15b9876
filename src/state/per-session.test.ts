import { signal } from '@preact/signals';
import { expect, test } from 'vitest';
import { perUser } from './per-session.ts';

test('what works on for a user is the same until the app has left the session, and then closes once', () => {
  const app = { api: {}, session: signal(1) };
  const log: string[] = [];
  const workOf = perUser(({ session }: typeof app, register) => {
    const user = session.peek();
    register(() => log.push(`${user} closed`));
    return user;
  });
  expect([workOf(app), workOf({ ...app })]).toEqual([1, 1]);
  app.session.value++;
  expect([workOf(app), log]).toEqual([2, ['1 closed']]);
  app.session.value++;
  expect([workOf(app), log]).toEqual([3, ['1 closed', '2 closed']]);
});
