/*
 * Draws a pressable chip that takes its colours from two CSS variables, the given colour and a
 * darker one computed from it, and hands `isOn`, `onTap` and `testId` on to `Pressable` untouched.
 */
import { Pressable } from '../ui/inputs/buttons.tsx';
import { darkenColour } from '../ui/look/colours.ts';
import css from './type-chip.module.css';

interface TypeChipProps {
  readonly label: string;
  readonly colour: string;
  readonly isOn: boolean;
  readonly small?: boolean;
  readonly onTap: () => void;
  readonly testId: string;
}

/** One of the types of references, in its colour. */
export function TypeChip({ colour, small, label, ...press }: TypeChipProps) {
  return (
    <Pressable
      {...press}
      class={`${css.chip} ${small ? css.small : ''}`}
      style={{ '--type': colour, '--dark': darkenColour(colour) }}
    >
      {label}
    </Pressable>
  );
}
