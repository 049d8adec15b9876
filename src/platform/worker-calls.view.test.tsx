/*
 * Starts real workers from blob addresses to check that a call's error tells code that couldn't be
 * loaded from code that threw.
 */
import { expect, test } from 'vitest';
import { WorkerCalls, WorkerNotLoaded } from './worker-calls.ts';

// The failed import raises a plain event, the throw an `ErrorEvent`: `WorkerCalls` goes by that
// difference.
test.each([
  ['can not be loaded', 'import "http://127.0.0.1:1/part.js";', true],
  ['breaks off', 'onmessage = () => { throw new Error("no memory"); };', false],
])('a worker whose code %s', async (_, code, isNotLoaded) => {
  const address = URL.createObjectURL(new Blob([code], { type: 'text/javascript' }));
  const worker = new WorkerCalls<{ work(): void }>(() => new Worker(address, { type: 'module' }));
  const error = await worker.call('work', []).catch((reason: unknown) => reason);
  expect(error).toBeInstanceOf(Error);
  expect(error instanceof WorkerNotLoaded).toBe(isNotLoaded);
});
