/*
 * Checks the order and the memory use of `OrderedDatabase` with a fake database, so no real
 * storage is opened. The first test holds actions open to see which run together; the second
 * measures buffers after garbage collection.
 */
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { expect, test } from 'vitest';
import { OrderedDatabase } from './indexed-db.ts';

/** A `slow` action ends when the test calls its function in `begun`. */
function openFake() {
  const database = { addEventListener() {}, removeEventListener() {}, close() {} };
  const ordered = new OrderedDatabase(async () => ({ database: database as unknown as IDBDatabase }));
  const begun = new Map<string, () => void>();
  // The name is entered only when the action starts, so the keys of `begun` show what runs now.
  const slow = (name: string) => () => new Promise<void>((resolve) => void begun.set(name, resolve));
  return { ordered, begun, slow };
}

test('reads run at once, between the changes before and after them', async () => {
  const { ordered, begun, slow } = openFake();
  const order = [
    ordered.inTurn(slow('write')),
    ordered.reading(slow('read')),
    ordered.reading(slow('other read')),
    ordered.inTurn(slow('deletion')),
    ordered.reading(slow('late read')),
  ];
  // Names are sorted within a step, as the poll sorts them too.
  const steps = [['write'], ['other read', 'read'], ['deletion'], ['late read']];
  for (const names of steps) {
    await expect.poll(() => [...begun.keys()].sort()).toEqual(names);
    for (const end of begun.values()) end();
    begun.clear();
  }
  await Promise.all(order);
});

test('what was read takes no memory after that', async () => {
  const { ordered } = openFake();
  setFlagsFromString('--expose-gc');
  const memory = () => {
    // The flag is set after the start, so only a new context has `gc`.
    runInNewContext('gc')();
    return process.memoryUsage().arrayBuffers;
  };
  const before = memory();
  // Kept results would add up to 200 MB, twice the limit below.
  for (let read = 0; read < 200; read++) await ordered.reading(async () => new Uint8Array(1_000_000));
  // Freed buffers may take a moment to be given back.
  await expect.poll(() => memory() - before).toBeLessThan(100_000_000);
});
