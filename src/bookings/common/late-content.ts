import { effect, type ReadonlySignal, signal } from '@preact/signals';
import type { RefObject } from 'preact';
import { useEffect, useRef, useState } from 'preact/hooks';
import { onIdle } from '../../platform/idle-time.ts';
import { watchDrawing } from '../../ui/pages/near-screen.ts';
import { afterFrame } from '../../ui/pages/use-drawing-steps.ts';

/** Hidden blocks are drawn this long after the last change, so that they don't hold up further taps. */
const quietMs = 500;
const waiting = new Set<() => void>();
let quiet: ReturnType<typeof setTimeout> | undefined;
let stopIdle = () => {};

function drawWhenIdle(draw: () => void): void {
  waiting.add(draw);
  clearTimeout(quiet);
  stopIdle();
  quiet = setTimeout(drawNextWhenIdle, quietMs);
}

/** One block at a time: all at once would hold up a tap. */
function drawNextWhenIdle(): void {
  stopIdle = onIdle(() => {
    const [draw] = waiting;
    if (!draw) return;
    draw();
    drawNextWhenIdle();
  });
}

/**
 * A signal's value as a block of a long page shows it: at once in the block that was tapped, after the next
 * frame in blocks near the screen, else in an idle moment. So a tap never waits for blocks out of sight. The
 * block has `content-visibility: auto`, which tells when it comes near. `undefined` before the first drawing,
 * unless the block begins near the screen.
 */
export function useLateValue<T>(
  block: RefObject<HTMLElement | null>,
  source: ReadonlySignal<T>,
  beginsNear = false,
): T | undefined {
  const [, redraw] = useState(0);
  const shown = useRef(beginsNear ? source.peek() : undefined);
  useEffect(() => {
    const element = block.current!;
    let isNear = beginsNear;
    const draw = () => {
      waiting.delete(draw);
      if (!element.isConnected || shown.current === source.peek()) return;
      shown.current = source.peek();
      redraw((count) => count + 1);
    };
    const stop = effect(() => {
      if (source.value === shown.current) return;
      if (!isNear) drawWhenIdle(draw);
      else if (element.contains(document.activeElement)) draw();
      else afterFrame(draw);
    });
    const stopWatching = watchDrawing(element, (near) => {
      isNear = near;
      if (isNear) draw();
    });
    return () => {
      stop();
      waiting.delete(draw);
      stopWatching();
    };
  }, [block, source, beginsNear]);
  return shown.current;
}

const always = signal(true);

/** Whether the content of such a block is to be drawn yet. Once drawn it stays. */
export const useLateContent = (block: RefObject<HTMLElement | null>, beginsNear = false): boolean =>
  useLateValue(block, always, beginsNear) === true;
