/*
 * Turns the signals of a `PreparingBatch` into a count, a percentage with its bar, and a note. The
 * work has two phases, storing and then making thumbnails, and `isMakingThumbnails` switches the
 * count, the note and the skip button together. The signals are read while rendering, so the view
 * follows them; all it sends back is the skip.
 */
import { OutlinedButton } from '../../ui/inputs/buttons.tsx';
import { ProgressBar } from '../../ui/look/progress-bar.tsx';
import { stuckText } from '../item/item-status.ts';
import type { PreparingBatch } from './preparing-batch.ts';
import css from './upload-progress-view.module.css';

/** Shown while the pictures added last are being uploaded. */
export function UploadProgressView({ batch }: { readonly batch: PreparingBatch }) {
  const storing = batch.members.value.filter(({ now }) => now.stage === 'staging');
  // Still `staging` although its progress is practically full: one such picture is enough for the
  // note about saving.
  const isSaving = storing.some(({ progress }) => progress.value >= 0.999);
  const isOnBackupRoute = storing.some(({ now }) => now.usingBackupRoute);
  const hasThumbnailsLeft = batch.isMakingThumbnails.value;
  // Unlike `members`, this includes pictures removed meanwhile. The count below is capped by it,
  // so it can't read 6 / 5.
  const total = batch.items.value.length;
  const percent = batch.percent.value;
  const count = hasThumbnailsLeft
    ? `正在生成缩略图 ${Math.min(batch.thumbnailsDone.value, total)} / ${total}`
    : `${isOnBackupRoute ? '改用备用线路上传' : '正在上传图片'} ${batch.storedCount.value} / ${batch.members.value.length}`;
  return (
    <div class={css.view} data-testid="upload-stage-progress">
      <h2 class={css.title}>正在上传所选图片</h2>
      <p class={css.note}>图片会先上传到当前账号的未完成上传区；上传全部完成后进入选 Tag。</p>
      <div class={css.counts}>
        <span data-testid="upload-stage-count">{count}</span>
        <span data-testid="upload-stage-percent">{percent}%</span>
      </div>
      <ProgressBar share={percent / 100} label="上传进度" />
      <p class={css.note}>{noteOf(hasThumbnailsLeft, isSaving, batch.isStuck)}</p>
      {hasThumbnailsLeft && (
        <>
          <OutlinedButton label="跳过等待" testId="upload-stage-skip" onTap={() => batch.skipThumbnails()} />
          <p class={css.small}>还没生成好的缩略图会先显示占位，稍后自动出现。</p>
        </>
      )}
    </div>
  );
}

/**
 * The order decides: thumbnails come before a stuck queue, and a stuck queue before saving.
 */
function noteOf(hasThumbnailsLeft: boolean, isSaving: boolean, isStuck: boolean): string {
  if (hasThumbnailsLeft) return '图片已全部上传，正在生成缩略图。';
  if (isStuck) return stuckText;
  return isSaving ? '正在保存图片，请稍候……' : '完成后图片会自动显示，请不要关闭页面。';
}
