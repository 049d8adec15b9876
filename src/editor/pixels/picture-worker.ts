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

// Nearly all that is done to pixels takes longer than a frame: here it holds up nobody.

export interface OpenedPicture {
  readonly file: PictureFile;
  readonly preview: DrawnPicture;
}

/** Some phones leave this away at the end of their panoramas, which every gallery shows all the same. */
const endOfJpeg = new Uint8Array([0xff, 0xd9]);

/** Nothing for what can't be read here. */
async function open(file: Blob, maxSide: number, previewSide: number): Promise<OpenedPicture | undefined> {
  let readable = file;
  // Of a photo that was changed since it was picked nothing can be read.
  const jpeg = await jpegSize(file).catch(() => undefined);
  const longerSide = jpeg ? longerSideOf(limitSize(jpeg, previewSide)) : previewSide;
  const picture = await decodeFile(file, longerSide)
    .catch(() => {
      readable = new Blob([file, endOfJpeg]);
      return decodeFile(readable, longerSide);
    })
    .catch(() => undefined);
  if (!picture) return undefined;
  // What was decoded may be smaller than the file's picture.
  const whole = uprightSize(jpeg ?? picture, picture);
  const { width, height, scale } = limitSize(whole, maxSide);
  const small = scaled(picture, limitSize(whole, previewSide));
  picture.close();
  const isOpaque = jpeg !== undefined;
  const opened = { kind: 'file', file: readable, width, height, isReduced: scale < 1, isOpaque } as const;
  return { file: opened, preview: await forScreen(small, isOpaque) };
}

/** Encoded and let go. */
async function forScreen(canvas: OffscreenCanvas, isOpaque: boolean): Promise<DrawnPicture> {
  const { width, height } = canvas;
  const blob = await encodeForScreen(canvas, isOpaque);
  dropPicture(canvas);
  return { blob, width, height };
}

/** A JPEG is written three times as fast. */
const encodeForScreen = (canvas: OffscreenCanvas, isOpaque: boolean): Promise<Blob> =>
  canvas.convertToBlob({ type: isOpaque ? 'image/jpeg' : 'image/png', quality: 0.92 });

const preview = async (plan: PicturePlan, limit: number): Promise<DrawnPicture> =>
  forScreen(await drawPlan(plan, shareFor(plan, limit)), isOpaquePlan(plan));

let copy: EditingCopy | undefined;
/** Two fingers enlarge a long picture, which needs more pixels for it than fit the screen. */
const enlargedLimit = 2048;

/** The picture on which marks are put from now on. */
async function openCopy(plan: PicturePlan, limit: number): Promise<void> {
  copy?.drop();
  copy = undefined;
  copy = await EditingCopy.open(plan, shareFor(plan, isLong(sizeOfPlan(plan)) ? enlargedLimit : limit));
}

/** Of the marks on the copy only the first ones stay, and others follow them. */
async function mark(keep: number, added: readonly MaskMark[]): Promise<DrawnPicture> {
  const { canvas, isOpaque } = await copy!.mark(keep, added);
  return { blob: await encodeForScreen(canvas, isOpaque), width: canvas.width, height: canvas.height };
}

/** Pieces of a picture, which is drawn but once for all of them, and as large as the smallest one needs it. */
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

/** What the last piece was cut from. The next one mostly comes from it too, and drawing it takes longest. */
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
 * The whole picture as a file, without anything that the camera wrote. Its type says whether it could be had.
 * `number`: of the picture that a piece is cut from.
 */
async function encode(plan: PicturePlan, type: string, quality: number, number: number): Promise<Blob> {
  let canvas = await drawWhole(plan, number);
  if (type === 'image/webp' && longerSideOf(canvas) > longestSide) {
    const larger = canvas;
    canvas = scaled(larger, limitSize(larger, longestSide));
    dropPicture(larger);
  }
  if (type === 'image/jpeg') {
    // It knows no transparency, and browsers turn that black.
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
