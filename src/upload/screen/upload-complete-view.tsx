/*
 * Draws the closing page of a batch from the queue's current items: the number of uploaded
 * pictures, a note if one of them awaits review, a limited set of tiles and two buttons. It keeps
 * no state of its own, and both buttons hand control back to `screen`.
 */
import { FilledButton, OutlinedButton } from '../../ui/inputs/buttons.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { MiniAppPageBody } from '../../ui/pages/page-frames.tsx';
import { LocalPicture } from '../../ui/pictures/local-picture.tsx';
import type { BatchUploadState } from './batch-upload-state.ts';
import css from './upload-complete-view.module.css';

const mostTiles = 12;

/** Shown when the service has accepted all pictures. */
export function UploadCompleteView({ screen }: { readonly screen: BatchUploadState }) {
  const items = screen.queue.items.value;
  // An item counts once for each of its `imageIds`, but at least once: items with 0, 1 and 3 ids
  // give 1 + 1 + 3 = 5.
  const count = items.reduce((sum, { now }) => sum + Math.max(1, now.imageIds.length), 0);
  return (
    <MiniAppPageBody testId="upload-complete">
      <div class={css.view}>
        <span class={css.badge}>
          <PathIcon commands={icons.check} size={32} strokeWidth={3} />
        </span>
        <h2 class={css.title}>上传完成</h2>
        <p class={css.summary} data-testid="upload-complete-summary">
          已上传 {count} 张
        </p>
        {items.some(({ now }) => now.reviewPending) && (
          <p class={css.review}>上传的公开图片需要管理员审核，通过后其他人才能看到。</p>
        )}
        <div class={css.tiles}>
          {items.slice(0, mostTiles).map(({ id, preview, thumbnail }) => {
            // Reading the signals here subscribes the view, so a tile that is still empty fills in
            // once its picture arrives.
            const picture = preview.value ?? thumbnail.value;
            return (
              <span key={id} class={css.tile}>
                {picture && <LocalPicture picture={picture} />}
              </span>
            );
          })}
        </div>
        <FilledButton
          label="确认，继续上传"
          testId="upload-complete-ok"
          onTap={() => screen.continueAfterBatch()}
        />
        <OutlinedButton
          label="去搜索页预览"
          testId="upload-complete-search"
          onTap={() => screen.app.openRoute('/search')}
        />
      </div>
    </MiniAppPageBody>
  );
}
