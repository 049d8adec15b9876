/*
 * A press on a tile starts a timer. If that runs out before the finger has lifted or strayed,
 * `lift` puts a copy of the tile on the page and fills `drag`, which from then on tells a carried
 * tile from a press or a swipe. `follow` moves the copy and lets `aim` pick the tile beneath,
 * while a frame loop scrolls near the edges. `end` and the undo both clean up through `drop`.
 */
import { dropTapOfThisFinger } from './long-press.ts';
import { scrollNearEdge } from './scroll-near-edge.ts';
import { scrollerOf } from './scroller-of.ts';
import css from './tile-drag.module.css';

const holdMs = 500;
const slop = 10;

interface Drag {
  readonly pointer: number;
  readonly tile: HTMLElement;
  /** What the finger carries: the tile itself stays in its place. */
  readonly copy: HTMLElement;
  readonly startX: number;
  readonly startY: number;
  x: number;
  y: number;
  target: HTMLElement | undefined;
}

/**
 * Lets a finger, or the mouse, that rests on a tile lift it and drop it on another one; a swipe scrolls as
 * ever. Tiles carry their id as `data-tile`. Returns the undo.
 */
export function followTileDrag(grid: HTMLElement, onDrop: (from: string, to: string) => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let start = { x: 0, y: 0 };
  let drag: Drag | undefined;
  let frame = 0;

  const begin = (event: PointerEvent) => {
    // Comes before the checks, so that a second finger calls off a hold that is still waiting.
    clearTimeout(timer);
    const tile = (event.target as Element).closest<HTMLElement>('[data-tile]');
    if (!tile || drag || !event.isPrimary || event.button !== 0) return;
    start = { x: event.clientX, y: event.clientY };
    timer = setTimeout(() => lift(tile, event.pointerId), holdMs);
  };

  const lift = (tile: HTMLElement, pointer: number) => {
    dropTapOfThisFinger();
    // The grid goes on hearing this pointer when it is beyond the grid's edge.
    grid.setPointerCapture(pointer);
    const { left, top, width } = tile.getBoundingClientRect();
    const copy = tile.cloneNode(true) as HTMLElement;
    // Hit testing passes over inert content. Otherwise `aim` would find the copy, which is outside
    // the grid, and never have a target.
    copy.inert = true;
    copy.classList.add(css.copy!);
    Object.assign(copy.style, { left: `${left}px`, top: `${top}px`, width: `${width}px` });
    for (const element of copy.querySelectorAll('[data-testid]')) element.removeAttribute('data-testid');
    document.body.append(copy);
    tile.classList.add(css.lifted!);
    // `...start` gives `x` and `y` a value, as the frame loop may need them before the finger
    // moves.
    drag = { pointer, tile, copy, startX: start.x, startY: start.y, ...start, target: undefined };
    frame = requestAnimationFrame(scrollOn);
  };

  const follow = (event: PointerEvent) => {
    // A move of 6 by 8 px is exactly 10 and keeps the timer; 6 by 9 px ends it.
    if (!drag && Math.hypot(event.clientX - start.x, event.clientY - start.y) > slop) clearTimeout(timer);
    if (event.pointerId !== drag?.pointer) return;
    Object.assign(drag, { x: event.clientX, y: event.clientY });
    drag.copy.style.translate = `${drag.x - drag.startX}px ${drag.y - drag.startY}px`;
    aim(drag);
  };

  const aim = (now: Drag) => {
    const under = document.elementFromPoint(now.x, now.y)?.closest<HTMLElement>('[data-tile]');
    // Over its own place, or over a tile of another grid, the carried tile has no target.
    const target = under && under !== now.tile && grid.contains(under) ? under : undefined;
    if (target === now.target) return;
    now.target?.classList.remove(css.target!);
    target?.classList.add(css.target!);
    now.target = target;
  };

  const scrollOn = () => {
    if (!drag) return;
    // Scrolling brings other tiles under a finger that is still, without a pointermove that would
    // aim again.
    if (scrollNearEdge(scrollerOf(grid), drag.y)) aim(drag);
    frame = requestAnimationFrame(scrollOn);
  };

  const end = (event: PointerEvent) => {
    clearTimeout(timer);
    if (event.pointerId !== drag?.pointer) return;
    // Read before `drop`, which empties `drag`.
    const { tile, target } = drag;
    drop();
    // A cancelled pointer has cleaned up as well by now, but drops nothing.
    if (event.type === 'pointerup' && target) onDrop(tile.dataset.tile!, target.dataset.tile!);
  };

  const drop = () => {
    cancelAnimationFrame(frame);
    drag?.copy.remove();
    drag?.tile.classList.remove(css.lifted!);
    drag?.target?.classList.remove(css.target!);
    drag = undefined;
  };

  /** A finger that carries a tile neither scrolls nor pulls the page down. */
  const hold = (event: TouchEvent) => {
    if (!drag) return;
    event.preventDefault();
    event.stopPropagation();
  };

  const undo = new AbortController();
  const listen = { signal: undo.signal };
  grid.addEventListener('pointerdown', begin, listen);
  grid.addEventListener('pointermove', follow, listen);
  grid.addEventListener('pointerup', end, listen);
  grid.addEventListener('pointercancel', end, listen);
  // In a passive listener the `preventDefault` of `hold` would have no effect.
  grid.addEventListener('touchmove', hold, { ...listen, passive: false });
  grid.addEventListener('contextmenu', (event) => event.preventDefault(), listen);
  return () => {
    undo.abort();
    clearTimeout(timer);
    drop();
  };
}
