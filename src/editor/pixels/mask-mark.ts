import type { PictureSize } from '../../images/pixels/draw-part.ts';
import type { PixelRect } from '../../images/pixels/pixel-rect.ts';
import { hexToRgb } from '../../ui/look/colours.ts';
import { blurFill } from './blur-fill.ts';
import { type BrushStroke, brushCoverage, type PixelPoint, strokeBounds } from './brush-coverage.ts';
import { type Edges, type EditablePixels, pixelRegionOf } from './editable-pixels.ts';
import { mosaicFill } from './mosaic-fill.ts';

export type MaskEffect = 'mosaic' | 'blur' | 'solid';

export interface MaskParams {
  readonly effect: MaskEffect;
  /** Of the mosaic, in pixels of a picture whose longer side has 1080, or in a long one twice the shorter side. */
  readonly block: number;
  /** In the same measure. */
  readonly blur: number;
  /** "#RRGGBB", for a solid mark. */
  readonly color: string;
}

/** What hides a part of a picture, at any size of it: places are shares of its width and height. */
export interface MaskMark {
  readonly rect: Edges;
  /** The path of a brush; a rectangle has none. */
  readonly points?: readonly PixelPoint[];
  /** Of the brush, as a share of the picture's longer side. */
  readonly width: number;
  readonly params: MaskParams;
}

/**
 * A mark drawn on a picture of this size; nothing when it is too thin. It takes in all pixels that it touches and
 * one more on each side: the same picture at another size has its pixels elsewhere, and none may stay bare there.
 */
export function maskMarkOf(
  shape: Edges | BrushStroke,
  params: MaskParams,
  size: PictureSize,
): MaskMark | undefined {
  const stroke = 'points' in shape ? shape : undefined;
  const region = pixelRegionOf(stroke ? strokeBounds(stroke) : (shape as Edges), size);
  if (!region) return undefined;
  const { x, y, w, h } = region;
  const { width, height } = size;
  const rect = [(x - 1) / width, (y - 1) / height, (x + w + 1) / width, (y + h + 1) / height] as const;
  if (!stroke) return { rect, width: 0, params };
  const points = stroke.points.map(([left, top]) => [left / width, top / height] as const);
  return { rect, points, width: (stroke.width + 2) / Math.max(width, height), params };
}

interface Cover {
  /** It looks the same whatever lies under it; then a blur beside it may hold no trace of that either. */
  readonly isColour: boolean;
  /** What takes the place of the region's pixels. */
  paint(picture: EditablePixels, region: PixelRect, params: MaskParams): Uint8ClampedArray<ArrayBuffer>;
}

export const covers: Readonly<Record<MaskEffect, Cover>> = {
  mosaic: { isColour: false, paint: (picture, region, { block }) => mosaicFill(picture, region, block) },
  blur: { isColour: false, paint: (picture, region, { blur }) => blurFill(picture, region, blur) },
  solid: { isColour: true, paint: (_, region, { color }) => solidFill(region, color) },
};

export const isColour = ({ params }: MaskMark): boolean => covers[params.effect].isColour;

/**
 * What is done for these marks, in order. The colours that are put on after a mosaic or a blur are laid under them
 * too: those take in what is around them, and would keep a trace of what a colour hides later. `later`: colours that
 * are put on what is made of the picture.
 */
export function maskSteps(marks: readonly MaskMark[], later: readonly MaskMark[] = []): readonly MaskMark[] {
  const first = marks.findIndex((mark) => !isColour(mark));
  return first < 0 ? marks : [...marks.slice(first).filter(isColour), ...later, ...marks];
}

/** `spread`: how many pixels further what is under the mark may show, as in a picture that was made smaller. */
export function applyMaskMark(picture: EditablePixels, mark: MaskMark, spread = 0): void {
  const { width, height } = picture;
  const stroke = mark.points && {
    points: mark.points.map(([x, y]) => [x * width, y * height] as const),
    width: mark.width * Math.max(width, height) + 2 * spread,
  };
  const [left, top, right, bottom] = mark.rect;
  const edges: Edges = stroke
    ? strokeBounds(stroke)
    : [left * width - spread, top * height - spread, right * width + spread, bottom * height + spread];
  const region = pixelRegionOf(edges, picture, 1);
  if (region) compositeMaskFill(picture, region, mark.params, stroke);
}

/** The fill takes the place of what is there, transparent or not; laid over it, it would let it show through. */
export function compositeMaskFill(
  picture: EditablePixels,
  region: PixelRect,
  params: MaskParams,
  stroke?: BrushStroke,
): void {
  const fill = covers[params.effect].paint(picture, region, params);
  if (stroke) keepBeside(fill, brushCoverage(region, stroke), picture.read(region).bytes);
  picture.write(region, { width: region.w, height: region.h, bytes: fill });
}

function solidFill({ w, h }: PixelRect, color: string): Uint8ClampedArray<ArrayBuffer> {
  const fill = new Uint8ClampedArray(w * h * 4);
  const [red, green, blue] = hexToRgb(color);
  for (let at = 0; at < fill.length; at += 4) {
    fill[at] = red;
    fill[at + 1] = green;
    fill[at + 2] = blue;
    fill[at + 3] = 255;
  }
  return fill;
}

/** Puts back what the brush has not covered. */
function keepBeside(fill: Uint8ClampedArray, weights: Float32Array, old: Uint8ClampedArray): void {
  for (const [pixel, weight] of weights.entries()) {
    if (weight === 1) continue;
    const at = pixel * 4;
    const [ours, theirs] = [fill[at + 3]! * weight, old[at + 3]! * (1 - weight)];
    const alpha = ours + theirs;
    for (let channel = at; channel < at + 3; channel++) {
      fill[channel] = alpha > 0 ? (fill[channel]! * ours + old[channel]! * theirs) / alpha : 0;
    }
    fill[at + 3] = alpha;
  }
}
