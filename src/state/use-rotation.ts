import { useEffect, useLayoutEffect, useState } from 'preact/hooks';
import { asksForLessMotion } from '../platform/phone-events.ts';
import { Rotation } from './rotation.ts';

interface RotationOptions {
  readonly everyMs: number;
  readonly isPlaying: boolean;
  /** A new list begins with its first thing; else the place in it stays. */
  readonly startsAnew?: boolean;
}

/** Shows the things of a list in turn, until the view is gone. */
export function useRotation(
  list: readonly unknown[],
  { everyMs, isPlaying, startsAnew }: RotationOptions,
): Rotation {
  const [rotation] = useState(() => new Rotation(everyMs, asksForLessMotion));
  useLayoutEffect(
    () => rotation.begin(list.length, startsAnew ? 0 : undefined),
    [rotation, list, startsAnew],
  );
  useEffect(() => {
    rotation.play(isPlaying);
    return () => rotation.play(false);
  }, [rotation, isPlaying]);
  return rotation;
}
