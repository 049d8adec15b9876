/** For Safari, which has no `requestIdleCallback`: two frames later, what a tap has changed is drawn. */
const soonMs = 32;

/** Calls back once the phone has nothing better to do; returns the undo. */
export function onIdle(listener: () => void): () => void {
  if ('requestIdleCallback' in globalThis) {
    const request = requestIdleCallback(listener);
    return () => cancelIdleCallback(request);
  }
  const timer = setTimeout(listener, soonMs);
  return () => clearTimeout(timer);
}

/** Resolves once the phone has nothing better to do. */
export const whenIdle = (): Promise<void> => new Promise(onIdle);
