import { Pressable } from '../../../ui/inputs/buttons.tsx';
import { icons, PathIcon } from '../../../ui/look/icons.tsx';
import css from './add-content-button.module.css';

/** Below all blocks of the card. */
export const AddContentButton = ({ isDark, onTap }: { isDark: boolean; onTap: () => void }) => (
  <Pressable class={`${css.add} ${isDark ? css.dark : ''}`} testId="editor-add" onTap={onTap}>
    <PathIcon commands={icons.add} size={20} />
    添加内容
  </Pressable>
);
