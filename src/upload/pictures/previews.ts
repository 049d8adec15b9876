import type { ShrinkFunctions } from '../../images/pixels/shrink-worker.ts';
import { WorkerCalls } from '../../platform/worker-calls.ts';

/** Only two, as each needs some hundred megabytes for a decoded photo. */
const workers = Array.from({ length: 2 }, () => ({
  calls: new WorkerCalls<ShrinkFunctions>(
    () => new Worker(new URL('../../images/pixels/shrink-worker.ts', import.meta.url), { type: 'module' }),
  ),
  waiting: 0,
}));

/**
 * A smaller copy of a photo, turned upright, whose longer side is at most `limit`. Fails when this phone
 * can't read the file, or when it is damaged.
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
