import css from './spinner.module.css';

interface SpinnerProps {
  readonly size?: number;
  readonly stroke?: number;
  /** What is being waited for, for screen readers; without it the spinner is decoration. */
  readonly label?: string;
  /** Comes into view only when the wait is long enough to notice: most ends sooner. */
  readonly late?: boolean;
  readonly testId?: string;
}

/** An endless progress ring in the colour of the text around it. */
export function Spinner({ size = 28, stroke = 2.5, label, late, testId }: SpinnerProps) {
  const radius = (size - stroke) / 2;
  const meaning = label === undefined ? {} : ({ role: 'progressbar', 'aria-label': label } as const);
  return (
    <span class={`${css.spinner} ${late ? css.late : ''}`} data-testid={testId} {...meaning}>
      <svg
        class={css.ring}
        width={size}
        height={size}
        fill="none"
        stroke="currentColor"
        stroke-width={stroke}
        stroke-linecap="round"
        aria-hidden="true"
      >
        <circle cx={size / 2} cy={size / 2} r={radius} pathLength={100} stroke-dasharray="70 100" />
      </svg>
    </span>
  );
}
