type TouchType = 'touchstart' | 'touchmove' | 'touchend' | 'touchcancel';

interface TouchOptions {
  readonly signal: AbortSignal;
  /** Movements may be taken from the browser, which then scrolls nothing. */
  readonly takesMoves?: boolean;
}

/**
 * Follows the fingers that go down within an element, each to its end. The browser tells of a finger only to
 * what it touched first; once that is taken away, as when a picture comes in its place, nobody around it
 * hears any more.
 */
export function followTouches(
  element: HTMLElement,
  heard: Readonly<Record<TouchType, (event: TouchEvent) => void>>,
  { signal, takesMoves = false }: TouchOptions,
): void {
  const hear = (event: TouchEvent) => heard[event.type as TouchType](event);
  const hearRemoved = (event: TouchEvent) => {
    if (!element.contains(event.target as Element)) hear(event);
  };
  const listen = (target: HTMLElement, listener: typeof hear) => {
    for (const type of ['touchmove', 'touchend', 'touchcancel'] as const) {
      target.addEventListener(type, listener, { signal, passive: !takesMoves });
    }
  };
  listen(element, hear);
  const begin = (event: TouchEvent) => {
    listen(event.target as HTMLElement, hearRemoved);
    hear(event);
  };
  element.addEventListener('touchstart', begin, { signal, passive: true });
}
