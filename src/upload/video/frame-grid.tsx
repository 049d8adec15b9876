/*
 * Draws what the user needs for picking among the frames of a video: a grid with one tile for each
 * frame, and a bar that shows the count and starts the loading. Both parts get the same
 * `FrameChoice` and keep no state of their own. Taps go to the choice or to a frame, and their
 * signals bring the result back on screen.
 */
import { ActionPillButton, FilledButton, OutlinedButton } from '../../ui/inputs/buttons.tsx';
import type { FrameChoice } from './frame-choice.ts';
import css from './frame-grid.module.css';
import { FrameTile } from './frame-tile.tsx';

interface FrameChoiceProps {
  readonly choice: FrameChoice;
}

/** All pictures of the video, with the buttons for their roles. */
export function FrameGrid({ choice }: FrameChoiceProps) {
  const { frames } = choice;
  return (
    <div class={css.column}>
      <div class={css.summary}>
        <p data-testid="video-summary">共分析出 {frames.length} 张图片。默认全部选中，点击图片可取消选择。</p>
        <span class={css.all}>
          <ActionPillButton
            compact
            label={choice.isAllSelected.value ? '取消全选' : '全选'}
            testId="video-select-all"
            onTap={() => choice.toggleAll()}
          />
        </span>
      </div>
      <p class={css.rule}>
        可不指定任何角色直接载入；如指定例图，则必须同时指定 1 张灯位图；如指定灯位图，则必须至少指定 1
        张例图。1 张灯位图可以绑定多张例图。指定角色后会自动尝试去除黑边。
      </p>
      <div class={css.grid} data-testid="video-frames-grid">
        {frames.map((frame, index) => (
          <FrameTile key={index} choice={choice} frame={frame} index={index} />
        ))}
      </div>
    </div>
  );
}

/**
 * Both buttons lose their `onTap` while `choice.busy` is set, so a second tap can't load the
 * pictures again or ask for another video halfway. Confirming also needs a selected frame: at 0/4
 * that button has no action.
 */
export function FrameChoiceButtons({ choice, onOther }: FrameChoiceProps & { readonly onOther: () => void }) {
  const isLoading = choice.busy.value;
  const count = choice.selectedCount.value;
  return (
    <div class={css.bar}>
      <p class={css.count} role="status" data-testid="video-selected-count">
        已选择 {count}/{choice.frames.length} 张
      </p>
      <div class={css.buttons}>
        <OutlinedButton label="换一个视频" testId="video-change" onTap={isLoading ? undefined : onOther} />
        <FilledButton
          label={isLoading ? '载入中…' : '确定并载入'}
          testId="video-confirm"
          onTap={count > 0 && !isLoading ? () => void choice.load() : undefined}
        />
      </div>
    </div>
  );
}
