/*
 * Draws one tappable line of a sheet as a button with an icon and a label; what a tap does,
 * closing included, is up to `onTap`.
 */
import { type IconCommands, PathIcon } from '../look/icons.tsx';
import css from './sheet-row.module.css';

interface SheetRowProps {
  readonly icon: IconCommands;
  readonly label: string;
  readonly testId: string;
  readonly onTap: () => void;
}

/** One of the actions in a sheet. */
export function SheetRow({ icon, label, testId, onTap }: SheetRowProps) {
  return (
    <button type="button" class={css.row} data-testid={testId} onClick={() => onTap()}>
      <PathIcon commands={icon} />
      {label}
    </button>
  );
}
