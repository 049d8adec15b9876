import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { PictureSize } from '../../images/pixels/draw-part.ts';
import { isLong } from '../../images/pixels/size-limit.ts';
import type { Grip, Point } from '../../ui/touch/follow-grips.ts';

/** How a picture lies on its stage: how much larger than it fits, and how far its middle is from the stage's. */
export interface Placement {
  readonly scale: number;
  readonly x: number;
  readonly y: number;
}

/** The largest zoom while a picture is being cut or covered. */
export const editingZoom = 2.5;

const fitted: Placement = { scale: 1, x: 0, y: 0 };
/** How far a picture slides on that was let go at a speed of one pixel a millisecond. */
const slideWay = 160;

/** Zooming and moving one picture that is shown as large as it fits. */
export class PictureZoom {
  readonly #largestScale: number;
  /**
   * The largest scale of the present picture. A long one is only a line when it fits: it may be enlarged
   * beyond the stage's width.
   */
  #largestNow: number;
  readonly #leastScale: number;
  readonly #placement = signal(fitted);
  readonly placement: ReadonlySignal<Placement> = this.#placement;
  readonly #isSliding = signal(false);
  /** The picture is sliding to its placement. */
  readonly isSliding: ReadonlySignal<boolean> = this.#isSliding;
  /** A finger moves a zoomed picture; otherwise it leads to the neighbours. */
  readonly isZoomed = computed(() => this.placement.value.scale > 1.01);
  #stage: PictureSize = { width: 0, height: 0 };
  /** The picture's size at scale 1. */
  #picture: PictureSize = this.#stage;

  /** A picture may get smaller than it fits for as long as fingers hold it so. */
  constructor(largestScale = 5, leastScale = 1) {
    this.#largestScale = largestScale;
    this.#largestNow = largestScale;
    this.#leastScale = leastScale;
  }

  get stageWidth(): number {
    return this.#stage.width;
  }

  /** `picture` counts for its proportions alone; one that is not known yet fills the stage. */
  layOut(stage: PictureSize, picture: PictureSize = stage): void {
    // The stage is hidden.
    if (stage.width === 0 || stage.height === 0) return;
    const fit = Math.min(stage.width / picture.width, stage.height / picture.height);
    this.#stage = stage;
    this.#picture = { width: picture.width * fit, height: picture.height * fit };
    this.#largestNow = this.#largestScale * (isLong(picture) ? stage.width / this.#picture.width : 1);
    if (this.isZoomed.peek()) this.#place(this.#placement.peek());
  }

  /** A finger stops the picture where it is drawn. */
  catch(drawn: Placement): void {
    if (this.#isSliding.peek()) this.#place(drawn);
  }

  /** The picture goes where the fingers take it; two of them also zoom. */
  drag(from: Grip, to: Grip): void {
    const factor = from.span > 0 && to.span > 0 ? to.span / from.span : 1;
    const { scale, x, y } = this.#zoomed(factor, from);
    this.#place({ scale, x: x + to.x - from.x, y: y + to.y - from.y });
  }

  /** Zooms around `centre`, a point of the stage. */
  zoomBy(factor: number, centre: Point = { x: this.#stage.width / 2, y: this.#stage.height / 2 }): void {
    this.#place(this.#zoomed(factor, centre));
  }

  /** Let go in the middle of a movement, it slides on for a while. */
  slide({ x, y }: Point): void {
    const placement = this.#placement.peek();
    if (!this.isZoomed.peek()) {
      this.#place(fitted, placement.scale < 1);
      return;
    }
    this.#place({ ...placement, x: placement.x + x * slideWay, y: placement.y + y * slideWay }, true);
  }

  /** The picture is shown the other way round: what was in view stays in view. */
  mirror(): void {
    const placement = this.#placement.peek();
    this.#placement.value = { ...placement, x: -placement.x };
  }

  reset(): void {
    this.#placement.value = fitted;
    this.#isSliding.value = false;
  }

  #zoomed(factor: number, centre: Point): Placement {
    const { scale, x, y } = this.#placement.peek();
    const next = Math.min(this.#largestNow, Math.max(this.#leastScale, scale * factor));
    const move = (from: number, middle: number) => middle - ((middle - from) * next) / scale;
    return {
      scale: next,
      x: move(x, centre.x - this.#stage.width / 2),
      y: move(y, centre.y - this.#stage.height / 2),
    };
  }

  /**
   * Keeps the picture's edges outside the stage. A picture that is narrower than the stage stays in the
   * middle.
   */
  #place({ scale, x, y }: Placement, isSliding = false): void {
    const within = (offset: number, shown: number, room: number) => {
      const most = Math.max(0, (shown * scale - room) / 2);
      return Math.min(most, Math.max(-most, offset));
    };
    this.#isSliding.value = isSliding;
    this.#placement.value = {
      scale,
      x: within(x, this.#picture.width, this.#stage.width),
      y: within(y, this.#picture.height, this.#stage.height),
    };
  }
}
