import { Pressable } from '../../../ui/inputs/buttons.tsx';
import { icons, PathIcon } from '../../../ui/look/icons.tsx';
import { Spinner } from '../../../ui/look/spinner.tsx';
import css from './add-content-button.module.css';

interface AddContentButtonProps {
  readonly isDark: boolean;
  /** Something is being added: another tap would add it twice. */
  readonly busy: boolean;
  readonly onTap: () => void;
}

/** Below all blocks of the card. */
export const AddContentButton = ({ isDark, busy, onTap }: AddContentButtonProps) => (
  <Pressable class={`${css.add} ${isDark ? css.dark : ''}`} testId="editor-add" busy={busy} onTap={onTap}>
    {busy ? <Spinner size={20} stroke={2} /> : <PathIcon commands={icons.add} size={20} />}
    添加内容
  </Pressable>
);
