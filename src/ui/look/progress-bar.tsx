import css from './progress-bar.module.css';

interface ProgressBarProps {
  /** From 0 to 1; without one nobody knows how long it takes. */
  readonly share?: number;
  readonly label: string;
}

export function ProgressBar({ share, label }: ProgressBarProps) {
  return (
    <progress
      class={`${css.bar} ${share === undefined ? css.running : ''}`}
      value={share}
      aria-label={label}
    />
  );
}
