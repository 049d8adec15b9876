import { Pressable } from '../../ui/inputs/buttons.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import type { CardView } from '../model/card-view.ts';
import css from './card-page.module.css';

interface CardTopBarProps {
  readonly card: CardView;
  readonly onClose: () => void;
}

/** What can be done with the card as a whole. */
export function CardTopBar({ card, onClose }: CardTopBarProps) {
  return (
    <div class={css.bar} style={{ color: card.theme.textColour }}>
      <Pressable class={css.barButton!} label="返回" testId="card-back" onTap={onClose}>
        <PathIcon commands={icons.back} />
      </Pressable>
    </div>
  );
}
