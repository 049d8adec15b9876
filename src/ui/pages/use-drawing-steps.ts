import { useEffect, useState } from 'preact/hooks';

/** Views with a part to draw, in the order of their asking. */
const waiting = new Set<() => void>();
let isTurnComing = false;

/** One view draws in each frame: the parts of several together would hold up the page. */
function bringTurn(): void {
  if (isTurnComing || waiting.size === 0) return;
  isTurnComing = true;
  // After the frame that shows the part before.
  requestAnimationFrame(() => {
    setTimeout(() => {
      isTurnComing = false;
      const [draw] = waiting;
      if (!draw) return;
      waiting.delete(draw);
      bringTurn();
      draw();
    });
  });
}

/**
 * How many parts a long view may have drawn by now, up to that many: one that draws a part at a time holds up nobody.
 * From 0 on. While it is held the next part waits for something that matters more.
 */
export function useDrawingSteps(last: number, isHeld = false): number {
  const [step, setStep] = useState(0);
  useEffect(() => {
    if (step >= last || isHeld) return;
    const draw = () => setStep(step + 1);
    waiting.add(draw);
    bringTurn();
    return () => void waiting.delete(draw);
  }, [step, last, isHeld]);
  return step;
}
