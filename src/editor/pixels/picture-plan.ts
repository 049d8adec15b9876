import type { PictureSize } from '../../images/pixels/draw-part.ts';
import { roundHalfUp } from '../../images/pixels/pixel-rect.ts';
import {
  collageImageIndexForCell,
  collageOutputScale,
  coverFitCellImage,
  layoutCollage,
} from '../collage/collage-layout.ts';
import type { CollageSettings } from '../collage/collage-settings.ts';
import { type CollageDrawing, cellTransform, scaledCell } from '../collage/paint-collage.ts';
import type { CollageTemplate } from '../session/editor-config.ts';
import type { Edges } from './editable-pixels.ts';
import { isColour, type MaskMark } from './mask-mark.ts';

/** A readable file, with the size that its picture has when saved. */
export interface PictureFile extends PictureSize {
  readonly kind: 'file';
  readonly file: Blob;
  /** The picture is larger than the limit for saved files, and was reduced. */
  readonly isReduced: boolean;
  /** Its format has no transparency. */
  readonly isOpaque: boolean;
}

/** How to draw a picture, from the files to the last mark. The worker can do so at any size. */
export type PicturePlan = PictureFile | SlicePlan | CollagePlan | MaskPlan;

export interface SlicePlan {
  readonly kind: 'slice';
  readonly parent: PicturePlan;
  /** Shares of the parent's width and height. */
  readonly rect: Edges;
}

export interface CollagePlan {
  readonly kind: 'collage';
  readonly inputs: readonly PicturePlan[];
  readonly template: CollageTemplate;
  readonly settings: CollageSettings;
  readonly maxSide: number;
}

export interface MaskPlan {
  readonly kind: 'mask';
  readonly base: PicturePlan;
  readonly marks: readonly MaskMark[];
}

/** The position and size of a slice in pixels. */
export function sliceEdges([left, top, right, bottom]: Edges, { width, height }: PictureSize) {
  const [x, y] = [roundHalfUp(left * width), roundHalfUp(top * height)];
  const size = {
    width: Math.max(1, roundHalfUp(right * width) - x),
    height: Math.max(1, roundHalfUp(bottom * height) - y),
  };
  return { left: Math.min(x, width - 1), top: Math.min(y, height - 1), ...size };
}

/** `share` is relative to the collage's size in its file. */
export function drawingOf(
  { template, settings, maxSide }: CollagePlan,
  sizes: readonly PictureSize[],
  share = 1,
): CollageDrawing {
  const layout = layoutCollage(template, settings, sizes);
  const scale = collageOutputScale(template, settings, sizes, maxSide) * share;
  return { template, settings, layout, scale };
}

export const canvasSizeOf = ({ layout, scale }: CollageDrawing): PictureSize => ({
  width: Math.max(1, roundHalfUp(layout.width * scale)),
  height: Math.max(1, roundHalfUp(layout.height * scale)),
});

/**
 * The cells that have a picture: `input` is its index, `whole` its position on the canvas before cropping.
 */
export function filledCells(drawing: CollageDrawing, sizes: readonly PictureSize[]) {
  return drawing.layout.cells.flatMap((cell, index) => {
    const input = collageImageIndexForCell(drawing.template, drawing.settings, index);
    const size = sizes[input];
    if (!size) return [];
    const place = scaledCell(cell, drawing.scale);
    const whole = coverFitCellImage(place, cellTransform(drawing, index), size);
    return { index, input, place, whole, enlarged: whole.width / size.width };
  });
}

/** The picture's size when saved. */
export function sizeOfPlan(plan: PicturePlan): PictureSize {
  switch (plan.kind) {
    case 'file':
      return plan;
    case 'slice':
      return sliceEdges(plan.rect, sizeOfPlan(plan.parent));
    case 'collage':
      return canvasSizeOf(drawingOf(plan, plan.inputs.map(sizeOfPlan)));
    case 'mask':
      return sizeOfPlan(plan.base);
  }
}

/** False also when it isn't known. */
export function isOpaquePlan(plan: PicturePlan): boolean {
  if (plan.kind === 'file') return plan.isOpaque;
  return plan.kind === 'collage' || isOpaquePlan(plan.kind === 'slice' ? plan.parent : plan.base);
}

/** Whether it contains a mosaic or blur, which mix in the pixels around them. */
export function isBlended(plan: PicturePlan): boolean {
  switch (plan.kind) {
    case 'file':
      return false;
    case 'slice':
      return isBlended(plan.parent);
    case 'collage':
      return plan.inputs.some(isBlended);
    case 'mask':
      return !plan.marks.every(isColour) || isBlended(plan.base);
  }
}

/** When the browser shrinks a JPEG while decoding, up to 14 pixels mix in colours of the same block. */
const reducedSpread = 14;

/** How many pixels around its place a detail can show, as resizing mixes each pixel with its neighbours. */
export function spreadOfPlan(plan: PicturePlan): number {
  switch (plan.kind) {
    case 'file':
      return plan.isReduced ? reducedSpread : 0;
    case 'slice':
      return spreadOfPlan(plan.parent);
    case 'mask':
      return spreadOfPlan(plan.base);
    case 'collage': {
      const sizes = plan.inputs.map(sizeOfPlan);
      const spreads = filledCells(drawingOf(plan, sizes), sizes).map(
        ({ input, enlarged }) => 2 * Math.max(1, enlarged) + spreadOfPlan(plan.inputs[input]!) * enlarged,
      );
      return Math.ceil(Math.max(0, ...spreads));
    }
  }
}
