/*
 * Draws the upload page from a `BatchUploadState` that is made when the page opens. That state
 * boils its signals down to one mode, and the mode picks the body from a table, so one body is
 * drawn at a time. The views read the state's signals while drawing and hand taps back to its
 * methods, or to the queue and the parts it holds. They keep no upload data of their own, which
 * lets the queue go on after the page is gone.
 */
import type { ComponentChildren } from 'preact';
import { useMemo, useRef } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { FilledButton, OutlinedButton, TextLinkButton } from '../../ui/inputs/buttons.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { FeaturePage, MiniAppPageBody } from '../../ui/pages/page-frames.tsx';
import { useChangeUnderFinger } from '../../ui/touch/ignore-taps.ts';
import { UploadItemCard } from '../item/upload-item-card.tsx';
import { ToolCode } from '../pictures/tool-code.tsx';
import { isSubmittableItem } from '../queue/upload-item.ts';
import css from './batch-upload-screen.module.css';
import { BatchUploadState, type UploadMode } from './batch-upload-state.ts';
import { ThumbnailStrip } from './thumbnail-strip.tsx';
import { UploadCompleteView } from './upload-complete-view.tsx';
import { UploadPhoneGateView } from './upload-phone-gate-view.tsx';
import { UploadProgressView } from './upload-progress-view.tsx';

/** "上传". Uploads go on when the page closes. */
export function BatchUploadScreen({ onClose }: { readonly onClose: () => void }) {
  const app = useAppScope();
  const screen = useLoadedState(() => new BatchUploadState(app, onClose));
  return (
    <FeaturePage
      title="上传"
      onBack={onClose}
      testId="upload-page"
      actions={
        screen.doneCount.value > 0 && (
          <TextLinkButton
            label="清除已完成"
            testId="upload-clear-done"
            onTap={() => screen.queue.clearFinished()}
          />
        )
      }
    >
      {bodies[screen.mode.value](screen)}
      <ToolCode />
    </FeaturePage>
  );
}

/**
 * Typed over all of `UploadMode`, so a new mode doesn't compile until it has a body here. The
 * functions run only for the current mode: the views of the others aren't created.
 */
const bodies: Record<UploadMode, (screen: BatchUploadState) => ComponentChildren> = {
  waiting: () => <div class={css.waiting} data-testid="upload-picking" />,
  loading: () => <LoadErrorView />,
  // A retry loads the whole set-up again, and pictures that were picked before the failure join
  // the queue once it succeeds.
  error: (screen) => (
    <MiniAppPageBody testId="upload-error">
      <LoadErrorView message={screen.setup.loadError.value} onRetry={() => screen.retrySetup()} />
    </MiniAppPageBody>
  ),
  phoneGate: (screen) => <UploadPhoneGateView screen={screen} />,
  preparing: (screen) => <UploadProgressView batch={screen.adding.preparing} />,
  complete: (screen) => <UploadCompleteView screen={screen} />,
  list: (screen) => <UploadList screen={screen} />,
  empty: (screen) => <UploadEmptyState screen={screen} />,
};

export interface UploadViewProps {
  readonly screen: BatchUploadState;
}

/**
 * The selected item can be undefined, and then only the strip and the buttons are drawn. The card
 * is keyed by the item's id, so another picture gets a new card instead of inheriting the local
 * state of the last one.
 */
export function UploadList({ screen }: UploadViewProps) {
  const item = screen.selected.item.value;
  // Memoised, so that selecting another picture doesn't redraw the row.
  const strip = useMemo(() => <ThumbnailStrip screen={screen} />, [screen]);
  return (
    <MiniAppPageBody testId="upload-list" bottom={<UploadActions screen={screen} />}>
      {strip}
      {item && <UploadItemCard key={item.id} screen={screen} item={item} />}
    </MiniAppPageBody>
  );
}

/**
 * "全部上传" appears when more than one picture isn't done, but its number counts those that can be
 * submitted now. With three open pictures of which one is ready it reads "全部上传（1 张）"; with none
 * ready it has no tap handler.
 */
function UploadActions({ screen }: UploadViewProps) {
  const { queue, selected } = screen;
  const item = selected.item.value;
  const previous = selected.previousOpen.value;
  const count = screen.submittableCount.value;
  const canSubmit = item && isSubmittableItem(item.now);
  // Passed on as a function below, because the element doesn't exist yet during the first drawing.
  const row = useRef<HTMLDivElement>(null);
  // After a tap the button belongs to the next picture: a double tap would publish that one unseen.
  useChangeUnderFinger(item?.id, () => row.current!);
  return (
    <div class={css.actions}>
      {queue.batch.notDoneCount.value > 1 && (
        <OutlinedButton
          label={`全部上传（${count} 张）`}
          testId="upload-submit-all"
          onTap={count > 0 ? () => screen.submitAll() : undefined}
        />
      )}
      <div ref={row} class={css.row}>
        {previous && (
          <OutlinedButton label="回到上一张" testId="upload-prev" onTap={() => screen.select(previous)} />
        )}
        <FilledButton
          label="上传当前图片"
          testId="upload-submit"
          onTap={canSubmit ? () => void screen.submit(item) : undefined}
        />
      </div>
    </div>
  );
}

/**
 * The flag that shows the video button also keeps the page from opening the photo picker by
 * itself, so with it on the user chooses between the two here.
 */
function UploadEmptyState({ screen }: UploadViewProps) {
  return (
    <div class={css.empty} data-testid="upload-empty">
      <PathIcon commands={icons.image} size={56} strokeWidth={1.4} />
      <h2 class={css.emptyTitle}>选择要上传的例图</h2>
      <FilledButton
        label="从相册选择"
        testId="upload-pick-gallery"
        onTap={() => void screen.adding.pickImages()}
      />
      {screen.setup.tools.value.videoEntryOn && (
        <OutlinedButton
          label="通过视频上传"
          testId="upload-pick-video"
          onTap={() => void screen.adding.pickVideoFrames()}
        />
      )}
    </div>
  );
}
