/*
 * Hands the choice of a tab to a ChoiceGroup and keeps no state itself: the caller owns the value
 * and hears of a new choice through onSelect.
 */
import { ChoiceGroup, type Options } from '../../ui/inputs/choices.tsx';
import type { ToolTab } from './photo-tools-state.ts';
import css from './tool-tab-bar.module.css';

interface ToolTabBarProps {
  readonly options: Options<ToolTab>;
  readonly value: ToolTab;
  readonly onSelect: (tab: ToolTab) => void;
}

/** The tabs of the tools, as wide as the screen. */
export const ToolTabBar = (props: ToolTabBarProps) => (
  <div class={css.frame}>
    <ChoiceGroup {...props} label="工具" keyPrefix="mtab" class={css.bar} choiceClass={css.tab} />
  </div>
);
