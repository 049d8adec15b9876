/*
 * Opens a bottom sheet with the guidance for a pose: a heading, the summary unless it is empty,
 * and the steps numbered from 1. The button below them closes the sheet through the `close` that
 * the sheet passes to its content.
 */
import type { PoseGuidance } from '../../artwork/shooting-notes.ts';
import { OutlinedButton } from '../../ui/inputs/buttons.tsx';
import { useLayerTitleId } from '../../ui/layers/layers.tsx';
import { showStyledBottomSheet } from '../../ui/layers/sheets.tsx';
import css from './pose-sheet.module.css';

/** Shows what a photographer can say to guide somebody into the pose. */
export const showPoseSheet = ({ summary, steps }: PoseGuidance) =>
  showStyledBottomSheet(
    (close) => (
      <div class={css.column}>
        <Title />
        {summary && <p class={css.summary}>{summary}</p>}
        <div class={css.steps}>
          {steps.map((step, index) => (
            <p key={index}>
              {index + 1}. {step}
            </p>
          ))}
        </div>
        <OutlinedButton label="关闭" testId="rq-pose-close" onTap={() => close()} />
      </div>
    ),
    { testId: 'rq-pose-sheet' },
  );

/**
 * A component of its own, so that the hook runs while the sheet's content renders, and not when
 * `showPoseSheet` is called from outside any component.
 */
const Title = () => (
  <h2 class={css.title} id={useLayerTitleId()}>
    动作分析
  </h2>
);
