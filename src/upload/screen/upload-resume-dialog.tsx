/*
 * Asks what to do with unfinished uploads and passes the answer on as a `DraftResumeChoice`. The
 * opening function reads the counts from `DraftResuming` while it renders; the buttons, the close
 * icon and an effect all answer through `onClose`. The tiles are drawn at once and get their
 * pictures when the promise for them settles.
 */
import { useEffect, useState } from 'preact/hooks';
import { FilledButton, OutlinedButton, TopIconButton } from '../../ui/inputs/buttons.tsx';
import { DialogCard, showDialog } from '../../ui/layers/dialogs.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { LocalPicture } from '../../ui/pictures/local-picture.tsx';
import { type DraftResuming, pictureTiles } from './draft-resuming.ts';
import css from './upload-resume-dialog.module.css';

export type DraftResumeChoice = 'resume' | 'discard';

/** Offers unfinished uploads. `status` says why the dialog opens again. */
export const showUploadResumeDialog = (drafts: DraftResuming, status: string) =>
  showDialog<DraftResumeChoice>((close) => (
    <UploadResumeDialog
      count={drafts.pending.value.length}
      unavailableCount={drafts.unavailableCount.value}
      thumbnails={drafts.thumbnails()}
      status={status}
      onClose={close}
    />
  ));

interface UploadResumeProps {
  readonly count: number;
  /** The number of drafts whose picture can't be read at the moment. */
  readonly unavailableCount: number;
  /**
   * Matched to the tiles by index; an `undefined` entry gets the placeholder icon.
   */
  readonly thumbnails: Promise<readonly (Blob | undefined)[]>;
  readonly status: string;
  /**
   * The close icon calls it without a choice, which differs from 'discard': the user has decided
   * nothing.
   */
  readonly onClose: (choice?: DraftResumeChoice) => void;
}

export function UploadResumeDialog(props: UploadResumeProps) {
  const { count, unavailableCount, thumbnails, status, onClose } = props;
  // Unreadable drafts count too: with 0 readable and 1 unreadable the dialog stays open and only
  // its wording changes.
  const isAnyLeft = count + unavailableCount > 0;
  // Another phone may have finished them while the dialog is open.
  useEffect(() => {
    // Gives the same answer as the main button, so the caller needs no extra case for it.
    if (!isAnyLeft) onClose('resume');
  }, [isAnyLeft, onClose]);
  // Below 1, only unreadable drafts are left to ask about. The main button then changes its label
  // as well, but still answers 'resume'.
  const message =
    count < 1
      ? `检测到 ${unavailableCount} 条未完成上传记录，但缓存图片暂时无法读取。可以重新检测，或把它们移出队列后选择新图片。`
      : `上次还有 ${count} 张图片没有上传完成。可以继续上传，或把它们移出队列后选择新图片。`;
  return (
    <DialogCard
      title="有未完成的上传"
      titleTestId="upload-resume-title"
      trailing={
        <TopIconButton icon={icons.close} label="关闭" testId="upload-resume-close" onTap={() => onClose()} />
      }
      testId="upload-resume-dialog"
      mainButton={
        <FilledButton
          label={count < 1 ? '重新检测' : '继续上传'}
          testId="upload-resume-continue"
          onTap={() => onClose('resume')}
        />
      }
      secondaryButton={
        <div class={css.discard}>
          <OutlinedButton label="移出队列" testId="upload-resume-discard" onTap={() => onClose('discard')} />
        </div>
      }
    >
      {isAnyLeft && <Thumbnails total={count + unavailableCount} pictures={thumbnails} />}
      <p data-testid="upload-resume-message">{message}</p>
      {status && (
        <p class={css.status} role="alert" data-testid="upload-resume-status">
          {status}
        </p>
      )}
    </DialogCard>
  );
}

function Thumbnails({ total, pictures }: { total: number; pictures: UploadResumeProps['thumbnails'] }) {
  const [known, setKnown] = useState<readonly (Blob | undefined)[]>();
  useEffect(() => {
    // A failure becomes an empty list, so `known` is set and the tiles show the icon instead of
    // staying blank.
    pictures.then(setKnown, () => setKnown([]));
  }, [pictures]);
  // The pictures beyond this number are summed up in one more tile: a total of 8 with 5 tiles
  // would add "+3".
  const count = pictureTiles(total);
  return (
    <div class={css.tiles} data-testid="upload-resume-thumbs">
      {Array.from({ length: count }, (_, index) => {
        const picture = known?.[index];
        // Nothing is drawn until the pictures are known, so the icon doesn't flash up before them.
        // It also serves as the fallback of `LocalPicture`.
        const nothing = known ? <PathIcon commands={icons.image} size={20} /> : null;
        return (
          <span
            key={index}
            class={css.tile}
            data-testid={`upload-resume-thumb-${picture ? '' : 'empty-'}${index}`}
          >
            {picture ? <LocalPicture picture={picture} fallback={nothing} /> : nothing}
          </span>
        );
      })}
      {total > count && (
        <span class={css.tile} data-testid="upload-resume-thumb-more">
          +{total - count}
        </span>
      )}
    </div>
  );
}
