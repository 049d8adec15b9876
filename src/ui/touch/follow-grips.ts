import { effect } from '@preact/signals';
import { isPageZoomed } from './page-zoom.ts';

export interface Point {
  readonly x: number;
  readonly y: number;
}

/** Where the fingers are: their middle, and how far they are from it. One finger has no span. */
export interface Grip extends Point {
  readonly span: number;
}

/** In pixels: when two fingers pinch, the first one moves no further than this before the second one is down. */
export const pinchSlop = 24;

/** What fingers, mouse and wheel do with the picture on a stage; all points are counted from its top left corner. */
export interface GripOwner {
  /** The first finger has gone down. */
  readonly begin?: (grip: Grip, time: number) => void;
  /** The fingers have moved, or a second one has joined at the place where it rests. */
  readonly drag: (from: Grip, to: Grip, time: number) => void;
  /** The last finger was lifted; without a time when the browser has cancelled the touch. */
  readonly end?: (time?: number) => void;
  readonly zoomBy: (factor: number, centre: Point) => void;
}

/** A turn of the wheel by one notch, about 100, zooms by a fifth; a touchpad's pinch counts for more. */
const wheelSpeed = 0.0018;
const pinchSpeed = 0.01;

/** How much larger the wheel makes a picture. */
export const wheelFactor = ({ ctrlKey, deltaY }: WheelEvent): number =>
  Math.exp(-deltaY * (ctrlKey ? pinchSpeed : wheelSpeed));

/** Follows one finger or the mouse, two fingers, and the wheel. Returns the undo. */
export function followGrips(stage: HTMLElement, owner: GripOwner): () => void {
  const fingers = new Map<number, Point>();
  const grip = () => gripOf([...fingers.values()]);
  const pointOf = ({ clientX, clientY }: MouseEvent): Point => {
    const { left, top } = stage.getBoundingClientRect();
    return { x: clientX - left, y: clientY - top };
  };

  const down = (event: PointerEvent) => {
    // A finger that was lifted without an event, as when the app was hidden, must not count any more.
    if (event.isPrimary) fingers.clear();
    const isElsewhere = isPageZoomed.peek() || (event.target as Element).closest('button');
    if (event.button !== 0 || fingers.size === 2 || isElsewhere) return;
    // Otherwise the events stop when the element under the finger is replaced, or the finger leaves the stage.
    stage.setPointerCapture(event.pointerId);
    fingers.set(event.pointerId, pointOf(event));
    if (fingers.size === 1) owner.begin?.(grip(), event.timeStamp);
    else owner.drag(grip(), grip(), event.timeStamp);
  };
  const move = (event: PointerEvent) => {
    if (!fingers.has(event.pointerId)) return;
    const before = grip();
    fingers.set(event.pointerId, pointOf(event));
    owner.drag(before, grip(), event.timeStamp);
  };
  const up = (event: PointerEvent) => {
    if (!fingers.delete(event.pointerId) || fingers.size > 0) return;
    owner.end?.(event.type === 'pointerup' ? event.timeStamp : undefined);
  };
  const wheel = (event: WheelEvent) => {
    event.preventDefault();
    owner.zoomBy(wheelFactor(event), pointOf(event));
  };

  const undo = new AbortController();
  const listen = { signal: undo.signal };
  stage.addEventListener('pointerdown', down, listen);
  stage.addEventListener('pointermove', move, listen);
  stage.addEventListener('pointerup', up, listen);
  stage.addEventListener('pointercancel', up, listen);
  stage.addEventListener('wheel', wheel, { ...listen, passive: false });
  const stopZoom = effect(() => {
    stage.style.touchAction = isPageZoomed.value ? 'manipulation' : 'none';
  });
  return () => {
    undo.abort();
    stopZoom();
  };
}

/** Of the first two fingers; there is at least one. */
export function gripOf(fingers: readonly Point[]): Grip {
  const [first, second = first] = fingers as [Point, Point?];
  const span = Math.hypot(second.x - first.x, second.y - first.y) / 2;
  return { x: (first.x + second.x) / 2, y: (first.y + second.y) / 2, span };
}
