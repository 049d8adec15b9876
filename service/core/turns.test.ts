/*
 * Checks how one free place passes between two users.
 */
import { expect, test } from 'vitest';
import { takeTurns } from './turns.ts';

test('whoever has many calls waiting holds up nobody else', async () => {
  const inTurn = takeTurns(1);
  const served: string[] = [];
  const run = (name: string, user: number) => inTurn(async () => void served.push(name), user);
  await Promise.all([run('a1', 1), run('a2', 1), run('a3', 1), run('a4', 1), run('b1', 2), run('b2', 2)]);
  // a1 never waited, so user 1 is still first in line and a2 goes before b1.
  expect(served).toEqual(['a1', 'a2', 'b1', 'a3', 'b2', 'a4']);
});
