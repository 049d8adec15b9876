/*
 * Joins the button that starts an analysis, its status and the description that the picture holds.
 * The button follows the switch of its own tool, the panel only the general one, so an existing
 * result stays visible when new analyses are switched off.
 */
import { useComputed } from '@preact/signals';
import { ActionPillButton } from '../../ui/inputs/buttons.tsx';
import type { ItemViewProps } from '../item/item-view-props.ts';
import css from './pose.module.css';
import { PoseGuidancePanel } from './pose-guidance-panel.tsx';

/** "AI 动作分析" and its result. */
export function PoseSection({ screen, item }: ItemViewProps) {
  const { actions } = screen;
  const tools = screen.setup.tools.value;
  const pose = useComputed(() => item.now.pose).value;
  // An analysis of another picture blocks this button too, as only one runs at a time. The button
  // then stays in place without an action.
  const canStart = !actions.pose.isRunning.value && actions.isItemEditable(item);
  return (
    <>
      {tools.isSectionOn('pose_analysis') && (
        <div class={css.row}>
          <ActionPillButton
            compact
            label="AI 动作分析"
            testId="upload-pose"
            onTap={canStart ? () => void actions.analysePose(item, tools) : undefined}
          />
          <span class={css.status} role="status" data-testid="upload-pose-status">
            {actions.pose.statusText.value}
          </span>
        </div>
      )}
      {tools.isEnabled && pose && (
        <PoseGuidancePanel
          pose={pose}
          picture={item.preview.value ?? item.thumbnail.value}
          rotation={item.now.rotationDegrees}
        />
      )}
    </>
  );
}
