const slop = 8;
/** In pixels a second, when the finger lifts: a slower sideways drag does not turn the page. */
const turnSpeed = 300;
/** The speed is measured over this time: a finger that rests before it lifts does not turn the page. */
const speedMs = 100;
const longPressMs = 500;
/** So near to the left edge a drag opens the drawer instead. */
const drawerEdge = 20;

interface GridTouch {
  /** The next period, or the one before. */
  readonly shift: (direction: 1 | -1) => void;
  /** A long press on an element with `data-day`; `offset` is how far below its upper edge. */
  readonly longPress: (day: string, offset: number) => void;
}

/**
 * Sideways drags and long presses on a grid of days. The grid's `touch-action` leaves vertical scrolling to
 * the browser, which then sends `pointercancel`. Returns the undo.
 */
export function followGridTouch(grid: HTMLElement, { shift, longPress }: GridTouch): () => void {
  let start: { readonly x: number; readonly y: number } | undefined;
  let isDrag = false;
  let swallowsClick = false;
  let moves: { readonly x: number; readonly time: number }[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;

  const begin = (event: PointerEvent) => {
    swallowsClick = false;
    const fromEdge = event.clientX - grid.getBoundingClientRect().left;
    if (!event.isPrimary || event.button !== 0 || (event.pointerType === 'touch' && fromEdge <= drawerEdge)) {
      return;
    }
    start = { x: event.clientX, y: event.clientY };
    moves = [{ x: event.clientX, time: event.timeStamp }];
    const day = (event.target as Element).closest<HTMLElement>('[data-day]');
    if (!day) return;
    const offset = event.clientY - day.getBoundingClientRect().top;
    timer = setTimeout(() => {
      end();
      swallowsClick = true;
      longPress(day.dataset.day!, offset);
    }, longPressMs);
  };
  const move = (event: PointerEvent) => {
    if (!start || !event.isPrimary) return;
    const [aside, along] = [event.clientX - start.x, event.clientY - start.y];
    if (!isDrag) {
      if (Math.max(Math.abs(aside), Math.abs(along)) < slop) return;
      clearTimeout(timer);
      if (Math.abs(along) >= Math.abs(aside)) return end();
      isDrag = true;
      swallowsClick = true;
      grid.setPointerCapture(event.pointerId);
      grid.toggleAttribute('data-dragged', true);
    }
    moves = [
      ...moves.filter(({ time }) => event.timeStamp - time <= speedMs),
      { x: event.clientX, time: event.timeStamp },
    ];
    // The grid follows the finger only a quarter of the way: the next period is not drawn beside it yet.
    grid.style.translate = `${aside / 4}px`;
  };
  const release = (event: PointerEvent) => {
    const wasDrag = isDrag;
    const first = moves.find(({ time }) => event.timeStamp - time <= speedMs);
    end();
    if (!wasDrag || !first || event.timeStamp === first.time) return;
    const speed = ((event.clientX - first.x) / (event.timeStamp - first.time)) * 1000;
    if (Math.abs(speed) > turnSpeed) shift(speed < 0 ? 1 : -1);
  };
  const end = () => {
    clearTimeout(timer);
    start = undefined;
    isDrag = false;
    grid.removeAttribute('data-dragged');
    grid.style.translate = '';
  };
  // After a mouse drag or a long press the browser may still report a click.
  const click = (event: Event) => {
    if (!swallowsClick) return;
    swallowsClick = false;
    event.preventDefault();
    event.stopPropagation();
  };

  const undo = new AbortController();
  const listen = { signal: undo.signal };
  grid.addEventListener('pointerdown', begin, listen);
  grid.addEventListener('pointermove', move, listen);
  grid.addEventListener('pointerup', release, listen);
  grid.addEventListener('pointercancel', end, listen);
  grid.addEventListener('click', click, { ...listen, capture: true });
  grid.addEventListener('contextmenu', (event) => event.preventDefault(), listen);
  return () => {
    clearTimeout(timer);
    undo.abort();
  };
}
