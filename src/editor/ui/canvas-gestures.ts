import { batch, type ReadonlySignal, signal } from '@preact/signals';
import type { PictureSize } from '../../images/pixels/draw-part.ts';
import { type Grip, gripOf, type Point, pinchSlop } from '../../ui/touch/follow-grips.ts';
import { collageCellAt, isStackLayout } from '../collage/collage-layout.ts';
import { type CellTransform, untouched } from '../collage/collage-settings.ts';
import { longSideScale } from '../pixels/editable-pixels.ts';
import type { EditorImage } from '../session/editor-image.ts';
import type { ImageEditorState } from './image-editor-state.ts';
import { panCell, settlePan } from './pan-cell.ts';
import type { SliceLines } from './slice-lines.ts';

/** The current gesture. All points are in pixels of the canvas. */
export type CanvasGesture =
  | { readonly mode: 'pan'; readonly cell: number; readonly start: Point; readonly from: CellTransform }
  | {
      readonly mode: 'swap';
      readonly cell: number;
      readonly start: Point;
      readonly current: Point;
      readonly moved: boolean;
    }
  | { readonly mode: 'pinch'; readonly cell: number; readonly distance: number; readonly from: CellTransform }
  | {
      readonly mode: 'line';
      readonly orientation: keyof SliceLines;
      readonly index: number;
      /** The line's position before the gesture. */
      readonly from: number;
    }
  | { readonly mode: 'zoom' }
  | {
      readonly mode: 'rect';
      readonly image: EditorImage;
      readonly pointer: number;
      readonly start: Point;
      readonly current: Point;
    }
  | {
      readonly mode: 'brush';
      readonly image: EditorImage;
      readonly pointer: number;
      readonly points: readonly Point[];
    };

const tapSlop = 8;
const lineReach = 16;
const smallestMark = 4;
/** Within this distance from the picture, a touch counts as one on its edge. */
const rim = 24;
const maxZoom = 5;

const distanceOf = (one: Point, other: Point): number => Math.hypot(one.x - other.x, one.y - other.y);

/** Turns touches on the canvas into edits. What a touch means depends on the panel. */
export class CanvasGestures {
  readonly #editor: ImageEditorState;
  readonly #pointers = new Map<number, Point>();
  /** The first touch, and the canvas's position at that time, which all points are relative to. */
  #start: Point = { x: 0, y: 0 };
  #canvasPlace: Point = this.#start;
  /** The first finger has moved too far for its gesture to become a zoom. */
  #isUnderWay = false;
  readonly #active = signal<CanvasGesture | undefined>(undefined);
  readonly active: ReadonlySignal<CanvasGesture | undefined> = this.#active;

  constructor(editor: ImageEditorState) {
    this.#editor = editor;
  }

