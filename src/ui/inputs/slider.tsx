import css from './slider.module.css';

interface SliderProps {
  readonly value: number;
  readonly min: number;
  readonly max: number;
  readonly step: number;
  readonly label: string;
  /** What the value means, for those who hear it. */
  readonly valueText: string;
  /** Told each value on the way. */
  readonly onInput: (value: number) => void;
  readonly testId?: string;
}

/** A value on a line. */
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
