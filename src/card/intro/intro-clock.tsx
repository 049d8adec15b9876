import { type ComponentChildren, createContext, type RefObject } from 'preact';
import { useContext, useLayoutEffect, useMemo, useRef } from 'preact/hooks';

/** The clock for the entrance of a card's parts. The browser runs the animations: nothing is redrawn. */
class IntroClock {
  readonly lengthMs: number;
  readonly #time: Animation;

  constructor(lengthMs: number, onEnd: () => void) {
    this.lengthMs = lengthMs;
    this.#time = new Animation(new KeyframeEffect(null, null, { duration: lengthMs }));
    this.#time.onfinish = onEnd;
    // It begins with the first frame that shows the parts, however long they take to draw.
    this.#time.play();
  }

  /** A part that is drawn later joins in where the others are. */
  async join(motion: Animation): Promise<void> {
    await this.#time.ready.catch(() => {});
    if (motion.playState !== 'idle') motion.startTime = this.#time.startTime;
  }

  stop(): void {
    this.#time.cancel();
  }
}

const IntroClockContext = createContext<IntroClock | undefined>(undefined);

interface IntroClockScopeProps {
  /** How long the entrance takes; `undefined` when there is none. */
  readonly lengthMs: number | undefined;
  readonly onEnd: () => void;
  readonly children: ComponentChildren;
}

/** Lets all parts inside enter by one clock. */
export function IntroClockScope({ lengthMs, onEnd, children }: IntroClockScopeProps) {
  const clock = useMemo(
    () => (lengthMs === undefined ? undefined : new IntroClock(lengthMs, onEnd)),
    [lengthMs, onEnd],
  );
  useLayoutEffect(() => () => clock?.stop(), [clock]);
  return <IntroClockContext.Provider value={clock}>{children}</IntroClockContext.Provider>;
}

/** How long the entrance that is under way takes; nothing when all parts stand in their places. */
export const useIntroLength = (): number | undefined => useContext(IntroClockContext)?.lengthMs;

/** Where a value is at which time; an own easing counts from there to the next stop. */
type IntroStop = readonly [ms: number, value: number, easing?: string];

interface IntroTrack {
  readonly stops: readonly IntroStop[];
  readonly easing?: string;
  /** How a style writes the value. */
  readonly css?: (value: number) => string;
}

/** Tracks by the CSS property that they animate. Browsers move an element first, then turn and scale it. */
export type IntroMotion = Readonly<Record<string, IntroTrack>>;

const writings: Readonly<Record<string, (value: number) => string>> = {
  translate: (y) => `0 ${y}px`,
  rotate: (degrees) => `${degrees}deg`,
};

/**
 * Lets an element enter: before the first stop of a track it has the first value, after the last one the
 * last. Without an entrance under way nothing moves. Later changes of `motion` are ignored.
 */
export function useIntroMotion(motion: IntroMotion): RefObject<HTMLDivElement | null> {
  const element = useRef<HTMLDivElement>(null);
  const clock = useContext(IntroClockContext);
  useLayoutEffect(() => {
    if (!clock) return;
    const running = Object.entries(motion).map(([style, track]) => animate(element.current!, style, track));
    for (const one of running) void clock.join(one);
    return () => {
      for (const one of running) one.cancel();
    };
  }, [clock]);
  return element;
}

function animate(element: Element, style: string, { stops, easing = 'linear', css }: IntroTrack): Animation {
  const write = css ?? writings[style] ?? String;
  const start = stops[0]![0];
  const duration = stops.at(-1)![0] - start;
  const keyframes = stops.map(([ms, value, own]) => ({
    offset: (ms - start) / duration,
    [style]: write(value),
    easing: own ?? easing,
  }));
  return element.animate(keyframes, { delay: start, duration, fill: 'both' });
}
