/*
 * Works out how strongly a brush stroke covers each pixel. A caller takes the stroke's bounds,
 * clips them to a region of the picture and then asks for the weights of that region, one per
 * pixel, row by row. Masks blend with them: 0 keeps the old pixel, 1 replaces it.
 */
import type { PixelRect } from '../../images/pixels/pixel-rect.ts';
import type { Edges } from './editable-pixels.ts';

export type PixelPoint = readonly [x: number, y: number];

/** A path that a finger drew, in pixels. */
export interface BrushStroke {
  readonly points: readonly PixelPoint[];
  readonly width: number;
}

/** The rectangle that holds the whole stroke, its soft edge included. */
export function strokeBounds({ points, width }: BrushStroke): Edges {
  const edges: [number, number, number, number] = [
    Number.POSITIVE_INFINITY,
    Number.POSITIVE_INFINITY,
    Number.NEGATIVE_INFINITY,
    Number.NEGATIVE_INFINITY,
  ];
  const reach = width / 2 + 2;
  for (const [x, y] of points) {
    edges[0] = Math.min(edges[0], x - reach);
    edges[1] = Math.min(edges[1], y - reach);
    edges[2] = Math.max(edges[2], x + reach);
    edges[3] = Math.max(edges[3], y + reach);
  }
  return edges;
}

/** How much of each pixel of the region the stroke covers, 0 to 1. */
export function brushCoverage(region: PixelRect, { points, width }: BrushStroke): Float32Array {
  const weights = new Float32Array(region.w * region.h);
  const radius = width / 2;
  // Squared like `distance`, so that only the soft edge needs a root. With a width of 10 the
  // limits are 4.5² and 5.5², and a pixel centre 5 away gets 0.5.
  const inner = Math.max(0, radius - 0.5) ** 2;
  const outer = (radius + 0.5) ** 2;
  const [first] = points;
  // A single point is a dot.
  const path = first && points.length === 1 ? [first, [first[0] + 0.01, first[1]] as const] : points;
  for (let end = 1; end < path.length; end++) {
    const [[ax, ay], [bx, by]] = [path[end - 1]!, path[end]!];
    const [dx, dy] = [bx - ax, by - ay];
    const length = dx * dx + dy * dy;
    const from = Math.max(0, Math.floor(Math.min(ax, bx) - radius - 1) - region.x);
    const to = Math.min(region.w, Math.ceil(Math.max(ax, bx) + radius + 1) - region.x);
    const last = Math.min(region.h, Math.ceil(Math.max(ay, by) + radius + 1) - region.y);
    for (let row = Math.max(0, Math.floor(Math.min(ay, by) - radius - 1) - region.y); row < last; row++) {
      const y = row + region.y + 0.5 - ay;
      for (let column = from, at = row * region.w + from; column < to; column++, at++) {
        if (weights[at] === 1) continue;
        const x = column + region.x + 0.5 - ax;
        // The nearest place on the segment, 0 at its start and 1 at its end; the clamping makes
        // round ends. `length` is already squared, and 0 for two equal points.
        const along = length === 0 ? 0 : Math.max(0, Math.min(1, (x * dx + y * dy) / length));
        const distance = (x - along * dx) ** 2 + (y - along * dy) ** 2;
        if (distance >= outer) continue;
        const weight = distance <= inner ? 1 : Math.min(1, radius + 0.5 - Math.sqrt(distance));
        // Segments overlap at their joints. The larger weight counts, as a sum would harden the
        // soft edge there.
        if (weight > weights[at]!) weights[at] = weight;
      }
    }
  }
  return weights;
}
