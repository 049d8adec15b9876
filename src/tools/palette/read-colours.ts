import { WorkerCalls } from '../../platform/worker-calls.ts';
import type { PaletteFunctions, PictureColours } from './palette-worker.ts';

/** Rejects when the file is no picture that this phone can read. */
export async function readColours(picture: Blob, signal?: AbortSignal): Promise<PictureColours> {
  const worker = new WorkerCalls<PaletteFunctions>(
    () => new Worker(new URL('./palette-worker.ts', import.meta.url), { type: 'module' }),
  );
  try {
    return await worker.call('readColours', [picture], signal);
  } finally {
    // The worker may hold some hundred megabytes.
    worker.end();
  }
}

/** Loads the worker's code, which the phone then caches: from then on the palette works offline. */
export const loadReader = (): Promise<unknown> => readColours(new Blob()).catch(() => {});
