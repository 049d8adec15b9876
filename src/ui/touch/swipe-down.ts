import { followTouches } from './follow-touches.ts';

const slop = 8;
/** Pixels a millisecond: a flick closes a sheet however short its way. */
const flick = 0.5;

/**
 * Moves a sheet with a finger that pulls it down, and calls back when it was pushed away. Where the
 * content scrolls, it first scrolls to its top; views that follow the finger themselves
 * (`touch-action`) keep it. A mouse takes the sheet by its handle. Returns the undo.
 */
export function followSwipeDown(sheet: HTMLElement, onPushedAway: () => void): () => void {
  let start: { x: number; y: number; ours: boolean } | undefined;
  let last = { y: 0, time: 0, speed: 0 };

  const begin = (x: number, y: number, time: number) => {
    start = { x, y, ours: false };
    last = { y, time, speed: 0 };
  };
  /** True once the movement belongs to the sheet. */
  const move = (x: number, y: number, time: number): boolean => {
    if (!start) return false;
    const down = y - start.y;
    if (!start.ours) {
      const aside = Math.abs(x - start.x);
      if (Math.max(Math.abs(down), aside) < slop) return false;
      if (down < aside) {
        start = undefined;
        return false;
      }
      start.ours = true;
      sheet.style.transition = 'none';
    }
    if (time > last.time) last = { y, time, speed: (y - last.y) / (time - last.time) };
    sheet.style.translate = `0 ${Math.max(0, down)}px`;
    return true;
  };
  const end = (time: number, isCancelled = false) => {
    const movement = start;
    start = undefined;
    if (!movement?.ours) return;
    const way = last.y - movement.y;
    const speed = time - last.time > 80 ? 0 : last.speed;
    const isFar = way > sheet.offsetHeight / 3 && speed > -flick;
    if (!isCancelled && way > 0 && (speed > flick || isFar)) onPushedAway();
    // By the next frame the sheet is either leaving or goes back to its place.
    requestAnimationFrame(() => {
      sheet.style.transition = '';
      sheet.style.translate = '';
    });
  };

  const touchStart = (event: TouchEvent) => {
    const touch = event.touches[0];
    if (!touch || event.touches.length > 1 || isTaken(event.target as Element, sheet)) start = undefined;
    else begin(touch.clientX, touch.clientY, event.timeStamp);
  };
  const touchMove = (event: TouchEvent) => {
    const touch = event.touches[0]!;
    if (!start || !event.cancelable) return;
    if (move(touch.clientX, touch.clientY, event.timeStamp)) event.preventDefault();
  };
  const touchEnd = (event: TouchEvent) => end(event.timeStamp, event.type === 'touchcancel');

  const pointerDown = (event: PointerEvent) => {
    const handle = (event.target as Element).closest('[data-grab]');
    if (event.pointerType !== 'mouse' || event.button !== 0 || !handle) return;
    handle.setPointerCapture(event.pointerId);
    begin(event.clientX, event.clientY, event.timeStamp);
  };
  const pointerMove = (event: PointerEvent) => {
    if (event.pointerType === 'mouse') move(event.clientX, event.clientY, event.timeStamp);
  };
  const pointerUp = (event: PointerEvent) => {
    if (event.pointerType === 'mouse') end(event.timeStamp);
  };

  const undo = new AbortController();
  const listen = { signal: undo.signal };
  const heard = { touchstart: touchStart, touchmove: touchMove, touchend: touchEnd, touchcancel: touchEnd };
  followTouches(sheet, heard, { ...listen, takesMoves: true });
  sheet.addEventListener('pointerdown', pointerDown, listen);
  sheet.addEventListener('pointermove', pointerMove, listen);
  sheet.addEventListener('pointerup', pointerUp, listen);
  return () => undo.abort();
}

/** Whether something under the finger has its own use for a movement down. */
function isTaken(from: Element, sheet: Element): boolean {
  for (let element: Element | null = from; element && element !== sheet; element = element.parentElement) {
    if (element.scrollTop > 0 || element.matches('input[type="range"]')) return true;
    if (/none|pan-x$/.test(getComputedStyle(element).touchAction)) return true;
  }
  return false;
}
