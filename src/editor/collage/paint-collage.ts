import { opaqueColour } from '../../ui/look/colours.ts';
import type { CollageTemplate } from '../session/editor-config.ts';
import { type CollageCell, type CollageLayout, coverFitCellImage, isStackLayout } from './collage-layout.ts';
import { type CollageSettings, untouched } from './collage-settings.ts';

/** What is needed to draw a collage on a canvas. */
export interface CollageDrawing {
  readonly template: CollageTemplate;
  readonly settings: CollageSettings;
  readonly layout: CollageLayout;
  /** Pixels of the canvas for each unit of the layout. */
  readonly scale: number;
}

export const scaledCell = ({ left, top, width, height }: CollageCell, scale: number): CollageCell => ({
  left: left * scale,
  top: top * scale,
  width: width * scale,
  height: height * scale,
});

export function paintCollageBackground(
  pen: OffscreenCanvasRenderingContext2D,
  { settings, layout, scale }: CollageDrawing,
): void {
  pen.fillStyle = opaqueColour(settings.background);
  // Rounded up like the canvas: otherwise its last row would be partly transparent.
  pen.fillRect(0, 0, Math.ceil(layout.width * scale), Math.ceil(layout.height * scale));
}

/** How the picture lies in that cell. Stacked pictures are always whole. */
export const cellTransform = ({ template, settings }: CollageDrawing, cell: number) =>
  (isStackLayout(template) ? undefined : settings.transforms[cell]) ?? untouched;

/** The radius is at most half of the cell's shorter side. */
export const cellRadius = ({ width, height }: CollageCell, radius: number): number =>
  Math.max(0, Math.min(radius, width / 2, height / 2));

export function paintCollageCell(
  pen: OffscreenCanvasRenderingContext2D,
  drawing: CollageDrawing,
  cell: number,
  picture: OffscreenCanvas,
): void {
  const { settings, layout, scale } = drawing;
  const place = scaledCell(layout.cells[cell]!, scale);
  pen.save();
  pen.beginPath();
  pen.roundRect(place.left, place.top, place.width, place.height, cellRadius(place, settings.radius * scale));
  pen.clip();
  const { left, top, width, height } = coverFitCellImage(place, cellTransform(drawing, cell), picture);
  pen.drawImage(picture, left, top, width, height);
  pen.restore();
}
