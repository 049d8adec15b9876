import { followTouches } from './follow-touches.ts';

const slop = 8;
/** How near the edge a finger must start to pull a closed drawer out. */
const edge = 20;
/** Pixels a millisecond: a flick decides however short its way. */
const flick = 0.4;

/**
 * Lets a finger pull the drawer out from the left edge of its frame, or push it back in. Returns the undo.
 * `panel` stands at the left edge when open and out of sight when closed. `appear` is called before a finger shows it.
 */
export function followDrawerSwipe(
  frame: HTMLElement,
  panel: HTMLElement,
  isOpen: () => boolean,
  settle: (open: boolean) => void,
  appear?: () => void,
): () => void {
  let start: { x: number; y: number; ours: boolean } | undefined;
  let last = { x: 0, time: 0, speed: 0 };

  const begin = (event: TouchEvent) => {
    const { clientX: x, clientY: y } = event.touches[0]!;
    const isNear = isOpen() || x - frame.getBoundingClientRect().left <= edge;
    start = event.touches.length === 1 && isNear ? { x, y, ours: false } : undefined;
    last = { x, time: event.timeStamp, speed: 0 };
  };
  const move = (event: TouchEvent) => {
    if (!start || !event.cancelable) return;
    const { clientX: x, clientY: y } = event.touches[0]!;
    const way = x - start.x;
    if (!start.ours) {
      if (Math.max(Math.abs(way), Math.abs(y - start.y)) < slop) return;
      if (Math.abs(way) <= Math.abs(y - start.y) || way > 0 === isOpen()) {
        start = undefined;
        return;
      }
      start.ours = true;
      appear?.();
      panel.parentElement!.toggleAttribute('data-swiping', true);
    }
    event.preventDefault();
    if (event.timeStamp > last.time) {
      last = { x, time: event.timeStamp, speed: (x - last.x) / (event.timeStamp - last.time) };
    }
    const shown = (isOpen() ? panel.offsetWidth : 0) + way;
    panel.style.translate = `${Math.min(0, shown - panel.offsetWidth)}px`;
  };
  const end = (event: TouchEvent) => {
    const movement = start;
    start = undefined;
    if (!movement?.ours) return;
    const shown = (isOpen() ? panel.offsetWidth : 0) + last.x - movement.x;
    const speed = event.timeStamp - last.time > 80 ? 0 : last.speed;
    panel.parentElement!.removeAttribute('data-swiping');
    panel.style.translate = '';
    if (event.type === 'touchcancel') return;
    settle(Math.abs(speed) > flick ? speed > 0 : shown > panel.offsetWidth / 2);
  };

  const undo = new AbortController();
  const heard = { touchstart: begin, touchmove: move, touchend: end, touchcancel: end };
  followTouches(frame, heard, { signal: undo.signal, takesMoves: true });
  return () => undo.abort();
}
