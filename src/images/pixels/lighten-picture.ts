import { WorkerCalls } from '../../platform/worker-calls.ts';
import { jpegSize } from './jpeg-size.ts';
import type { ShrinkFunctions } from './shrink-worker.ts';
import { limitSize } from './size-limit.ts';

/** In bytes: smaller ones are hardly ever a camera's original. */
export const largeFile = 1_000_000;
/** In pixels: enough for zooming in five times, and every phone's graphics can show it. */
const viewedLimit = 4096;

const worker = new WorkerCalls<ShrinkFunctions>(
  () => new Worker(new URL('./shrink-worker.ts', import.meta.url), { type: 'module' }),
);
let running = 0;

/**
 * A large picture as it is to be shown: the original of a camera would hold up the page and fill the phone's
 * memory. What cannot be made smaller stays as it is, for the browser may show it all the same.
 */
export async function lightenPicture(picture: Blob, signal: AbortSignal, limit = viewedLimit): Promise<Blob> {
  const lighter = await shrink(picture, signal, limit).catch(() => undefined);
  signal.throwIfAborted();
  return lighter ?? picture;
}

async function shrink(picture: Blob, signal: AbortSignal, limit: number): Promise<Blob | undefined> {
  const size = await jpegSize(picture);
  if (size && limitSize(size, limit).scale === 1) return undefined;
  running++;
  try {
    return await worker.call('shrink', [picture, limit], signal);
  } finally {
    // This frees some hundred megabytes.
    if (--running === 0) worker.end();
  }
}
