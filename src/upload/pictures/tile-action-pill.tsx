import { Pressable } from '../../ui/inputs/buttons.tsx';
import css from './tile-action-pill.module.css';

interface TileActionProps {
  readonly label: string;
  /** "light" and "dark" are for actions, the others for a role that the picture has. */
  readonly tone: 'light' | 'dark' | 'example' | 'lighting';
  readonly isOn?: boolean;
  readonly onTap?: () => void;
  readonly testId: string;
}

/** A small button over a picture. */
export function TileActionPill({ label, tone, ...press }: TileActionProps) {
  return (
    <Pressable {...press} class={`${css.pill} ${css[tone]}`}>
      {label}
    </Pressable>
  );
}
