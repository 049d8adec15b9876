import { FingerSpeed } from '../../artwork/viewer/finger-speed.ts';
import type { Point } from '../../ui/touch/follow-grips.ts';
import { followTouches } from '../../ui/touch/follow-touches.ts';
import { isPageZoomed } from '../../ui/touch/page-zoom.ts';
import type { DeckState } from './deck-state.ts';
import { leavesMoveToDeck } from './inner-scrolling.ts';

const slop = 8;

/**
 * Turns the pages of a deck with one finger or the mouse. Columns and sliders within a page scroll first.
 * `canvas` has the size in which a page is shown. Returns the undo.
 */
export function followDeckDrag(box: HTMLElement, canvas: HTMLElement, deck: DeckState): () => void {
  const speed = new FingerSpeed();
  const along = ({ x, y }: Point) => (deck.isVertical ? y : x);
  /** The finger or mouse button that is down, with its last place. `isOurs`: it turns the page. */
  let held: { readonly target: Element; last: Point; isOurs: boolean } | undefined;

  const begin = (target: Element, point: Point, time: number) => {
    held = { target, last: point, isOurs: false };
    speed.start(point, time);
  };
  /** True once the movement belongs to the deck. */
  const move = (point: Point, time: number): boolean => {
    if (!held) return false;
    speed.move(point, time);
    const way = along(point) - along(held.last);
    const { width, height } = canvas.getBoundingClientRect();
    const span = deck.isVertical ? height : width;
    if (held.isOurs) deck.drag(way, span);
    else {
      const total = Math.hypot(point.x - held.last.x, point.y - held.last.y);
      if (total < slop) return false;
      const isAcross = Math.abs(way) < total * Math.SQRT1_2;
      if (isAcross || !leavesMoveToDeck(held.target, box, deck.isVertical, way)) {
        held = undefined;
        return false;
      }
      held.isOurs = true;
      // The way before this decision doesn't count, so that the page starts without a jump.
      deck.drag(Math.sign(way), span);
    }
    held.last = point;
    return true;
  };
  const end = (time: number) => {
    if (held?.isOurs) void deck.release(along(speed.at(time)) * 1000);
    held = undefined;
  };
  const letGo = () => {
    held = undefined;
    void deck.letGo();
  };

  const touchStart = (event: TouchEvent) => {
    // Two fingers turn no page, nor does the one that stays when the other has left.
    if (event.touches.length > 1) letGo();
    else if (!isPageZoomed.peek())
      begin(event.target as Element, pointOf(event.touches[0]!), event.timeStamp);
  };
  const touchMove = (event: TouchEvent) => {
    // The browser scrolls with this finger already.
    if (!event.cancelable) held = undefined;
    else if (move(pointOf(event.touches[0]!), event.timeStamp)) event.preventDefault();
  };

  const undo = new AbortController();
  const listen = { signal: undo.signal };
  const heard = {
    touchstart: touchStart,
    touchmove: touchMove,
    touchend: (event: TouchEvent) => end(event.timeStamp),
    touchcancel: letGo,
  };
  followTouches(box, heard, { ...listen, takesMoves: true });

  const ofMouse = (follow: (event: PointerEvent) => void) => (event: PointerEvent) => {
    if (event.pointerType !== 'touch') follow(event);
  };
  const mouseMove = (event: PointerEvent) => {
    // The mouse button was released outside the window.
    if (event.buttons === 0 && held) letGo();
    // Captured only once the page turns: a mere click belongs to the element under the mouse.
    if (move(pointOf(event), event.timeStamp)) box.setPointerCapture(event.pointerId);
  };
  const mouseDown = (event: PointerEvent) => {
    if (event.button === 0) begin(event.target as Element, pointOf(event), event.timeStamp);
  };
  box.addEventListener('pointerdown', ofMouse(mouseDown), listen);
  box.addEventListener('pointermove', ofMouse(mouseMove), listen);
  box.addEventListener(
    'pointerup',
    ofMouse(({ timeStamp }) => end(timeStamp)),
    listen,
  );
  box.addEventListener('pointercancel', ofMouse(letGo), listen);
  return () => undo.abort();
}

const pointOf = ({ clientX: x, clientY: y }: Touch | PointerEvent): Point => ({ x, y });
