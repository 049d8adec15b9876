import { Pressable } from '../../ui/inputs/buttons.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import css from './card-pills.module.css';

interface PillProps {
  readonly onTap: () => void;
}

/** Ends the entrance of a card. */
export const IntroSkipButton = ({ onTap }: PillProps) => (
  <Pressable class={css.pill!} testId="card-intro-skip" onTap={onTap}>
    跳过
  </Pressable>
);

/** Starts the background film in low data mode. */
export const MotionBackgroundBadge = ({ onTap }: PillProps) => (
  <Pressable class={`${css.pill} ${css.withIcon}`} testId="card-motion-play" onTap={onTap}>
    <PathIcon commands={icons.play} size={14} filled />
    动态背景
  </Pressable>
);