  /** The canvas's size on the screen. */
  get #size(): PictureSize {
    return this.#editor.canvas.size.value ?? { width: 1, height: 1 };
  }

  /** Cancels the current gesture. */
  forget(): void {
    this.#pointers.clear();
    this.#active.value = undefined;
  }

  down(pointer: number, point: Point): void {
    const { isLoading, busy, panel } = this.#editor;
    if (isLoading.peek() || busy.peek()) return;
    this.#pointers.set(pointer, point);
    const now = this.#active.peek();
    if (this.#pointers.size === 1) {
      this.#start = point;
      this.#canvasPlace = this.#editor.canvas.place.peek();
      this.#isUnderWay = false;
    } else if (now?.mode === 'zoom' || this.#beginZoom(now)) return;
    // A mark belongs to the finger that began it.
    if (now?.mode === 'rect' || now?.mode === 'brush') return;
    const begin = { collage: this.#beginInCollage, slice: this.#beginSlice, mask: this.#beginMark };
    const edge = this.#within(point);
    const away = Math.max(Math.abs(point.x - edge.x), Math.abs(point.y - edge.y));
    this.#active.value = away > rim ? undefined : begin[panel.peek()].call(this, point, pointer);
  }

  /** Starts zooming, and undoes what the first finger has begun. False when that goes on instead. */
  #beginZoom(begun: CanvasGesture | undefined): boolean {
    if (!this.#editor.canvas.isZoomable.peek() || this.#isUnderWay) return false;
    if (begun?.mode === 'line') this.#editor.slice.moveLine(begun.orientation, begun.index, begun.from);
    this.#active.value = { mode: 'zoom' };
    return true;
  }

  #beginInCollage(point: Point): CanvasGesture | undefined {
    const { collage } = this.#editor;
    const { selectedCell, transforms } = collage.arrangement.peek();
    const isStack = isStackLayout(collage.template.peek());
    const [first, second, ...others] = this.#pointers.values();
    const selected = isStack ? undefined : transforms[selectedCell];
    if (first && second && others.length === 0 && selected) {
      return {
        mode: 'pinch',
        cell: selectedCell,
        distance: Math.max(1, distanceOf(first, second)),
        from: selected,
      };
    }
    const cell = this.cellAt(point);
    // Two fingers on an unselected cell were meant to zoom it, not to swap pictures.
    if (cell < 0 || second) return undefined;
    if (cell === selectedCell && !isStack) {
      return { mode: 'pan', cell, start: point, from: transforms[cell] ?? untouched };
    }
    return { mode: 'swap', cell, start: point, current: point, moved: false };
  }

  /** The cell of the collage under a point of the canvas; -1 for none. */
  cellAt({ x, y }: Point): number {
    const layout = this.#editor.collage.layout.value;
    const scale = this.collageScale;
    return layout ? collageCellAt(layout, x / scale, y / scale) : -1;
  }

  /** Pixels of the canvas for each unit of the collage's layout. */
  get collageScale(): number {
    const width = this.#editor.collage.layout.value?.width;
    return width ? this.#size.width / width : 1;
  }

  #beginSlice({ x, y }: Point): CanvasGesture | undefined {
    const { width, height } = this.#size;
    const { h, v } = this.#editor.slice.lines.peek();
    const lines = [
      ...h.map((line, index) => ({ orientation: 'h' as const, index, away: Math.abs(y - line * height) })),
      ...v.map((line, index) => ({ orientation: 'v' as const, index, away: Math.abs(x - line * width) })),
    ];
    const nearest = Math.min(...lines.map(({ away }) => away));
    const line = lines.find(({ away }) => away === nearest);
    if (!line || nearest > lineReach) return undefined;
    const { orientation, index } = line;
    return { mode: 'line', orientation, index, from: { h, v }[orientation][index]! };
  }

  #beginMark(point: Point, pointer: number): CanvasGesture | undefined {
    const { mask, selected, stage } = this.#editor;
    const image = selected.peek();
    if (!image || !stage.shown.peek()) return undefined;
    const start = this.#within(point);
    return mask.settings.peek().shape === 'rect'
      ? { mode: 'rect', image, pointer, start, current: start }
      : { mode: 'brush', image, pointer, points: [start] };
  }

  /** Moves a point beside the picture to its edge. */
  #within({ x, y }: Point): Point {
    const { width, height } = this.#size;
    return { x: Math.max(0, Math.min(width, x)), y: Math.max(0, Math.min(height, y)) };
  }

  /** `points` are all positions since the last call, in order. */
  move(pointer: number, points: readonly Point[]): void {
    const point = points.at(-1);
    const now = this.#active.peek();
    if (!point || !this.#pointers.has(pointer)) return;
    const before = this.#grip;
    this.#pointers.set(pointer, point);
    this.#isUnderWay ||= distanceOf(point, this.#start) > pinchSlop;
    const { canvas, collage, slice } = this.#editor;
    const { width, height } = this.#size;
    switch (now?.mode) {
      case 'zoom':
        canvas.zoom.drag(before, this.#grip);
        return;
      case 'pinch': {
        const [first, second] = this.#pointers.values();
        if (!first || !second) return;
        this.#zoomCell(now.cell, now.from, distanceOf(first, second) / now.distance);
        return;
      }
      case 'pan': {
        const way = {
          x: (point.x - now.start.x) / this.collageScale,
          y: (point.y - now.start.y) / this.collageScale,
        };
        collage.transformCell(now.cell, panCell(now.from, way, ...this.#cellAndPicture(now.cell)));
        return;
      }
      case 'line':
        slice.moveLine(
          now.orientation,
          now.index,
          now.orientation === 'h' ? point.y / height : point.x / width,
        );
        return;
      case 'swap':
        this.#active.value = {
          ...now,
          current: point,
          moved: now.moved || distanceOf(point, now.start) > tapSlop,
        };
        return;
      case 'rect':
        if (pointer === now.pointer) this.#active.value = { ...now, current: this.#within(point) };
        return;
      case 'brush':
        if (pointer === now.pointer)
          this.#active.value = { ...now, points: this.#prolong(now.points, points) };
    }
  }

  /** The mouse's wheel zooms what two fingers would. False when that is as large or as small already. */
  wheel(factor: number, point: Point): boolean {
    const { busy, canvas, collage, isLoading, panel } = this.#editor;
    if (isLoading.peek() || busy.peek() || this.#pointers.size > 0) return false;
    if (canvas.isZoomable.peek()) {
      const { x, y } = canvas.place.peek();
      const before = canvas.zoom.placement.peek().scale;
      canvas.zoom.zoomBy(factor, { x: point.x + x, y: point.y + y });
      return canvas.zoom.placement.peek().scale !== before;
    }
    if (panel.peek() !== 'collage') return false;
    const { selectedCell, transforms } = collage.arrangement.peek();
    const from = transforms[selectedCell];
    if (!from || isStackLayout(collage.template.peek()) || this.cellAt(point) !== selectedCell) return false;
    this.#zoomCell(selectedCell, from, factor);
    return collage.arrangement.peek().transforms[selectedCell]!.zoom !== from.zoom;
  }

  #zoomCell(cell: number, from: CellTransform, factor: number): void {
    const transform = { ...from, zoom: Math.max(1, Math.min(maxZoom, from.zoom * factor)) };
    this.#editor.collage.transformCell(cell, settlePan(transform, ...this.#cellAndPicture(cell)));
  }

  /** The fingers' position relative to the page, as the canvas itself moves while zooming. */
  get #grip(): Grip {
    const { x, y, span } = gripOf([...this.#pointers.values()]);
    return { x: x + this.#canvasPlace.x, y: y + this.#canvasPlace.y, span };
  }

  #cellAndPicture(cell: number): [cell: PictureSize, picture: PictureSize] {
    const { collage } = this.#editor;
    const place = collage.layout.peek()!.cells[cell]!;
    return [place, collage.imageInCell(cell)?.preview.peek()?.picture ?? place];
  }

  /** Skips points closer than a tenth of the brush's width, which make no visible difference. */
  #prolong(path: readonly Point[], added: readonly Point[]): readonly Point[] {
    const least = this.brushWidth / 10;
    const longer = [...path];
    for (const point of added.map((each) => this.#within(each))) {
      if (distanceOf(point, longer.at(-1)!) >= least) longer.push(point);
    }
    return longer;
  }

  /** In pixels of the canvas. */
  get brushWidth(): number {
    return this.#editor.mask.settings.value.brush * longSideScale(this.#size);
  }

  /** `isCancelled`: the browser has used the touch for something else, such as scrolling. */
  up(pointer: number, isCancelled = false): void {
    if (!this.#pointers.delete(pointer)) return;
    const now = this.#active.peek();
    if (!now || ((now.mode === 'pinch' || now.mode === 'zoom') && this.#pointers.size > 0)) return;
    if ((now.mode === 'rect' || now.mode === 'brush') && now.pointer !== pointer) return;
    batch(() => {
      this.#active.value = undefined;
      if (!isCancelled) this.#finish(now);
    });
  }

  #finish(gesture: CanvasGesture): void {
    const { collage, mask, stage } = this.#editor;
    if (gesture.mode === 'swap') {
      if (!gesture.moved) {
        collage.selectCell(gesture.cell);
        return;
      }
      const target = this.cellAt(gesture.current);
      if (target >= 0) collage.swapCells(gesture.cell, target);
      return;
    }
    if (gesture.mode !== 'rect' && gesture.mode !== 'brush') return;
    const shown = stage.shown.peek();
    if (shown?.image !== gesture.image) return;
    const { picture } = shown;
    // The canvas's size is rounded, so width and height need separate factors: otherwise a mark could end
    // before the picture's edge.
    const [across, down] = [picture.width / this.#size.width, picture.height / this.#size.height];
    if (gesture.mode === 'brush') {
      const points = gesture.points.map(({ x, y }) => [x * across, y * down] as const);
      mask.apply({ points, width: this.brushWidth * Math.max(across, down) }, stage);
      return;
    }
    const { start, current } = gesture;
    const [left, right] = [Math.min(start.x, current.x), Math.max(start.x, current.x)];
    const [top, bottom] = [Math.min(start.y, current.y), Math.max(start.y, current.y)];
    if (right - left < smallestMark || bottom - top < smallestMark) return;
    mask.apply([left * across, top * down, right * across, bottom * down], stage);
  }
}
