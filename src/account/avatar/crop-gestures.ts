import type { AvatarCropState, Grip } from './avatar-crop-state.ts';
import type { Point } from './crop-geometry.ts';

/** A turn of the wheel by one notch, about 100, zooms by a fifth; a touchpad's pinch counts for more. */
const wheelSpeed = 0.0018;
const pinchSpeed = 0.01;

/** Moves and zooms the photo on a stage: one finger or the mouse, two fingers, the wheel. Returns the undo. */
export function followCropGestures(stage: HTMLElement, state: AvatarCropState): () => void {
  const fingers = new Map<number, Point>();
  const pointOf = ({ clientX, clientY }: MouseEvent): Point => {
    const { left, top } = stage.getBoundingClientRect();
    return { x: clientX - left, y: clientY - top };
  };

  const down = (event: PointerEvent) => {
    if (event.button !== 0 || fingers.size === 2) return;
    stage.setPointerCapture(event.pointerId);
    fingers.set(event.pointerId, pointOf(event));
  };
  const move = (event: PointerEvent) => {
    if (!fingers.has(event.pointerId)) return;
    const before = gripOf([...fingers.values()]);
    fingers.set(event.pointerId, pointOf(event));
    state.drag(before, gripOf([...fingers.values()]));
  };
  const up = (event: PointerEvent) => void fingers.delete(event.pointerId);
  const wheel = (event: WheelEvent) => {
    event.preventDefault();
    const speed = event.ctrlKey ? pinchSpeed : wheelSpeed;
    state.zoomTo(state.view.peek().scale * Math.exp(-event.deltaY * speed), pointOf(event));
  };

  const undo = new AbortController();
  const listen = { signal: undo.signal };
  stage.addEventListener('pointerdown', down, listen);
  stage.addEventListener('pointermove', move, listen);
  stage.addEventListener('pointerup', up, listen);
  stage.addEventListener('pointercancel', up, listen);
  stage.addEventListener('wheel', wheel, { ...listen, passive: false });
  return () => undo.abort();
}

function gripOf(fingers: readonly Point[]): Grip {
  const [first, second = first] = fingers as [Point, Point?];
  const span = Math.hypot(second.x - first.x, second.y - first.y) / 2;
  return { x: (first.x + second.x) / 2, y: (first.y + second.y) / 2, span };
}
