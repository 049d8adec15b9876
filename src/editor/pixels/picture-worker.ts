import { jpegSize, uprightSize } from '../../images/pixels/jpeg-size.ts';
import { isLong, limitSize, longerSideOf, longestSide } from '../../images/pixels/size-limit.ts';
import { serveCalls } from '../../platform/serve-calls.ts';
import { cutPiece, decodeFile, drawPlan, shareFor } from './draw-plan.ts';
import type { Edges } from './editable-pixels.ts';
import { EditingCopy } from './editing-copy.ts';
import type { MaskMark } from './mask-mark.ts';
import { dropPicture, penOf, scaled } from './picture-canvas.ts';
import { isOpaquePlan, type PictureFile, type PicturePlan, sizeOfPlan } from './picture-plan.ts';
import type { DrawnPicture } from './screen-picture.ts';

// Most pixel work takes longer than a frame: in a worker it doesn't block the page.

export interface OpenedPicture {
  readonly file: PictureFile;
  readonly preview: DrawnPicture;
}

/** Some phones omit this end marker in panoramas, which galleries show all the same. */
const endOfJpeg = new Uint8Array([0xff, 0xd9]);

/** `undefined` for files that can't be read here. */
async function open(file: Blob, maxSide: number, previewSide: number): Promise<OpenedPicture | undefined> {
  let readable = file;
  // A photo that was changed since it was picked can't be read at all.
  const jpeg = await jpegSize(file).catch(() => undefined);
  const longerSide = jpeg ? longerSideOf(limitSize(jpeg, previewSide)) : previewSide;
  const picture = await decodeFile(file, longerSide)
    .catch(() => {
      readable = new Blob([file, endOfJpeg]);
      return decodeFile(readable, longerSide);
    })
    .catch(() => undefined);
  if (!picture) return undefined;
  // The decoded picture may be smaller than the one in the file.
  const whole = uprightSize(jpeg ?? picture, picture);
  const { width, height, scale } = limitSize(whole, maxSide);
  const small = scaled(picture, limitSize(whole, previewSide));
  picture.close();
  const isOpaque = jpeg !== undefined;
  const opened = { kind: 'file', file: readable, width, height, isReduced: scale < 1, isOpaque } as const;
  return { file: opened, preview: await forScreen(small, isOpaque) };
}

/** Encodes the canvas, and frees it. */
async function forScreen(canvas: OffscreenCanvas, isOpaque: boolean): Promise<DrawnPicture> {
  const { width, height } = canvas;
  const blob = await encodeForScreen(canvas, isOpaque);
  dropPicture(canvas);
  return { blob, width, height };
}

/** JPEGs are encoded three times as fast as PNGs. */
const encodeForScreen = (canvas: OffscreenCanvas, isOpaque: boolean): Promise<Blob> =>
  canvas.convertToBlob({ type: isOpaque ? 'image/jpeg' : 'image/png', quality: 0.92 });

const preview = async (plan: PicturePlan, limit: number): Promise<DrawnPicture> =>
  forScreen(await drawPlan(plan, shareFor(plan, limit)), isOpaquePlan(plan));

let copy: EditingCopy | undefined;
/** Long pictures are enlarged with two fingers, and need more pixels than fit on the screen. */
const enlargedLimit = 2048;

/** Opens the copy on which `mark` draws from now on. */
async function openCopy(plan: PicturePlan, limit: number): Promise<void> {
  copy?.drop();
  copy = undefined;
  copy = await EditingCopy.open(plan, shareFor(plan, isLong(sizeOfPlan(plan)) ? enlargedLimit : limit));
}

/** Keeps the first `keep` marks on the copy, and draws the added ones after them. */
async function mark(keep: number, added: readonly MaskMark[]): Promise<DrawnPicture> {
  const { canvas, isOpaque } = await copy!.mark(keep, added);
  return { blob: await encodeForScreen(canvas, isOpaque), width: canvas.width, height: canvas.height };
}

/** Draws the parent once for all slices, as large as the smallest slice needs it. */
async function cut(parent: PicturePlan, rects: readonly Edges[], limit: number): Promise<DrawnPicture[]> {
  const shares = rects.map((rect) => shareFor({ kind: 'slice', parent, rect }, limit));
  const whole = await drawPlan(parent, Math.max(...shares));
  const drawn = rects.map((rect) => {
    const piece = cutPiece(whole, rect);
    const small = scaled(piece, limitSize(piece, limit));
    dropPicture(piece);
    return forScreen(small, isOpaquePlan(parent));
  });
  dropPicture(whole);
  return Promise.all(drawn);
}

/** Kept from the last slice: the next one is usually cut from the same picture, and drawing that is slow. */
let whole: { readonly number: number; readonly canvas: OffscreenCanvas } | undefined;

async function drawWhole(plan: PicturePlan, number: number): Promise<OffscreenCanvas> {
  if (whole && whole.number !== number) {
    dropPicture(whole.canvas);
    whole = undefined;
  }
  if (plan.kind !== 'slice') return drawPlan(plan);
  whole ??= { number, canvas: await drawPlan(plan.parent) };
  return cutPiece(whole.canvas, plan.rect);
}

/**
 * Encodes the picture at full size, without the camera's metadata. The browser may choose another type.
 * `number` identifies the picture that a slice is cut from.
 */
async function encode(plan: PicturePlan, type: string, quality: number, number: number): Promise<Blob> {
  let canvas = await drawWhole(plan, number);
  if (type === 'image/webp' && longerSideOf(canvas) > longestSide) {
    const larger = canvas;
    canvas = scaled(larger, limitSize(larger, longestSide));
    dropPicture(larger);
  }
  if (type === 'image/jpeg') {
    // JPEG has no transparency: browsers would turn it black.
    const pen = penOf(canvas);
    pen.globalCompositeOperation = 'destination-over';
    pen.fillStyle = 'white';
    pen.fillRect(0, 0, canvas.width, canvas.height);
  }
  try {
    return await canvas.convertToBlob({ type, quality });
  } finally {
    dropPicture(canvas);
  }
}

const functions = { open, preview, openCopy, mark, cut, encode };
export type PictureFunctions = typeof functions;
serveCalls(functions);
