import { computed, effect, type ReadonlySignal, type Signal, signal } from '@preact/signals';
import { editingZoom, PictureZoom } from '../../artwork/viewer/picture-zoom.ts';
import type { PictureSize } from '../../images/pixels/draw-part.ts';
import { isLong } from '../../images/pixels/size-limit.ts';
import { canvasSizeFor, type StageRoom } from './stage-room.ts';

interface CanvasContent extends PictureSize {
  /** On for a picture that is cut or marked, off for the preview of a collage. */
  readonly isPicture: boolean;
}

/**
 * The size and position of the canvas. Long pictures can be enlarged, as they would be too small to cut or
 * mark.
 */
export class StageCanvas {
  readonly #room: Signal<StageRoom>;
  readonly #content: ReadonlySignal<CanvasContent | undefined>;
  readonly zoom = new PictureZoom(editingZoom);
  readonly isZoomable = computed(() => {
    const content = this.#content.value;
    return content?.isPicture === true && isLong(content);
  });
  /** `undefined` while there is nothing to show. */
  readonly size = computed(() => {
    const [content, { width, height }] = [this.#content.value, this.#room.value];
    const { scale } = this.zoom.placement.value;
    return content && canvasSizeFor(content, { width: width * scale, height: height * scale });
  });
  /** The visible area for the canvas, which may be larger when enlarged. */
  readonly frame = computed(() => {
    const [content, room] = [this.#content.value, this.#room.value];
    if (!content || !this.isZoomable.value) return this.size.value;
    // A panorama never gets higher than at its largest zoom.
    const height = Math.min(room.height, editingZoom * canvasSizeFor(content, room).height);
    return { width: room.width, height };
  });
  /** The canvas's position in `frame`. */
  readonly place = computed(() => {
    const [frame, size, { x, y }] = [this.frame.value, this.size.value, this.zoom.placement.value];
    if (!frame || !size) return { x: 0, y: 0 };
    return { x: (frame.width - size.width) / 2 + x, y: (frame.height - size.height) / 2 + y };
  });
  /** Stops following the content. */
  readonly close: () => void;

  constructor(room: StageRoom, content: ReadonlySignal<CanvasContent | undefined>) {
    this.#room = signal(room);
    this.#content = content;
    this.close = effect(() => {
      if (this.isZoomable.value) this.zoom.layOut(this.frame.value!, content.value);
    });
  }

  /** True when the canvas's size has changed. */
  setRoom(room: StageRoom): boolean {
    const before = this.size.peek();
    this.#room.value = room;
    const now = this.size.peek();
    return now?.width !== before?.width || now?.height !== before?.height;
  }
}
