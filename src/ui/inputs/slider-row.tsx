import css from './slider-row.module.css';

interface SliderRowProps {
  readonly label: string;
  readonly min: number;
  readonly max: number;
  readonly value: number;
  /** Called with a whole number at each movement. */
  readonly onChange: (value: number) => void;
  readonly testId?: string;
}

/** A slider for whole numbers, with its label before it and its value behind. */
export function SliderRow({ label, min, max, value, onChange, testId }: SliderRowProps) {
  return (
    <label class={css.row}>
      <span class={css.label}>{label}</span>
      <input
        type="range"
        class={css.slider}
        min={min}
        max={Math.max(min + 1, max)}
        value={value}
        data-testid={testId}
        onInput={(event) => onChange(Math.round(event.currentTarget.valueAsNumber))}
      />
      <output class={css.value}>{Math.round(value)}</output>
    </label>
  );
}
