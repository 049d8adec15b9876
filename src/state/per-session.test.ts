/*
 * Checks when `perUser` hands out the value it holds, and when it closes that one and makes
 * another. Each value registers an undo that writes to a list, so a value closed twice or not at
 * all shows up there.
 */
import { signal } from '@preact/signals';
import { expect, test } from 'vitest';
import { Session } from '../net/session.ts';
import { onChange } from './on-change.ts';
import { perUser } from './per-session.ts';

test('what works on for a user closes once the app has left the session, whoever hears of that first', () => {
  const app = { api: { tokens: { session: new Session() } }, session: signal(1) };
  const log: string[] = [];
  const workOf = perUser(({ session }: typeof app, register) => {
    const user = session.peek();
    register(() => log.push(`${user} closed`));
    return user;
  });
  // Registered before `workOf` has made anything, so it may hear of session 2 before the
  // `onChange` inside `perUser`; then the call itself has to close the value of 1.
  onChange(app.session, () => log.push(`${workOf(app)} begun`));
  // The copy shares `api`, by which values are held, so both calls give one value.
  expect([workOf(app), workOf({ ...app })]).toEqual([1, 1]);
  onChange(app.session, () => log.push(`${workOf(app)} goes on`));
  app.session.value++;
  expect(log.toSorted()).toEqual(['1 closed', '2 begun', '2 goes on']);
  expect(workOf(app)).toBe(2);
});

test('what sends in one session alone begins anew when the same user goes on in another one', () => {
  const tokens = { session: new Session() };
  const app = { api: { tokens }, session: signal(1) };
  const closed: Session[] = [];
  const make = ({ api }: typeof app, register: (undo: () => void) => void) => {
    const { session } = api.tokens;
    register(() => closed.push(session));
    return session;
  };
  const [paymentsOf, savesOf] = [perUser(make), perUser(make, { boundToSession: true })];
  const first = tokens.session;
  expect([paymentsOf(app), savesOf(app)]).toEqual([first, first]);
  // A new password: the service has ended the old tokens before the new ones came.
  first.end();
  tokens.session = new Session();
  // `app.session` is still 1, and without `boundToSession` only that number counts.
  expect(paymentsOf(app)).toBe(first);
  expect(savesOf(app)).toBe(tokens.session);
  expect(closed).toEqual([first]);
});
