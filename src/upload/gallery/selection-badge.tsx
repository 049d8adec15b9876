import { Pressable } from '../../ui/inputs/buttons.tsx';
import css from './selection-badge.module.css';

interface SelectionBadgeProps {
  /** Its place in the choice; 0 when it isn't chosen. */
  readonly number: number;
  readonly isLarge?: boolean;
  readonly onTap: () => void;
  readonly testId: string;
}

export function SelectionBadge({ number, isLarge, ...press }: SelectionBadgeProps) {
  const looks = [css.badge, isLarge && css.large, number > 0 && css.chosen, number > 99 && css.long];
  return (
    <Pressable
      {...press}
      class={looks.filter(Boolean).join(' ')}
      label={number > 0 ? `已选第 ${number} 张` : '选择'}
      isOn={number > 0}
    >
      {number > 0 && <span data-testid="gallery-order">{number}</span>}
    </Pressable>
  );
}
