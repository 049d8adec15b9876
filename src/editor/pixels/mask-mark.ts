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
  /** The size of a mosaic block, for a picture of 1080 pixels; see `longSideScale`. */
  readonly block: number;
  /** The strength of the blur, in the same unit. */
  readonly blur: number;
  /** "#RRGGBB", for a solid mark. */
  readonly color: string;
}

/**
 * A mark that hides a part of a picture. Positions are shares of width and height, so that it fits any size.
 */
export interface MaskMark {
  readonly rect: Edges;
  /** The path of a brush; a rectangle has none. */
  readonly points?: readonly PixelPoint[];
  /** The brush's width, as a share of the picture's longer side. */
  readonly width: number;
  readonly params: MaskParams;
}

/**
 * Makes a mark from a shape drawn on a picture of this size; `undefined` when it is too thin. It covers every
 * touched pixel and one more on each side, as pixels are elsewhere when the picture has another size.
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
  /** It hides everything under it completely. Then blurs beside it must not contain what it hides either. */
  readonly isColour: boolean;
  /** The new pixels for the region. */
  paint(picture: EditablePixels, region: PixelRect, params: MaskParams): Uint8ClampedArray<ArrayBuffer>;
}

export const covers: Readonly<Record<MaskEffect, Cover>> = {
  mosaic: { isColour: false, paint: (picture, region, { block }) => mosaicFill(picture, region, block) },
  blur: { isColour: false, paint: (picture, region, { blur }) => blurFill(picture, region, blur) },
  solid: { isColour: true, paint: (_, region, { color }) => solidFill(region, color) },
};

export const isColour = ({ params }: MaskMark): boolean => covers[params.effect].isColour;

/**
 * The steps for drawing these marks. Solid marks that come after a mosaic or blur are drawn below it too: it
 * mixes in the pixels around, and would keep a trace of what they hide. `later` are solid marks on pictures
 * made from this one.
 */
export function maskSteps(marks: readonly MaskMark[], later: readonly MaskMark[] = []): readonly MaskMark[] {
  const first = marks.findIndex((mark) => !isColour(mark));
  return first < 0 ? marks : [...marks.slice(first).filter(isColour), ...later, ...marks];
}

/** `spread` widens the mark: in a resized picture, the content to hide may reach that many pixels further. */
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

/** Replaces the pixels instead of painting over them: a transparent fill would let them show through. */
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

/** Restores the pixels that the brush has not covered. */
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
