import { AxisDragTracker } from './drag-tracking.tsx';

/** How far a strip goes on that was let go at a speed of one pixel a millisecond. */
const rollWay = 200;
/** Pixels a millisecond: a faster mouse turns to the next page, however short its way. */
const flick = 0.2;
const glideMs = 250;

interface HeldStrip {
  readonly strip: HTMLElement;
  readonly from: number;
  /** It rests at whole pages alone. */
  readonly isPaged: boolean;
}

/**
 * Lets the mouse pull what scrolls sideways, as a finger does: most mice have a wheel for up and down alone, and strips
 * show no scroll bar. Returns the undo.
 */
export function pullStripsWithMouse(): () => void {
  const tracker = new AxisDragTracker('horizontal');
  let held: HeldStrip | undefined;
  let gliding = 0;

  const glide = ({ strip }: HeldStrip, to: number) => {
    const [from, begin] = [strip.scrollLeft, performance.now()];
    const step = (now: number) => {
      const left = Math.max(0, 1 - (now - begin) / glideMs);
      strip.scrollLeft = to - (to - from) * left ** 3;
      if (left > 0) gliding = requestAnimationFrame(step);
      else strip.style.scrollSnapType = '';
    };
    gliding = requestAnimationFrame(step);
  };
  const down = (event: PointerEvent) => {
    held = event.pointerType === 'mouse' && event.button === 0 ? stripOf(event.target as Element) : undefined;
    if (!held) return;
    cancelAnimationFrame(gliding);
    tracker.begin(event.pointerId, event.clientX, event.timeStamp, true);
  };
  const up = (event: PointerEvent) => {
    const ended = held && tracker.end(event.pointerId, event.timeStamp);
    // A click may have stopped it between two pages.
    if (held && (ended || isGliding(held.strip))) glide(held, restingPlace(held, ended?.velocity ?? 0));
    held = undefined;
  };
  const move = (event: PointerEvent) => {
    // The button was released outside the window, or on a scroll bar.
    if (held && event.buttons === 0) up(event);
    const way = held && tracker.move(event.pointerId, event.clientX, event.timeStamp);
    if (!held || way === undefined) return;
    // Otherwise the browser would go to a whole page at each step.
    if (held.isPaged) held.strip.style.scrollSnapType = 'none';
    held.strip.scrollLeft = held.from - way;
  };
  const undo = new AbortController();
  const listen = { signal: undo.signal, capture: true };
  document.addEventListener('pointerdown', down, listen);
  document.addEventListener('pointermove', move, listen);
  document.addEventListener('pointerup', up, listen);
  document.addEventListener('pointercancel', up, listen);
  // The browser would carry away a picture or a link.
  document.addEventListener('dragstart', (event) => held && event.preventDefault(), listen);
  document.addEventListener('click', (event) => tracker.justEnded && event.stopPropagation(), listen);
  return () => undo.abort();
}

/** Whether it has not come to its page yet. */
const isGliding = (strip: HTMLElement) => strip.style.scrollSnapType === 'none';

function restingPlace({ strip, from, isPaged }: HeldStrip, speed: number): number {
  const { clientWidth, scrollLeft } = strip;
  if (!isPaged) return scrollLeft - speed * rollWay;
  const turned = Math.abs(speed) > flick ? -Math.sign(speed) : Math.round((scrollLeft - from) / clientWidth);
  return (Math.round(from / clientWidth) + turned) * clientWidth;
}

/** What would scroll sideways under a finger. Text that can be selected keeps the mouse, and so does what is dragged. */
function stripOf(target: Element): HeldStrip | undefined {
  // Safari knows it by this name alone.
  if (target.matches('input, textarea') || getComputedStyle(target).webkitUserSelect === 'text')
    return undefined;
  for (let element: Element | null = target; element; element = element.parentElement) {
    const { overflowX, scrollSnapType, touchAction } = getComputedStyle(element);
    if (touchAction === 'none' || touchAction === 'pan-y') return undefined;
    if (!/auto|scroll/.test(overflowX) || element.scrollWidth <= element.clientWidth + 1) continue;
    const strip = element as HTMLElement;
    return { strip, from: strip.scrollLeft, isPaged: scrollSnapType !== 'none' || isGliding(strip) };
  }
  return undefined;
}
