/*
 * Shows one frame at a time in full size, with buttons to step, select, trim, crop and restore.
 * The page uses the frame objects and the loader of the grid, so a picture that is already loaded
 * isn't fetched again. `FrameViewerState` does the work, and the component turns its signals into
 * pictures, text and buttons.
 */
import { useLoadedState } from '../../state/use-screen-state.ts';
import { ActionPillButton, ChipWrap, TopIconButton } from '../../ui/inputs/buttons.tsx';
import { pushPage } from '../../ui/layers/layers.tsx';
import { icons } from '../../ui/look/icons.tsx';
import { Spinner } from '../../ui/look/spinner.tsx';
import { FeaturePage } from '../../ui/pages/page-frames.tsx';
import { LocalPicture } from '../../ui/pictures/local-picture.tsx';
import type { FrameChoice } from './frame-choice.ts';
import css from './frame-viewer.module.css';
import { FrameViewerState } from './frame-viewer-state.ts';

/** Shows the pictures of a video in full size, beginning with this one. */
export function showFrameViewer({ frames, pictures }: FrameChoice, index: number): void {
  // Nobody waits for this page to close, as its changes are already in the frames.
  void pushPage((close) => (
    <FrameViewer create={() => new FrameViewerState(frames, pictures, index)} onClose={close} />
  ));
}

interface FrameViewerProps {
  readonly create: () => FrameViewerState;
  readonly onClose: () => void;
}

function FrameViewer({ create, onClose }: FrameViewerProps) {
  const state = useLoadedState(create);
  // Reading `frame` and then `now` ties the component to both signals: a step draws it again, and
  // so does a change within the frame.
  const frame = state.frame.value;
  const { isSelected } = frame.now;
  const { picture } = frame;
  // Decides about the spinner too. Without a picture it turns while the state is busy or as long
  // as there is no message, so it stops once a failed load has left its text.
  const status = state.statusText.value;
  // Takes the action from a button while an edit runs. The arrows don't need it, because `step`
  // itself does nothing then. Selecting stays possible: `change` merges its fields, so an edit
  // that ends later keeps the new selection.
  const unlessBusy = (action: () => void) => (state.busy.value ? undefined : action);
  return (
    <FeaturePage title="查看视频图片" onBack={onClose} testId="video-preview-page">
      <div class={css.body}>
        <div class={css.panel}>
          {picture && <LocalPicture picture={picture} contain />}
          {!picture && (state.busy.value || !status) && <Spinner label="正在读取图片" />}
        </div>
        <div class={css.steps}>
          <TopIconButton
            icon={icons.chevronLeft}
            label="上一张"
            testId="video-preview-prev"
            onTap={state.canGoBack.value ? () => state.step(-1) : undefined}
          />
          <span class={css.count} data-testid="video-preview-count">
            {state.index.value + 1} / {state.frames.length}
          </span>
          <TopIconButton
            icon={icons.chevronRight}
            label="下一张"
            testId="video-preview-next"
            onTap={state.canGoOn.value ? () => state.step(1) : undefined}
          />
          <span class={css.select}>
            <ActionPillButton
              label={isSelected ? '已选中' : '选中此图'}
              icon={isSelected ? icons.check : undefined}
              testId="video-preview-select"
              onTap={() => frame.toggle()}
            />
          </span>
        </div>
        <ChipWrap>
          <ActionPillButton
            primary
            label="去除黑边"
            testId="video-preview-trim"
            onTap={unlessBusy(() => void state.trimBorders())}
          />
          <ActionPillButton
            label="裁切"
            testId="video-preview-crop"
            onTap={unlessBusy(() => void state.crop())}
          />
          <ActionPillButton
            label="还原"
            testId="video-preview-restore"
            onTap={unlessBusy(() => state.restore())}
          />
        </ChipWrap>
        <p class={css.status} role="status" data-testid="video-preview-status">
          {status}
        </p>
      </div>
    </FeaturePage>
  );
}
