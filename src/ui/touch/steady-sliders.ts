/**
 * A slider jumps to where a finger touches it, even when that finger then scrolls the page. This sets it back.
 * Returns the undo.
 */
export function keepSlidersWhileScrolling(): () => void {
  let touched: readonly [slider: HTMLInputElement, value: string] | undefined;
  const onDown = ({ target, pointerType }: PointerEvent) => {
    const isSlider = target instanceof HTMLInputElement && target.type === 'range';
    touched = isSlider && pointerType === 'touch' ? [target, target.value] : undefined;
  };
  /** The browser scrolls with the finger from here on. */
  const onCancel = () => {
    if (!touched) return;
    const [slider, value] = touched;
    touched = undefined;
    if (slider.value === value) return;
    slider.value = value;
    for (const type of ['input', 'change']) slider.dispatchEvent(new Event(type, { bubbles: true }));
  };
  document.addEventListener('pointerdown', onDown, true);
  document.addEventListener('pointercancel', onCancel, true);
  return () => {
    document.removeEventListener('pointerdown', onDown, true);
    document.removeEventListener('pointercancel', onCancel, true);
  };
}
