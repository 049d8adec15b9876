/*
 * A button that shows a photo's number in the selection and reports taps; the selection itself
 * stays with the caller.
 */
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { GalleryOrderBadge } from '../../ui/inputs/switches.tsx';
import css from './selection-badge.module.css';

interface SelectionBadgeProps {
  /** Its number in the selection; 0 if it isn't selected. */
  readonly number: number;
  readonly isLarge?: boolean;
  readonly onTap: () => void;
  readonly testId: string;
}

/**
 * `press` holds just `onTap` and `testId`, as the other two properties only shape the label and
 * the badge.
 */
export function SelectionBadge({ number, isLarge, ...press }: SelectionBadgeProps) {
  return (
    <Pressable
      {...press}
      class={css.badge!}
      label={number > 0 ? `已选第 ${number} 张` : '选择'}
      isOn={number > 0}
    >
      <GalleryOrderBadge order={number} size={isLarge ? 28 : 24} />
    </Pressable>
  );
}
