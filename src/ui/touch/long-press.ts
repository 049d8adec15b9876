const pressMs = 500;
const slop = 10;

/**
 * Calls back with the target of a long press within the element, by a finger or the mouse. The mouse's right button
 * and the keyboard's menu key do the same. The tap that would follow is dropped. Returns the undo.
 */
export function followLongPress(element: HTMLElement, onPress: (target: Element) => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let start = { x: 0, y: 0 };
  let isTouch = false;

  const cancel = () => clearTimeout(timer);
  const begin = (event: PointerEvent) => {
    cancel();
    isTouch = event.pointerType === 'touch';
    if (!event.isPrimary || event.button !== 0) return;
    start = { x: event.clientX, y: event.clientY };
    const target = event.target as Element;
    timer = setTimeout(() => {
      dropTapOfThisFinger();
      onPress(target);
    }, pressMs);
  };
  const move = (event: PointerEvent) => {
    if (Math.hypot(event.clientX - start.x, event.clientY - start.y) > slop) cancel();
  };
  const openMenu = (event: Event) => {
    event.preventDefault();
    if (!isTouch) onPress(event.target as Element);
    isTouch = false;
  };
  const click = () => {
    isTouch = false;
  };

  const undo = new AbortController();
  const listen = { signal: undo.signal };
  element.addEventListener('pointerdown', begin, listen);
  element.addEventListener('pointermove', move, listen);
  element.addEventListener('pointerup', cancel, listen);
  element.addEventListener('pointercancel', cancel, listen);
  element.addEventListener('contextmenu', openMenu, listen);
  element.addEventListener('click', click, listen);
  undo.signal.addEventListener('abort', cancel);
  return () => undo.abort();
}

/** Drops the tap that lifting the finger makes: it could hit what has opened there, such as a menu. */
export function dropTapOfThisFinger(): void {
  const done = new AbortController();
  const listen = { capture: true, signal: done.signal };
  const drop = (event: Event) => {
    event.stopPropagation();
    event.preventDefault();
    done.abort();
  };
  document.addEventListener('click', drop, listen);
  document.addEventListener('pointerdown', () => done.abort(), listen);
}
