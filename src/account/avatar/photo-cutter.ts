import { WorkerCalls } from '../../platform/worker-calls.ts';
import type { PhotoSquare } from './crop-geometry.ts';
import type { PhotoFunctions, PhotoPreview } from './photo-worker.ts';

/** Decodes one picked photo and cuts an avatar out of it. */
export interface PhotoCutter {
  /** Fails when the file is no picture that this phone can read. */
  open(): Promise<PhotoPreview>;
  /** A PNG of 512 × 512 pixels, on white. */
  cut(square: PhotoSquare): Promise<Blob>;
  close(): void;
}

export function createPhotoCutter(photo: Blob): PhotoCutter {
  const worker = new WorkerCalls<PhotoFunctions>(
    () => new Worker(new URL('./photo-worker.ts', import.meta.url), { type: 'module' }),
  );
  return {
    open: () => worker.call('open', [photo]),
    cut: (square) => worker.call('cut', [square]),
    close: () => worker.end(),
  };
}
