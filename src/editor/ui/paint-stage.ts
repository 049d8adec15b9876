/*
 * Paints the stage in two parts: the picture or collage itself, and the lines, marks and frames on
 * top, which change far more often during a gesture. Both read signals through `value`, so a
 * caller that paints inside a signal effect is called again when one of them changes. Slice lines
 * and finished marks are fractions of the picture and are multiplied by its size here, while the
 * points of a running gesture are used as they are.
 */
import type { PictureSize } from '../../images/pixels/draw-part.ts';
import type { Point } from '../../ui/touch/follow-grips.ts';
import { isStackLayout } from '../collage/collage-layout.ts';
import { paintCollageBackground, paintCollageCell, scaledCell } from '../collage/paint-collage.ts';
import type { MaskMark } from '../pixels/mask-mark.ts';
import type { ImageEditorState } from './image-editor-state.ts';
import { type SliceLines, slicePieces } from './slice-lines.ts';

// Everything is painted in the canvas's own pixels of the layout; the caller has set the scale of the screen.

type Pen = CanvasRenderingContext2D;

const accent = '#7349d8';
const accentFill = 'rgb(115 73 216 / 18%)';
const pink = '#c2366a';
const markFill = 'rgb(194 54 106 / 15%)';
const brushFill = 'rgb(194 54 106 / 45%)';
const emptyCell = 'rgb(28 24 35 / 8%)';
const numberDisc = 'rgb(28 24 35 / 75%)';

/** What changes only with the picture or the collage. */
export function paintPicture(pen: Pen, editor: ImageEditorState, { width, height }: PictureSize): void {
  // Resizing a canvas resets its context, so this is set at every painting and not once.
  pen.imageSmoothingQuality = 'high';
  if (editor.panel.value !== 'collage') {
    const picture = editor.picture.value;
    if (picture) pen.drawImage(picture, 0, 0, width, height);
    return;
  }
  const { collage, gestures } = editor;
  const layout = collage.layout.value;
  if (!layout) return;
  const [template, settings] = [collage.template.value, collage.settings.value];
  const drawing = { template, settings, layout, scale: gestures.collageScale };
  paintCollageBackground(pen, drawing);
  // The keys are the cell numbers. A cell whose picture or preview isn't there yet is painted with
  // `undefined` and the colour for empty cells.
  for (const cell of layout.cells.keys()) {
    paintCollageCell(pen, drawing, cell, collage.imageInCell(cell)?.preview.value?.picture, emptyCell);
  }
}

/** What follows the finger. */
export function paintOverlay(pen: Pen, editor: ImageEditorState, size: PictureSize): void {
  switch (editor.panel.value) {
    case 'collage':
      paintCollageMarks(pen, editor);
      return;
    case 'slice':
      if (editor.picture.value) paintSliceLines(pen, editor.slice.lines.value, size);
      return;
    case 'mask':
      // Finished marks stay visible until the picture that contains them arrives; the one under
      // the finger is painted over them.
      for (const mark of editor.stage.pendingMarks.value) paintPendingMark(pen, mark, size);
      paintMarkBeingDrawn(pen, editor);
  }
}

function paintCollageMarks(pen: Pen, { collage, gestures }: ImageEditorState): void {
  const layout = collage.layout.value;
  const scale = gestures.collageScale;
  // Gives `undefined` when there is no layout or no cell with this number, so the callers below
  // only check the result.
  const cellAt = (index: number) => {
    const cell = layout?.cells[index];
    return cell && scaledCell(cell, scale);
  };
  // A stack layout gets no frame around a selected cell.
  const selected = isStackLayout(collage.template.value)
    ? undefined
    : cellAt(collage.arrangement.value.selectedCell);
  // Holds for the frame and for the dashed target below. A line lies half on each side of its
  // path, so the path is moved in by 1.5: for a cell from 100 to 300 it runs from 101.5 to 298.5,
  // and the line stays inside the cell.
  pen.lineWidth = 3;
  if (selected) {
    pen.strokeStyle = accent;
    pen.strokeRect(selected.left + 1.5, selected.top + 1.5, selected.width - 3, selected.height - 3);
  }
  const gesture = gestures.active.value;
  // A finger that hasn't moved yet may be just a tap, so nothing is tinted before.
  if (gesture?.mode !== 'swap' || !gesture.moved) return;
  const from = cellAt(gesture.cell);
  pen.fillStyle = accentFill;
  if (from) pen.fillRect(from.left, from.top, from.width, from.height);
  const target = gestures.cellAt(gesture.current);
  // Over its own cell the picture has nothing to swap with, so no target is framed.
  const to = target === gesture.cell ? undefined : cellAt(target);
  if (to) strokeDashed(pen, pink, [8, 6], rectAt(to.left + 1.5, to.top + 1.5, to.width - 3, to.height - 3));
}

/** Four lines, each of which begins its dashes anew. */
function rectAt(x: number, y: number, width: number, height: number): readonly (readonly [Point, Point])[] {
  const corners = [
    { x, y },
    { x: x + width, y },
    { x: x + width, y: y + height },
    { x, y: y + height },
  ];
  // The remainder joins the last corner to the first: 3 + 1 gives 0, which closes the rectangle.
  return corners.map((corner, index) => [corner, corners[(index + 1) % 4]!]);
}

