import { WorkerCalls } from '../../platform/worker-calls.ts';
import type { PaletteFunctions, PictureColours } from './palette-worker.ts';

/** Fails for what this phone can't read as a picture. */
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

/** Has the worker's code loaded once: from then on the phone keeps it, and needs no network for it. */
export const loadReader = (): Promise<unknown> => readColours(new Blob()).catch(() => {});
