import { cropImage } from '../../images/pixels/decode-pixels.ts';
import { WorkerCalls } from '../../platform/worker-calls.ts';
import type { Edges } from './editable-pixels.ts';
import type { MaskMark } from './mask-mark.ts';
import type { PictureFile, PicturePlan } from './picture-plan.ts';
import type { PictureFunctions } from './picture-worker.ts';
import { isSamePlan } from './same-plan.ts';
import { ScreenPicture } from './screen-picture.ts';

/** The file is no picture, or none that this phone can read. */
export class UnreadablePicture extends Error {
  override name = 'UnreadablePicture';
}

/** The picture functions of a worker. Calls run one after the other. */
export interface PictureWork {
  /** Fails with `UnreadablePicture`. `maxSide` is the size limit for saved files. */
  open(
    file: Blob,
    maxSide: number,
    previewSide: number,
  ): Promise<{ readonly file: PictureFile; readonly preview: ScreenPicture }>;
  preview(plan: PicturePlan, limit: number): Promise<ScreenPicture>;
  /** Opens the copy on which `mark` draws from now on. */
  openCopy(plan: PicturePlan, limit: number): Promise<void>;
  /** Keeps the first `keep` marks on the copy, and draws the added ones after them. */
  mark(keep: number, added: readonly MaskMark[]): Promise<ScreenPicture>;
  /** Previews of slices, each as large as that of a whole picture. */
  cut(parent: PicturePlan, rects: readonly Edges[], limit: number): Promise<ScreenPicture[]>;
  /**
   * Encodes the picture at full size. The file has another type if the browser can't write the wanted one.
   */
  encode(plan: PicturePlan, type: string, quality: number, signal?: AbortSignal): Promise<Blob>;
  /** Ends the worker and frees its memory. The next call starts another one. */
  end(): void;
}

export function startPictureWork(): PictureWork {
  const worker = new WorkerCalls<PictureFunctions>(
    () => new Worker(new URL('./picture-worker.ts', import.meta.url), { type: 'module' }),
  );
  /** The picture that the last slice was cut from. By its number the worker knows it again. */
  let whole: { readonly plan?: PicturePlan; readonly number: number } = { number: 0 };
  return {
    async open(file, ...sides) {
      const opened =
        (await worker.call('open', [file, ...sides])) ??
        (await worker.call('open', [await readAsElement(file), ...sides]));
      if (!opened) throw new UnreadablePicture();
      return { file: opened.file, preview: new ScreenPicture(opened.preview) };
    },
    preview: async (...args) => new ScreenPicture(await worker.call('preview', args)),
    openCopy: (...args) => worker.call('openCopy', args),
    mark: async (...args) => new ScreenPicture(await worker.call('mark', args)),
    cut: async (...args) => (await worker.call('cut', args)).map((piece) => new ScreenPicture(piece)),
    encode(plan, type, quality, signal) {
      const parent = plan.kind === 'slice' ? plan.parent : undefined;
      if (!isSamePlan(parent, whole.plan)) whole = { plan: parent, number: whole.number + 1 };
      return worker.call('encode', [plan, type, quality, whole.number], signal);
    },
    end: () => worker.end(),
  };
}

/** An `<img>` can read some damaged files that `createImageBitmap` refuses. */
async function readAsElement(file: Blob): Promise<Blob> {
  const element = new Image();
  element.src = URL.createObjectURL(file);
  try {
    await element.decode().catch(() => {
      throw new UnreadablePicture();
    });
    const whole = { x: 0, y: 0, w: element.naturalWidth, h: element.naturalHeight };
    return await cropImage(element, whole, 'image/png');
  } finally {
    URL.revokeObjectURL(element.src);
  }
}
