import { useEffect, useState } from 'preact/hooks';

/**
 * How many frames the view has stood, up to that many: a long view that draws a part in each holds up nobody.
 * From 0 on. While it is held the next part waits for something that matters more.
 */
export function useDrawingSteps(last: number, isHeld = false): number {
  const [step, setStep] = useState(0);
  useEffect(() => {
    if (step >= last || isHeld) return;
    let timer: ReturnType<typeof setTimeout>;
    // After the frame that shows the step before.
    const frame = requestAnimationFrame(() => {
      timer = setTimeout(() => setStep(step + 1));
    });
    return () => {
      cancelAnimationFrame(frame);
      clearTimeout(timer);
    };
  }, [step, last, isHeld]);
  return step;
}
