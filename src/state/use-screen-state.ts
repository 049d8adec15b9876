import { useEffect, useLayoutEffect, useRef, useState } from 'preact/hooks';
import { onNetworkBack } from '../platform/phone-events.ts';
import { useUnsavedInput } from '../ui/layers/dialogs.tsx';
import { useLayerClosed, useReturn } from '../ui/layers/layers.tsx';
import type { ScreenState } from './screen-state.ts';

/**
 * The view's state object: made at its first drawing, closed when the view goes or its page begins to. Whoever would
 * lose with it what is typed into a form is asked first.
 */
export function useScreenState<T extends ScreenState>(create: () => T): T {
  const [state] = useState(create);
  // Other effects begin after the next frame: a view that is gone by then would never undo them.
  useLayoutEffect(() => () => state.close(), [state]);
  useLayerClosed(() => state.close());
  useUnsavedInput(() => state.unsavedForm);
  return state;
}

/** The same for a state that loads as soon as its view stands. */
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

/** What stands beside a page's main thing, and may have failed without it. `load` asks only for what is missing. */
export function useMissing(load: () => void): void {
  const latest = useRef(load);
  latest.current = load;
  useEffect(() => onNetworkBack(() => latest.current()), []);
  useReturn(load);
}
