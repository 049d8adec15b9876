import { useEffect, useState } from 'preact/hooks';

/** Runs the action once the next frame is shown; returns the undo. */
export function afterFrame(action: () => void): () => void {
  let timer: ReturnType<typeof setTimeout>;
  const frame = requestAnimationFrame(() => {
    timer = setTimeout(action);
  });
  return () => {
    cancelAnimationFrame(frame);
    clearTimeout(timer);
  };
}

/** True until the view's first frame is shown. What is out of sight at first can be drawn after that. */
export function useFirstFrame(): boolean {
  const [isFirst, setFirst] = useState(true);
  useEffect(() => afterFrame(() => setFirst(false)), []);
  return isFirst;
}

/** The views that have parts left to draw. They take turns: a frame draws one part. */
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
 * For a long view that draws its parts one after the other, so that it does not block the page: the part that may be
 * drawn by now, from 0 to `last`. With `isHeld` the next part waits for something that matters more.
 */
export function useDrawingSteps(last: number, isHeld = false): number {
  const [step, setStep] = useState(0);
  useEffect(() => {
    if (step >= last || isHeld) return;
    const drawNext = () => setStep(step + 1);
    waiting.add(drawNext);
    takeTurns();
    return () => void waiting.delete(drawNext);
  }, [step, last, isHeld]);
  return step;
}
