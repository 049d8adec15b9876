import css from './slider.module.css';

interface SliderProps {
  readonly value: number;
  readonly min: number;
  readonly max: number;
  /** Without steps, 'any'. */
  readonly step: number | 'any';
  readonly label: string;
  /** For screen readers: what the value means, if the number doesn't say it. */
  readonly valueText?: string;
  /** Called at each movement, not only at the end. */
  readonly onInput: (value: number) => void;
  /** Called when the finger leaves it. */
  readonly onChange?: (value: number) => void;
  readonly testId?: string;
}

export function Slider({ label, valueText, onInput, onChange, testId, ...range }: SliderProps) {
  return (
    <input
      type="range"
      {...range}
      class={css.slider}
      aria-label={label}
      aria-valuetext={valueText}
      data-testid={testId}
      onInput={(event) => onInput(event.currentTarget.valueAsNumber)}
      onChange={onChange && ((event) => onChange(event.currentTarget.valueAsNumber))}
    />
  );
}
