import { Slider } from './slider.tsx';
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
      <Slider
        label={label}
        min={min}
        max={Math.max(min + 1, max)}
        step={1}
        value={value}
        testId={testId}
        onInput={(moved) => onChange(Math.round(moved))}
      />
      <output class={css.value}>{Math.round(value)}</output>
    </label>
  );
}
