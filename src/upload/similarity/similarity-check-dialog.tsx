/*
 * Puts freshly added uploads through a similarity check in a modal dialog, where the service has
 * this switched on. offerSimilarityCheck wraps the queue in a narrow batch object keyed by draft
 * id, and the check reaches the queue only through that object. The dialog makes no decisions: it
 * renders the view signal of the SimilarityCheck and hands taps to the callbacks inside the view's
 * choices. The check ends the dialog itself, by calling the close function that it gets as its
 * last argument.
 */
import { useEffect, useState } from 'preact/hooks';
import type { AppScope } from '../../app-scope.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { TextButton } from '../../ui/inputs/buttons.tsx';
import { DialogFrame, showDialog } from '../../ui/layers/dialogs.tsx';
import { ProgressBar } from '../../ui/look/progress-bar.tsx';
import { LocalPicture } from '../../ui/pictures/local-picture.tsx';
import { useChangeUnderFinger } from '../../ui/touch/ignore-taps.ts';
import { jsonIntOrNull } from '../../values/json.ts';
import type { UploadQueueItem } from '../queue/upload-item.ts';
import type { UploadQueue } from '../queue/upload-queue.ts';
import type { UploadToolSwitches } from '../upload-config.ts';
import { SimilarityApi } from './similarity-api.ts';
import { type CheckedBatch, SimilarityCheck } from './similarity-check.ts';
import css from './similarity-check-dialog.module.css';

/**
 * Checks new pictures for ones that were uploaded before, where the service offers this. Resolves when the
 * user has decided about each.
 */
export async function offerSimilarityCheck(
  { api, deps }: Pick<AppScope, 'api' | 'deps'>,
  queue: UploadQueue,
  tools: UploadToolSwitches,
  added: readonly UploadQueueItem[],
): Promise<void> {
  if (!tools.isSectionOn('similarity')) return;
  // An item outside the batch or without a draft id yields an empty array, which flatMap drops, so
  // only usable ids remain.
  const draftIds = added.flatMap((item) => (queue.batch.holds(item) && item.now.draftId) || []);
  if (draftIds.length === 0) return;
  const { batch_max, poll_seconds } = tools.section('similarity');
  // Searches the queue anew on each call, since items can leave while the dialog is open.
  const find = (id: string) => queue.items.peek().find(({ now }) => now.draftId === id);
  const batch: CheckedBatch = {
    draftIds,
    isQueued: (id) => find(id) !== undefined,
    removeFromQueue: (id) => {
      const item = find(id);
      if (item) queue.removeItem(item);
    },
    // The preview is preferred to the thumbnail. With neither, the check fetches the picture
    // through the API.
    localPicture: (id) => find(id)?.preview.peek() ?? find(id)?.thumbnail.peek(),
    largest: jsonIntOrNull(batch_max) ?? 1000,
    pollSeconds: jsonIntOrNull(poll_seconds) ?? 1,
  };
  await showDialog(
    (close) => (
      <SimilarityCheckDialog
        create={() => new SimilarityCheck(new SimilarityApi(api), deps.clock, batch, close)}
      />
    ),
    { testId: 'similarity-dialog', dismissible: false },
  );
}

function SimilarityCheckDialog({ create }: { readonly create: () => SimilarityCheck }) {
  const { title, message, isBusy, share, panes = [], choices } = useLoadedState(create).view.value;
  // The next question has its buttons in the same place: a double tap would answer it unread.
  useChangeUnderFinger(choices);
  return (
    <DialogFrame
      title={title}
      titleTestId="similarity-title"
      actions={choices?.map(({ label, choose }) => (
        <TextButton key={label} label={label} testId={`similarity-action-${label}`} onTap={choose} />
      ))}
    >
      <div class={css.column}>
        <p class={css.message} role="status" data-testid="similarity-status">
          {message}
        </p>
        {isBusy && <ProgressBar label="检查进度" share={share} />}
        {panes.map(({ label, picture }) => (
          <ImagePane key={label} label={label} picture={picture} />
        ))}
      </div>
    </DialogFrame>
  );
}

interface ImagePaneProps {
  readonly label: string;
  readonly picture: Promise<Blob | undefined>;
}

function ImagePane({ label, picture }: ImagePaneProps) {
  const [shown, setShown] = useState<Blob>();
  // Panes are keyed by label, so the next question may reuse this one with another promise. The
  // old picture is cleared at once, and isWanted keeps a slow earlier promise from replacing the
  // newer picture or setting state after unmounting.
  useEffect(() => {
    let isWanted = true;
    setShown(undefined);
    void picture.then((blob) => isWanted && setShown(blob));
    return () => {
      isWanted = false;
    };
  }, [picture]);
  return (
    <figure class={css.pane}>
      <figcaption class={css.label}>{label}</figcaption>
      <div class={css.picture}>{shown && <LocalPicture picture={shown} contain />}</div>
    </figure>
  );
}
