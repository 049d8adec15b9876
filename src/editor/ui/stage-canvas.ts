import { computed, effect, type ReadonlySignal, type Signal, signal } from '@preact/signals';
import { editingZoom, PictureZoom } from '../../artwork/viewer/picture-zoom.ts';
import type { PictureSize } from '../../images/pixels/draw-part.ts';
import { isLong } from '../../images/pixels/size-limit.ts';
import { canvasSizeFor, type StageRoom } from './stage-room.ts';

interface CanvasContent extends PictureSize {
  /** A picture that is cut or covered, not one that is being put together. */
  readonly isPicture: boolean;
}

/** Where the canvas lies on the stage. Nobody could cut or cover a long picture as small as it fits: it can be enlarged. */
export class StageCanvas {
  readonly #room: Signal<StageRoom>;
  readonly #content: ReadonlySignal<CanvasContent | undefined>;
  readonly zoom = new PictureZoom(editingZoom);
  readonly isZoomable = computed(() => {
    const content = this.#content.value;
    return content?.isPicture === true && isLong(content);
  });
  /** Nothing while there is nothing to show. */
  readonly size = computed(() => {
    const [content, { width, height }] = [this.#content.value, this.#room.value];
    const { scale } = this.zoom.placement.value;
    return content && canvasSizeFor(content, { width: width * scale, height: height * scale });
  });
  /** The part of the screen through which it is seen. */
  readonly frame = computed(() => {
    const [content, room] = [this.#content.value, this.#room.value];
    if (!content || !this.isZoomable.value) return this.size.value;
    // A panorama gets no higher than that.
    const height = Math.min(room.height, editingZoom * canvasSizeFor(content, room).height);
    return { width: room.width, height };
  });
  /** Where it begins in that part. */
  readonly place = computed(() => {
    const [frame, size, { x, y }] = [this.frame.value, this.size.value, this.zoom.placement.value];
    if (!frame || !size) return { x: 0, y: 0 };
    return { x: (frame.width - size.width) / 2 + x, y: (frame.height - size.height) / 2 + y };
  });
  /** It follows its content no longer. */
  readonly close: () => void;

  constructor(room: StageRoom, content: ReadonlySignal<CanvasContent | undefined>) {
    this.#room = signal(room);
    this.#content = content;
    this.close = effect(() => {
      if (this.isZoomable.value) this.zoom.layOut(this.frame.value!, content.value);
    });
  }

  /** True when it has another size now. */
  setRoom(room: StageRoom): boolean {
    const before = this.size.peek();
    this.#room.value = room;
    const now = this.size.peek();
    return now?.width !== before?.width || now?.height !== before?.height;
  }
}
