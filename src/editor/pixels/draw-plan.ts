import { decodeNear } from '../../images/pixels/decode-pixels.ts';
import { createPicture, type PictureSize } from '../../images/pixels/draw-part.ts';
import { jpegSize } from '../../images/pixels/jpeg-size.ts';
import { limitSize, longerSideOf } from '../../images/pixels/size-limit.ts';
import { paintCollageBackground, paintCollageCell } from '../collage/paint-collage.ts';
import type { Edges } from './editable-pixels.ts';
import { marksBelow, marksInCell } from './later-colours.ts';
import { applyMaskMark, isColour, type MaskMark, maskSteps } from './mask-mark.ts';
import { dropPicture, editCanvas, penOf, scaled } from './picture-canvas.ts';
import {
  type CollagePlan,
  canvasSizeOf,
  drawingOf,
  filledCells,
  type PictureFile,
  type PicturePlan,
  sizeOfPlan,
  sliceEdges,
  spreadOfPlan,
} from './picture-plan.ts';

/** Decodes a picture, turned upright, at least this long if it has the pixels. The caller closes it. */
export async function decodeFile(file: Blob, longerSide: number): Promise<ImageBitmap> {
  const stored = await jpegSize(file);
  return decodeNear(file, stored, Math.min(longerSide, stored ? longerSideOf(stored) : 0));
}

const shareOf = ({ width, height }: PictureSize, share: number): PictureSize => ({
  width: Math.max(1, Math.round(width * share)),
  height: Math.max(1, Math.round(height * share)),
});

/**
 * Draws a picture at full size for its file, or for the screen at a `share` of that. With a share, even 1,
 * the parts of a collage are drawn no larger than they show, which is much faster. `later` are solid marks on
 * pictures made from this one: blurs in it must not contain what those hide. The caller drops the canvas.
 */
export async function drawPlan(
  plan: PicturePlan,
  share?: number,
  later: readonly MaskMark[] = [],
): Promise<OffscreenCanvas> {
  switch (plan.kind) {
    case 'file':
      return drawFile(plan, share);
    case 'slice': {
      const { width, height } = sizeOfPlan(plan.parent);
      const { left, top, ...size } = sliceEdges(plan.rect, { width, height });
      const whole = { left: -left, top: -top, width, height };
      const parent = await drawPlan(plan.parent, share, marksBelow(later, size, whole));
      const piece = cutPiece(parent, plan.rect);
      dropPicture(parent);
      return piece;
    }
    case 'collage':
      return drawCollage(plan, share, later);
    case 'mask': {
      const canvas = await drawPlan(plan.base, share, [...plan.marks.filter(isColour), ...later]);
      const [picture, spread] = [editCanvas(canvas), spreadOfPlan(plan.base) * (share ?? 1)];
      for (const mark of maskSteps(plan.marks, later)) applyMaskMark(picture, mark, spread);
      return canvas;
    }
  }
}

export function cutPiece(parent: OffscreenCanvas, rect: Edges): OffscreenCanvas {
  const { left, top, ...size } = sliceEdges(rect, parent);
  const piece = createPicture(size);
  penOf(piece).drawImage(parent, -left, -top);
  return piece;
}

async function drawFile(file: PictureFile, share = 1): Promise<OffscreenCanvas> {
  const size = shareOf(file, share);
  const picture = await decodeFile(file.file, longerSideOf(size));
  try {
    return scaled(picture, size);
  } finally {
    picture.close();
  }
}

/** Draws one picture after the other, to have only one in memory. */
async function drawCollage(
  plan: CollagePlan,
  share: number | undefined,
  later: readonly MaskMark[],
): Promise<OffscreenCanvas> {
  const sizes = plan.inputs.map(sizeOfPlan);
  const drawing = drawingOf(plan, sizes, share);
  const canvas = createPicture(canvasSizeOf(drawing));
  const pen = penOf(canvas);
  pen.imageSmoothingQuality = 'high';
  paintCollageBackground(pen, drawing);
  for (const { index, input, place, whole, enlarged } of filledCells(drawing, sizes)) {
    const below = marksBelow(marksInCell(later, canvas, place), canvas, whole);
    // For a file, marks are drawn at full size: on a smaller picture, hidden pixels would mix with their
    // neighbours.
    const picture = await drawPlan(plan.inputs[input]!, share && Math.min(1, enlarged), below);
    paintCollageCell(pen, drawing, index, picture);
    dropPicture(picture);
  }
  return canvas;
}

/** The share that brings the picture down to the limit; at most 1. */
export const shareFor = (plan: PicturePlan, limit: number): number =>
  limitSize(sizeOfPlan(plan), limit).scale;
