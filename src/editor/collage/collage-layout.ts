import type { PictureSize } from '../../images/pixels/draw-part.ts';
import type { CollageTemplate } from '../session/editor-config.ts';
import type { CellTransform, CollageSettings } from './collage-settings.ts';

/** A rectangle, in the layout's units or in pixels of a canvas. */
export interface CollageCell extends PictureSize {
  readonly left: number;
  readonly top: number;
}

export interface CollageLayout extends PictureSize {
  readonly cells: readonly CollageCell[];
}

/** The longer side of a grid, or the fixed side of a stack, in the layout's units. */
const plane = 1080;

export const isStackLayout = ({ layout }: CollageTemplate): boolean =>
  layout === 'stack_v' || layout === 'stack_h';

export function layoutCollage(
  template: CollageTemplate,
  settings: CollageSettings,
  pictures: readonly PictureSize[],
): CollageLayout {
  return isStackLayout(template) ? layoutStack(template, settings, pictures) : layoutGrid(template, settings);
}

function layoutGrid(
  { ratio: [wide, high], cells }: CollageTemplate,
  settings: CollageSettings,
): CollageLayout {
  const { margin, gap } = settings;
  const width = wide <= high ? (wide * plane) / high : plane;
  const height = wide <= high ? plane : (high * plane) / wide;
  // Each edge beside another cell gives up half of the gap.
  const along = (start: number, share: number, side: number) => {
    const inner = side - 2 * margin;
    const from = margin + start * inner + (start > 0.001 ? gap / 2 : 0);
    const to = margin + (start + share) * inner - (start + share < 0.999 ? gap / 2 : 0);
    return [from, Math.max(1, to - from)] as const;
  };
  return {
    width,
    height,
    cells: cells.map(([x, y, w, h]) => {
      const [left, cellWidth] = along(x, w, width);
      const [top, cellHeight] = along(y, h, height);
      return { left, top, width: cellWidth, height: cellHeight };
    }),
  };
}

function layoutStack(
  { layout }: CollageTemplate,
  { margin, gap, cells }: CollageSettings,
  pictures: readonly PictureSize[],
): CollageLayout {
  const isUpright = layout === 'stack_v';
  const inner = Math.max(1, plane - 2 * margin);
  let end = margin;
  const stacked = cells.flatMap((picture) => {
    const size = pictures[picture];
    if (!size) return [];
    const length = isUpright ? (inner * size.height) / size.width : (inner * size.width) / size.height;
    const start = end;
    end += length + gap;
    return isUpright
      ? { left: margin, top: start, width: inner, height: length }
      : { left: start, top: margin, width: length, height: inner };
  });
  const free = Math.max(2 * margin + 1, end - gap + margin);
  return isUpright
    ? { width: plane, height: free, cells: stacked }
    : { width: free, height: plane, cells: stacked };
}

/** Which picture a cell shows; -1 for none. */
export function collageImageIndexForCell(
  template: CollageTemplate,
  { cells }: CollageSettings,
  cell: number,
): number {
  return (isStackLayout(template) ? cells.filter((picture) => picture >= 0) : cells)[cell] ?? -1;
}

/** The first cell that holds the point, its edges included; -1 for none. */
export const collageCellAt = ({ cells }: CollageLayout, x: number, y: number): number =>
  cells.findIndex(
    ({ left, top, width, height }) => x >= left && x <= left + width && y >= top && y <= top + height,
  );

/** Where to draw the picture so that it covers the cell. What extends beyond the cell is clipped. */
export function coverFitCellImage(
  cell: CollageCell,
  { zoom, panX, panY }: CellTransform,
  picture: PictureSize,
): CollageCell {
  const scale = Math.max(cell.width / picture.width, cell.height / picture.height) * zoom;
  const [width, height] = [picture.width * scale, picture.height * scale];
  return {
    left: cell.left + ((cell.width - width) / 2) * (1 - panX),
    top: cell.top + ((cell.height - height) / 2) * (1 - panY),
    width,
    height,
  };
}

/** Limits for a file: some browsers leave larger canvases blank. */
const longestSide = 16_384;
const mostPixels = 16_777_216;

/** Pixels of the file for each unit of the layout. */
export function collageOutputScale(
  template: CollageTemplate,
  settings: CollageSettings,
  pictures: readonly PictureSize[],
  maxSide: number,
): number {
  const { width, height } = layoutCollage(template, settings, pictures);
  const longer = Math.max(width, height);
  const lengths = settings.cells.flatMap((picture) => {
    const size = pictures[picture];
    if (!size) return [];
    if (template.layout === 'stack_v') return size.width;
    return template.layout === 'stack_h' ? size.height : Math.max(size.width, size.height);
  });
  const wanted = settings.size < 1 ? Math.min(maxSide, Math.max(plane, ...lengths)) : settings.size;
  return Math.min(
    wanted / plane,
    longestSide / longer,
    Math.sqrt(mostPixels / (width * height)),
    isStackLayout(template) ? Number.POSITIVE_INFINITY : maxSide / longer,
  );
}
