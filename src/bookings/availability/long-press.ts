/**
 * Turns pointer events on a grid of days into long presses. A press on an enabled cell starts a
 * timer of 500 ms, which stops if the pointer moves more than 8 px, lifts or is cancelled. Once
 * the timer has fired, the next click is stopped on its way down to the cell, so that a long press
 * does not also count as a tap.
 */
const slop = 8;
const longPressMs = 500;

/**
 * Tells the day (`data-day`) on which a finger or the mouse rests. The click that may follow is swallowed.
 * Returns the undo.
 */
export function followLongPress(grid: HTMLElement, onLongPress: (day: string) => void): () => void {
  let start = { x: 0, y: 0 };
  let timer: ReturnType<typeof setTimeout> | undefined;
  let swallowsClick = false;

  const cancel = () => clearTimeout(timer);
  const begin = (event: PointerEvent) => {
    cancel();
    // A long press can end without a click. Without this reset the flag would stay set and swallow
    // the next real tap.
    swallowsClick = false;
    const cell = (event.target as Element).closest<HTMLElement>('[data-day]:not(:disabled)');
    if (!cell || !event.isPrimary || event.button !== 0) return;
    start = { x: event.clientX, y: event.clientY };
    timer = setTimeout(() => {
      swallowsClick = true;
      onLongPress(cell.dataset.day!);
    }, longPressMs);
  };
  const move = (event: PointerEvent) => {
    if (Math.hypot(event.clientX - start.x, event.clientY - start.y) > slop) cancel();
  };
  const click = (event: Event) => {
    if (swallowsClick) event.stopPropagation();
    swallowsClick = false;
  };

  const undo = new AbortController();
  const listen = { signal: undo.signal };
  grid.addEventListener('pointerdown', begin, listen);
  grid.addEventListener('pointermove', move, listen);
  grid.addEventListener('pointerup', cancel, listen);
  grid.addEventListener('pointercancel', cancel, listen);
  grid.addEventListener('click', click, { ...listen, capture: true });
  grid.addEventListener('contextmenu', (event) => event.preventDefault(), listen);
  return () => {
    // Aborting removes the listeners but not a running timer, which could still report a day
    // afterwards.
    cancel();
    undo.abort();
  };
}
