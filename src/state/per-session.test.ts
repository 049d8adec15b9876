import { signal } from '@preact/signals';
import { expect, test } from 'vitest';
import { onChange } from './on-change.ts';
import { perUser } from './per-session.ts';

test('what works on for a user closes once the app has left the session, whoever hears of that first', () => {
  const app = { api: {}, session: signal(1) };
  const log: string[] = [];
  const workOf = perUser(({ session }: typeof app, register) => {
    const user = session.peek();
    register(() => log.push(`${user} closed`));
    return user;
  });
  onChange(app.session, () => log.push(`${workOf(app)} begun`));
  expect([workOf(app), workOf({ ...app })]).toEqual([1, 1]);
  onChange(app.session, () => log.push(`${workOf(app)} goes on`));
  app.session.value++;
  expect(log.toSorted()).toEqual(['1 closed', '2 begun', '2 goes on']);
  expect(workOf(app)).toBe(2);
});
