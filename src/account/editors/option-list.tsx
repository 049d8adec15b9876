import { icons, PathIcon } from '../../ui/look/icons.tsx';
import css from './option-list.module.css';

interface OptionListProps {
  readonly options: ReadonlyMap<string, string>;
  readonly value: string | undefined;
  readonly onSelect?: (value: string) => void;
  /** The start of each option's test id: "-" and its value follow it. */
  readonly keyPrefix: string;
  readonly label: string;
}

/** One of a few, below each other, the current one ticked. */
export function OptionList({ options, value, onSelect, keyPrefix, label }: OptionListProps) {
  return (
    <fieldset class={css.list} aria-label={label}>
      {[...options].map(([option, text]) => (
        <button
          key={option}
          type="button"
          class={css.option}
          aria-pressed={option === value}
          disabled={!onSelect}
          data-testid={`${keyPrefix}-${option}`}
          onClick={() => onSelect?.(option)}
        >
          {text}
          {option === value && <PathIcon commands={icons.check} size={20} strokeWidth={2.2} />}
        </button>
      ))}
    </fieldset>
  );
}
