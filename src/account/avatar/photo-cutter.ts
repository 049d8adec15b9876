import type { PhotoSquare } from './crop-geometry.ts';
import type { PhotoAnswer, PhotoPreview, PhotoTask } from './photo-worker.ts';

/** Decodes one picked photo and cuts an avatar out of it. */
export interface PhotoCutter {
  /** Fails when the file is no picture that this phone can read. */
  open(): Promise<PhotoPreview>;
  /** A PNG of 512 × 512 pixels, on white. */
  cut(square: PhotoSquare): Promise<Blob>;
  close(): void;
}

export function createPhotoCutter(photo: Blob): PhotoCutter {
  const worker = new Worker(new URL('./photo-worker.ts', import.meta.url), { type: 'module' });
  /** One task at a time: the sheet opens the photo before it can save. */
  const ask = (task: PhotoTask) =>
    new Promise<PhotoAnswer>((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<PhotoAnswer>) => resolve(data);
      worker.onerror = () => reject(new Error('The photo worker did not start.'));
      worker.postMessage(task);
    });
  return {
    async open() {
      const answer = await ask({ photo });
      if ('preview' in answer) return answer.preview;
      throw new Error('failure' in answer ? answer.failure : 'No preview came.');
    },
    async cut(square) {
      const answer = await ask({ square });
      if ('avatar' in answer) return answer.avatar;
      throw new Error('failure' in answer ? answer.failure : 'No avatar came.');
    },
    close: () => worker.terminate(),
  };
}
