import type { PictureSize } from '../../images/pixels/draw-part.ts';
import type { PixelRect } from '../../images/pixels/pixel-rect.ts';
import { WorkerCalls } from '../../platform/worker-calls.ts';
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

/** A decoded photo takes some hundred megabytes, so the worker is ended after the last call. */
async function whileNeeded<Result>(call: () => Promise<Result>): Promise<Result> {
  running++;
  try {
    return await call();
  } finally {
    if (--running === 0) worker.end();
  }
}

/** The part of the picture inside its dark borders; `undefined` when it has none. */
export const findBlackBorder = (file: Blob): Promise<PixelRect | undefined> =>
  whileNeeded(() => worker.call('findBorder', [file]));

/** "IMG_1.JPG" gives "IMG_1.png". */
export function nameWithSuffix(name: string, suffix: string): string {
  const dot = name.lastIndexOf('.');
  return `${dot > 0 ? name.slice(0, dot) : name}.${suffix}`;
}

type UploadLimits = Pick<UploadConfig, 'maxFileBytes' | 'imageSuffixes'>;

/**
 * Encodes a picture in a format and size that the service accepts: as a PNG or, where that is too large, as a
 * JPEG. `undefined` when both are too large.
 */
export async function encodeForUpload(
  { maxFileBytes, imageSuffixes }: UploadLimits,
  encode: (type: string) => Promise<Blob>,
): Promise<{ readonly suffix: string; readonly blob: Blob } | undefined> {
  for (const [suffix, type] of [
    ['png', 'image/png'],
    ['jpg', 'image/jpeg'],
  ] as const) {
    if (imageSuffixes.length > 0 && !imageSuffixes.includes(suffix)) continue;
    const blob = await encode(type);
    if (maxFileBytes <= 0 || blob.size <= maxFileBytes) return { suffix, blob };
  }
  return undefined;
}

/** The picture's size, turned upright. Fails for files that are no picture. */
export const sizeOfPicture = (file: Blob): Promise<PictureSize> =>
  whileNeeded(() => worker.call('sizeOf', [file]));

/**
 * Cuts out a part of a picture, as a file that the service accepts; `undefined` when it would be too large.
 */
export function cutPicture(
  { name, blob }: CutPicture,
  rect: PixelRect,
  limits: UploadLimits,
): Promise<CutPicture | undefined> {
  return whileNeeded(async () => {
    const part = await encodeForUpload(limits, (type) => worker.call('cut', [blob, rect, type]));
    return part && { name: nameWithSuffix(name, part.suffix), blob: part.blob };
  });
}
