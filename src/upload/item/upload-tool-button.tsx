import { Pressable } from '../../ui/inputs/buttons.tsx';
import { type IconCommands, PathIcon } from '../../ui/look/icons.tsx';
import css from './upload-tool-button.module.css';

interface UploadToolProps {
  readonly icon: IconCommands;
  readonly label: string;
  /** Without an action the tool can't be used now. */
  readonly onTap?: () => void;
  readonly testId: string;
}

/** One of the tools below the selected picture. */
export function UploadToolButton({ icon, label, ...press }: UploadToolProps) {
  return (
    <Pressable {...press} class={css.tool!}>
      <PathIcon commands={icon} size={16} />
      {label}
    </Pressable>
  );
}