function strokeDashed(
  pen: Pen,
  colour: string,
  dashes: readonly [dash: number, gap: number],
  lines: readonly (readonly [Point, Point])[],
): void {
  pen.strokeStyle = colour;
  pen.setLineDash([...dashes]);
  for (const [from, to] of lines) strokeLine(pen, from, to);
  // The pen keeps its dashes, so without this the next plain stroke, such as the circle on a slice
  // line, would be dashed too.
  pen.setLineDash([]);
}

function strokeLine(pen: Pen, from: Point, to: Point): void {
  pen.beginPath();
  pen.moveTo(from.x, from.y);
  pen.lineTo(to.x, to.y);
  pen.stroke();
}

function paintSliceLines(pen: Pen, lines: SliceLines, { width, height }: PictureSize): void {
  // Lines are fractions: 0.25 on a picture 800 high is painted at y = 200, across the full width.
  const cuts = [
    ...lines.h.map(
      (line) =>
        [
          { x: 0, y: line * height },
          { x: width, y: line * height },
        ] as const,
    ),
    ...lines.v.map(
      (line) =>
        [
          { x: line * width, y: 0 },
          { x: line * width, y: height },
        ] as const,
    ),
  ];
  // The white line is wider than the pink one above it and fills its gaps, so a cut can be seen on
  // dark and on pink pictures alike.
  for (const [from, to] of cuts) {
    pen.lineWidth = 4;
    pen.strokeStyle = 'rgb(255 255 255 / 95%)';
    strokeLine(pen, from, to);
    pen.lineWidth = 2;
    strokeDashed(pen, pink, [10, 6], [[from, to]]);
    pen.beginPath();
    pen.arc((from.x + to.x) / 2, (from.y + to.y) / 2, 8, 0, 2 * Math.PI);
    pen.fillStyle = 'white';
    pen.fill();
    // Outlines the handle with the pink and the width of 2 that are still set from the dashed
    // line.
    pen.stroke();
  }
  pen.textAlign = 'center';
  pen.textBaseline = 'middle';
  // A canvas font needs a family of its own, so the one the page gives the canvas is taken over.
  pen.font = `800 13px ${getComputedStyle(pen.canvas).fontFamily}`;
  for (const [index, [left, top, right, bottom]] of slicePieces(lines).entries()) {
    // The middle of the piece: from 0 to 0.5 of a width of 600 gives x = 150. The numbers follow
    // the order of `slicePieces`.
    const [x, y] = [((left + right) / 2) * width, ((top + bottom) / 2) * height];
    pen.beginPath();
    pen.arc(x, y, 13, 0, 2 * Math.PI);
    pen.fillStyle = numberDisc;
    pen.fill();
    pen.fillStyle = 'white';
    pen.fillText(String(index + 1), x, y);
  }
}

/** Set already; the picture with it is on its way. */
function paintPendingMark(pen: Pen, { rect, points, width: brush }: MaskMark, size: PictureSize): void {
  const { width, height } = size;
  // Only brush marks have points; any other mark is painted as its rectangle.
  if (points) {
    const path = points.map(([x, y]) => ({ x: x * width, y: y * height }));
    // The brush width is a fraction of the longer side: 0.05 on 800 × 600 gives 40 pixels, in both
    // directions.
    strokeBrush(pen, path, brush * Math.max(width, height));
    return;
  }
  const [left, top, right, bottom] = rect;
  pen.fillStyle = brushFill;
  pen.fillRect(left * width, top * height, (right - left) * width, (bottom - top) * height);
}

function paintMarkBeingDrawn(pen: Pen, { gestures }: ImageEditorState): void {
  const gesture = gestures.active.value;
  if (gesture?.mode === 'brush') strokeBrush(pen, gesture.points, gestures.brushWidth);
  if (gesture?.mode !== 'rect') return;
  const { start, current } = gesture;
  // The finger may go up or left from where it began: from x = 300 to 120 the rectangle starts at
  // 120 and is 180 wide.
  const [x, y] = [Math.min(start.x, current.x), Math.min(start.y, current.y)];
  const [width, height] = [Math.abs(start.x - current.x), Math.abs(start.y - current.y)];
  pen.fillStyle = markFill;
  pen.fillRect(x, y, width, height);
  pen.lineWidth = 2;
  strokeDashed(pen, pink, [6, 4], rectAt(x, y, width, height));
}

/**
 * The whole path is stroked once, so the half-transparent colour doesn't get darker where the line
 * crosses itself. An empty path paints nothing.
 */
function strokeBrush(pen: Pen, path: readonly Point[], width: number): void {
  const [first, ...others] = path;
  if (!first) return;
  pen.beginPath();
  pen.moveTo(first.x, first.y);
  // A single point shows as a dot.
  for (const { x, y } of others.length > 0 ? others : [{ x: first.x + 0.01, y: first.y }]) pen.lineTo(x, y);
  // The round ends turn the tiny line of a single point into a disc as wide as the brush.
  pen.lineCap = 'round';
  pen.lineJoin = 'round';
  pen.lineWidth = width;
  pen.strokeStyle = brushFill;
  pen.stroke();
}
