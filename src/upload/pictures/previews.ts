import type { ShrinkFunctions } from '../../images/pixels/shrink-worker.ts';
import { WorkerCalls } from '../../platform/worker-calls.ts';

/** Each holds a whole photo while it works: some hundred megabytes. */
const workers = Array.from({ length: 2 }, () => ({
  calls: new WorkerCalls<ShrinkFunctions>(
    () => new Worker(new URL('../../images/pixels/shrink-worker.ts', import.meta.url), { type: 'module' }),
  ),
  waiting: 0,
}));

/**
 * A small copy of a picked picture, as large as the limit allows, turned the way it was taken. Fails when this phone
 * can't read the file, or when a part of it is missing.
 */
export async function makePreview(file: Blob, limit: number, signal?: AbortSignal): Promise<Blob> {
  const worker = workers[0]!.waiting <= workers[1]!.waiting ? workers[0]! : workers[1]!;
  worker.waiting++;
  try {
    return (await worker.calls.call('shrink', [file, limit], signal)) ?? file;
  } finally {
    if (--worker.waiting === 0) worker.calls.end();
  }
}
