import { Pressable } from '../../ui/inputs/buttons.tsx';
import { type IconCommands, PathIcon } from '../../ui/look/icons.tsx';
import css from './bookings-shell.module.css';

interface BookingsIconButtonProps {
  readonly icon: IconCommands;
  readonly label: string;
  readonly onTap?: () => void;
  readonly filled?: boolean;
  readonly size?: number;
  readonly testId?: string;
}

/** A button of the ledger's bar: an icon in a round touch area of 40 px. */
export function BookingsIconButton({ icon, filled, size = 20, ...press }: BookingsIconButtonProps) {
  return (
    <Pressable {...press} class={css.iconButton!}>
      <PathIcon commands={icon} filled={filled} size={size} strokeWidth={2} />
    </Pressable>
  );
}
