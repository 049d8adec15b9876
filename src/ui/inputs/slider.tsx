import css from './slider.module.css';

interface SliderProps {
  readonly value: number;
  readonly min: number;
  readonly max: number;
  readonly step: number;
  readonly label: string;
  /** For screen readers: what the value means. */
  readonly valueText: string;
  /** Called at each movement, not only at the end. */
  readonly onInput: (value: number) => void;
  readonly testId?: string;
}

export function Slider({ label, valueText, onInput, testId, ...range }: SliderProps) {
  return (
    <input
      type="range"
      {...range}
      class={css.slider}
      aria-label={label}
      aria-valuetext={valueText}
      data-testid={testId}
      onInput={(event) => onInput(event.currentTarget.valueAsNumber)}
    />
  );
}
