type TouchType = 'touchstart' | 'touchmove' | 'touchend' | 'touchcancel';

interface TouchOptions {
  readonly signal: AbortSignal;
  /** The `touchmove` handler may call `preventDefault`, so that the browser does not scroll. */
  readonly takesMoves?: boolean;
}

/**
 * Follows the fingers that go down within an element until they are lifted. The browser sends all events of a finger
 * to the element that it touched first. Once that is removed, as when a picture replaces its placeholder, the events
 * no longer bubble to the elements around it.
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
