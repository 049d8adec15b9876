import type { PixelRect } from '../../images/pixels/pixel-rect.ts';
import { WorkerCalls } from '../../images/pixels/worker-calls.ts';
import type { UploadConfig } from '../upload-config.ts';
import type { CuttingFunctions } from './cutting-worker.ts';

export interface CutPicture {
  readonly name: string;
  readonly blob: Blob;
}

const worker = new WorkerCalls<CuttingFunctions>(
  () => new Worker(new URL('./cutting-worker.ts', import.meta.url), { type: 'module' }),
);
let running = 0;

/** A decoded photo takes some hundred megabytes: the worker ends with the last call. */
async function whileNeeded<Result>(call: () => Promise<Result>): Promise<Result> {
  running++;
  try {
    return await call();
  } finally {
    if (--running === 0) worker.end();
  }
}

/** What is left of the picture without its dark borders; nothing when it has none. */
export const findBlackBorder = (file: Blob): Promise<PixelRect | undefined> =>
  whileNeeded(() => worker.call('findBorder', [file]));

/** "IMG_1.JPG" gives "IMG_1.png". */
export function nameWithSuffix(name: string, suffix: string): string {
  const dot = name.lastIndexOf('.');
  return `${dot > 0 ? name.slice(0, dot) : name}.${suffix}`;
}

/**
 * A part of a picture as a file that the service takes: a PNG, which of a photo is many times the size, or a JPEG
 * where that would be too large. Nothing when both are.
 */
export function cutPicture(
  { name, blob }: CutPicture,
  rect: PixelRect,
  { maxFileBytes, imageSuffixes }: Pick<UploadConfig, 'maxFileBytes' | 'imageSuffixes'>,
): Promise<CutPicture | undefined> {
  return whileNeeded(async () => {
    for (const [suffix, type] of [
      ['png', 'image/png'],
      ['jpg', 'image/jpeg'],
    ] as const) {
      if (imageSuffixes.length > 0 && !imageSuffixes.includes(suffix)) continue;
      const part = await worker.call('cut', [blob, rect, type]);
      if (maxFileBytes <= 0 || part.size <= maxFileBytes)
        return { name: nameWithSuffix(name, suffix), blob: part };
    }
    return undefined;
  });
}
