import type { RefObject } from 'preact';
import { useLayoutEffect } from 'preact/hooks';
import { type Point, wheelFactor } from '../../ui/touch/follow-grips.ts';
import type { CanvasGestures } from './canvas-gestures.ts';

/** Follows each finger that touches the canvas or its surroundings, until it lifts, and the mouse's wheel. */
export function useCanvasTouches(
  frame: RefObject<HTMLElement | null>,
  canvas: RefObject<HTMLElement | null>,
  gestures: CanvasGestures,
): void {
  useLayoutEffect(() => {
    const element = frame.current!;
    // The canvas's position at the first touch, as it may have moved on the page since the last gesture.
    let origin: Point = { x: 0, y: 0 };
    const pointOf = ({ clientX, clientY }: MouseEvent) => ({ x: clientX - origin.x, y: clientY - origin.y });
    const down = (event: PointerEvent) => {
      if (event.button !== 0) return;
      if (event.isPrimary) {
        // A finger whose end was missed, as when the app was hidden, would count for ever.
        gestures.forget();
        const { left, top } = canvas.current!.getBoundingClientRect();
        origin = { x: left, y: top };
      }
      element.setPointerCapture(event.pointerId);
      gestures.down(event.pointerId, pointOf(event));
    };
    const move = (event: PointerEvent) => {
      const places = event.getCoalescedEvents?.() ?? [];
      gestures.move(event.pointerId, (places.length > 0 ? places : [event]).map(pointOf));
    };
    const up = (event: PointerEvent) => gestures.up(event.pointerId, event.type !== 'pointerup');
    // Prevents scrolling while drawing: otherwise the browser would take the next tap for its end.
    const hold = (event: TouchEvent) => {
      if (gestures.active.peek() && event.cancelable) event.preventDefault();
    };
    // Where nothing zooms, the page scrolls, and goes on when the canvas comes under the mouse.
    const wheel = (event: WheelEvent) => {
      if (!event.cancelable) return;
      const { left, top } = canvas.current!.getBoundingClientRect();
      const point = { x: event.clientX - left, y: event.clientY - top };
      if (gestures.wheel(wheelFactor(event), point)) event.preventDefault();
    };
    const undo = new AbortController();
    element.addEventListener('wheel', wheel, { signal: undo.signal, passive: false });
    element.addEventListener('touchstart', hold, { signal: undo.signal, passive: false });
    element.addEventListener('pointerdown', down, undo);
    element.addEventListener('pointermove', move, undo);
    for (const end of ['pointerup', 'pointercancel', 'lostpointercapture'] as const) {
      element.addEventListener(end, up, undo);
    }
    return () => undo.abort();
  }, [frame, canvas, gestures]);
}
