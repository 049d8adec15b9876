import { useEffect, useState } from 'preact/hooks';

/** Once the next frame is shown; returns the undo. */
function afterFrame(action: () => void): () => void {
  let timer: ReturnType<typeof setTimeout>;
  const frame = requestAnimationFrame(() => {
    timer = setTimeout(action);
  });
  return () => {
    cancelAnimationFrame(frame);
    clearTimeout(timer);
  };
}

/** The views that have several parts left to draw. They take turns: a frame draws one part. */
const waiting = new Set<() => void>();
let isDrawing = false;

function takeTurns(): void {
  if (isDrawing) return;
  isDrawing = true;
  afterFrame(() => {
    isDrawing = false;
    const [next] = waiting;
    if (!next) return;
    waiting.delete(next);
    if (waiting.size > 0) takeTurns();
    next();
  });
}

/**
 * How many parts the view has had time to draw, up to that many: a long view that draws them one after the other holds
 * up nobody. From 0 on. While it is held the next part waits for something that matters more.
 */
export function useDrawingSteps(last: number, isHeld = false): number {
  const [step, setStep] = useState(0);
  useEffect(() => {
    if (step >= last || isHeld) return;
    const drawNext = () => setStep(step + 1);
    // Only what is out of sight at first comes in a single part.
    if (last === 1) return afterFrame(drawNext);
    waiting.add(drawNext);
    takeTurns();
    return () => void waiting.delete(drawNext);
  }, [step, last, isHeld]);
  return step;
}
