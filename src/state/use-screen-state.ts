import { useEffect, useLayoutEffect, useRef, useState } from 'preact/hooks';
import { onNetworkBack } from '../platform/phone-events.ts';
import { useUnsavedInput } from '../ui/layers/dialogs.tsx';
import { useLayerClosed, useReturn } from '../ui/layers/layers.tsx';
import type { ScreenState } from './screen-state.ts';

/**
 * The view's state object: made at the first render, closed when the view unmounts or its page begins to close. The
 * user is asked first when that would lose what they typed into a form.
 */
export function useScreenState<T extends ScreenState>(create: () => T): T {
  const [state] = useState(create);
  // `useEffect` runs only after the next frame: a view that unmounts before that would never close its state.
  useLayoutEffect(() => () => state.close(), [state]);
  useLayerClosed(() => state.close());
  useUnsavedInput(() => state.unsavedForm);
  return state;
}

/** The same for a state that loads as soon as its view is there. */
export function useLoadedState<T extends ScreenState & { load(): Promise<void> }>(create: () => T): T {
  const state = useScreenState(create);
  useEffect(() => void state.load(), [state]);
  return state;
}

/** The same for what may be changed elsewhere, as on another phone: it looks again each time the user comes back. */
export function useFollowingState<
  T extends ScreenState & { load(): Promise<void>; comeBack(leftAt: number): unknown },
>(create: () => T): T {
  const state = useLoadedState(create);
  useReturn((leftAt) => void state.comeBack(leftAt));
  return state;
}

/**
 * For what a page shows beside its main content. It may have failed to load on its own: `load` runs again when the
 * network or the user is back, and should request only what is missing.
 */
export function useMissing(load: () => void): void {
  const latest = useRef(load);
  latest.current = load;
  useEffect(() => onNetworkBack(() => latest.current()), []);
  useReturn(load);
}
