import type { ComponentChildren } from 'preact';
import { useEffect, useRef } from 'preact/hooks';
import { followTouches } from './follow-touches.ts';

interface Sample {
  readonly position: number;
  readonly time: number;
}

const slop = 6;
/** After a longer rest the finger has no speed any more. */
const restMs = 80;
/** The browser sends the click that belongs to a drag within this time after its end. */
const clickDelayMs = 100;

/** Follows one finger along one axis. The owner keeps it for as long as the view lives. */
export class AxisDragTracker {
  readonly axis: 'vertical' | 'horizontal';
  /** Only a movement down, or to the right, starts a drag. */
  readonly forwardOnly: boolean;
  #pointer: number | undefined;
  #start = 0;
  #dragging = false;
  #last: Sample | undefined;
  #previous: Sample | undefined;
  #justEnded: ReturnType<typeof setTimeout> | undefined;

  constructor(axis: 'vertical' | 'horizontal', forwardOnly = false) {
    this.axis = axis;
    this.forwardOnly = forwardOnly;
  }

  get dragging(): boolean {
    return this.#dragging;
  }

  /** A drag ended a moment ago: a click that arrives now belongs to it. */
  get justEnded(): boolean {
    return this.#justEnded !== undefined;
  }

  /**
   * True when it follows this pointer from now on. `isOnly` says that no other pointer is down: if one is still
   * followed, its end was missed, as when its element was removed.
   */
  begin(pointer: number, position: number, time: number, isOnly = false): boolean {
    if (this.#pointer !== undefined && !isOnly) return false;
    this.#pointer = pointer;
    this.#start = position;
    this.#dragging = false;
    this.#last = { position, time };
    this.#previous = undefined;
    this.#forgetEnd();
    return true;
  }

  /** The distance from the start; `undefined` until the movement counts as a drag. */
  move(pointer: number, position: number, time: number): number | undefined {
    if (pointer !== this.#pointer) return undefined;
    const offset = position - this.#start;
    if (!this.#dragging && (this.forwardOnly ? offset : Math.abs(offset)) < slop) return undefined;
    this.#dragging = true;
    this.#previous = this.#last;
    this.#last = { position, time };
    return offset;
  }

  /** After a drag: its speed at the end in pixels a millisecond, when there is one. */
  end(pointer: number, time: number): { readonly velocity: number | undefined } | undefined {
    if (pointer !== this.#pointer) return undefined;
    this.#pointer = undefined;
    if (!this.#dragging) return undefined;
    this.#dragging = false;
    this.#justEnded = setTimeout(() => this.#forgetEnd(), clickDelayMs);
    const [last, previous] = [this.#last, this.#previous];
    if (!last || !previous) return { velocity: undefined };
    if (time - last.time > restMs) return { velocity: 0 };
    return { velocity: (last.position - previous.position) / Math.max(1, last.time - previous.time) };
  }

  #forgetEnd(): void {
    clearTimeout(this.#justEnded);
    this.#justEnded = undefined;
  }
}

interface AxisDragProps {
  readonly tracker: AxisDragTracker;
  readonly canStart?: () => boolean;
  /** A finger is followed from now on: stop what still moves. */
  readonly onBegin?: () => void;
  readonly onUpdate: (offset: number) => void;
  readonly onEnd: (velocity: number | undefined) => void;
  readonly class?: string;
  readonly children: ComponentChildren;
}

/** Reports drags, while the content still scrolls and takes taps as usual. */
export function AxisDragListener(props: AxisDragProps) {
  const box = useRef<HTMLDivElement>(null);
  const latest = useRef(props);
  latest.current = props;
  useEffect(() => followDrags(box.current!, () => latest.current), []);
  return (
    <div ref={box} class={props.class}>
      {props.children}
    </div>
  );
}

type Point = { clientX: number; clientY: number };

const mouse = -1;

function followDrags(box: HTMLElement, owner: () => AxisDragProps): () => void {
  const along = ({ clientX, clientY }: Point) => (owner().tracker.axis === 'vertical' ? clientY : clientX);
  const begin = (pointer: number, point: Point, time: number, isOnly: boolean) => {
    const { tracker, canStart, onBegin } = owner();
    if (canStart?.() !== false && tracker.begin(pointer, along(point), time, isOnly)) onBegin?.();
  };
  const move = (pointer: number, point: Point, time: number) => {
    const offset = owner().tracker.move(pointer, along(point), time);
    if (offset !== undefined) owner().onUpdate(offset);
  };
  const end = (pointer: number, time: number) => {
    const ended = owner().tracker.end(pointer, time);
    if (ended) owner().onEnd(ended.velocity);
  };

  // Scrolling ends a finger's pointer events; its touch events go on.
  const onTouch = (event: TouchEvent) => {
    for (const touch of event.changedTouches) {
      if (event.type === 'touchstart') {
        begin(touch.identifier, touch, event.timeStamp, event.touches.length === 1);
      } else if (event.type === 'touchmove') move(touch.identifier, touch, event.timeStamp);
      else end(touch.identifier, event.timeStamp);
    }
  };
  let release = (_event?: PointerEvent) => {};
  const onMouseDown = (event: PointerEvent) => {
    if (event.pointerType === 'touch' || event.buttons !== 1) return;
    begin(mouse, event, event.timeStamp, true);
    // The mouse may leave the box while its button is down.
    const onMove = (next: PointerEvent) => move(mouse, next, next.timeStamp);
    const pressed = new AbortController();
    release = (up) => {
      pressed.abort();
      end(mouse, up?.timeStamp ?? event.timeStamp);
    };
    document.addEventListener('pointermove', onMove, pressed);
    document.addEventListener('pointerup', release, pressed);
    document.addEventListener('pointercancel', release, pressed);
  };

  const undo = new AbortController();
  followTouches(
    box,
    { touchstart: onTouch, touchmove: onTouch, touchend: onTouch, touchcancel: onTouch },
    undo,
  );
  box.addEventListener('pointerdown', onMouseDown, undo);
  return () => {
    undo.abort();
    release();
  };
}
