import { WorkerCalls } from '../../images/pixels/worker-calls.ts';
import type { PaletteFunctions, PictureColours } from './palette-worker.ts';
// Within the tools' own code: who has that needs no network for a first picture.
import PaletteWorker from './palette-worker.ts?worker&inline';

/** Fails for what this phone can't read as a picture. */
export async function readColours(picture: Blob, signal: AbortSignal): Promise<PictureColours> {
  const worker = new WorkerCalls<PaletteFunctions>(() => new PaletteWorker());
  try {
    return await worker.call('readColours', [picture], signal);
  } finally {
    // It may hold some hundred megabytes.
    worker.end();
  }
}
