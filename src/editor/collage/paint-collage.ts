import { hexToRgb } from '../../ui/look/colours.ts';
import type { CollageTemplate } from '../session/editor-config.ts';
import { type CollageCell, type CollageLayout, coverFitCellImage, isStackLayout } from './collage-layout.ts';
import { type CollageSettings, untouched } from './collage-settings.ts';

export type Pen = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;
export type Drawable = ImageBitmap | OffscreenCanvas;

/** A collage on a canvas, which the screen and the file share. */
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

export function paintCollageBackground(pen: Pen, { settings, layout, scale }: CollageDrawing): void {
  pen.fillStyle = `rgb(${hexToRgb(settings.background).join(' ')})`;
  pen.fillRect(0, 0, layout.width * scale, layout.height * scale);
}

/** How the picture lies in that cell. Stacked pictures are always whole. */
export const cellTransform = ({ template, settings }: CollageDrawing, cell: number) =>
  (isStackLayout(template) ? undefined : settings.transforms[cell]) ?? untouched;

/** `placeholder` fills a cell that has no picture. */
export function paintCollageCell(
  pen: Pen,
  drawing: CollageDrawing,
  cell: number,
  picture: Drawable | undefined,
  placeholder?: string,
): void {
  const { settings, layout, scale } = drawing;
  const place = scaledCell(layout.cells[cell]!, scale);
  const radius = Math.max(0, Math.min(settings.radius * scale, place.width / 2, place.height / 2));
  pen.save();
  pen.beginPath();
  pen.roundRect(place.left, place.top, place.width, place.height, radius);
  pen.clip();
  if (picture) {
    const { left, top, width, height } = coverFitCellImage(place, cellTransform(drawing, cell), picture);
    // A canvas forgets this whenever its size is set.
    pen.imageSmoothingQuality = 'high';
    pen.drawImage(picture, left, top, width, height);
  } else if (placeholder) {
    pen.fillStyle = placeholder;
    pen.fillRect(place.left, place.top, place.width, place.height);
  }
  pen.restore();
}
