import type { RefObject } from 'preact';
import { useLayoutEffect } from 'preact/hooks';
import type { Point } from '../../ui/touch/follow-grips.ts';
import type { CanvasGestures } from './canvas-gestures.ts';

/** Follows each finger from where it goes down around the canvas until it leaves. */
export function useCanvasTouches(
  frame: RefObject<HTMLElement | null>,
  canvas: RefObject<HTMLElement | null>,
  gestures: CanvasGestures,
): void {
  useLayoutEffect(() => {
    const element = frame.current!;
    // Where the canvas was when the first finger came: what stands above it may have changed since the last touch.
    let origin: Point = { x: 0, y: 0 };
    const pointOf = ({ clientX, clientY }: MouseEvent) => ({ x: clientX - origin.x, y: clientY - origin.y });
    const down = (event: PointerEvent) => {
      if (event.button !== 0) return;
      if (event.isPrimary) {
        // One that left unseen, as when the app was hidden, would count for ever.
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
    // What a finger draws is no scrolling: the browser would take the next tap for the end of it.
    const hold = (event: TouchEvent) => {
      if (gestures.active.peek() && event.cancelable) event.preventDefault();
    };
    const undo = new AbortController();
    element.addEventListener('touchstart', hold, { signal: undo.signal, passive: false });
    element.addEventListener('pointerdown', down, undo);
    element.addEventListener('pointermove', move, undo);
    for (const end of ['pointerup', 'pointercancel', 'lostpointercapture'] as const) {
      element.addEventListener(end, up, undo);
    }
    return () => undo.abort();
  }, [frame, canvas, gestures]);
}
