import { batch as atOnce } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';
import { waitUntil } from './batch.ts';
import { makeItem } from './new-items.ts';
import { ignoreMissing } from './stored-drafts.ts';
import { failureText } from './upload-failures.ts';
import {
  describedDraftId,
  type IncomingImage,
  type UploadItemFields,
  type UploadQueueItem,
} from './upload-item.ts';
import type { UploadWork } from './upload-work.ts';

const isReplaceable = ({ batch }: UploadWork, item: UploadQueueItem) => {
  const { stage, submitRequested } = item.now;
  return batch.holds(item) && !submitRequested && (stage === 'ready' || stage === 'failed');
};

/** Cut, it gets a new key, and would become a second work beside the one of an earlier try. */
async function failIfPublished({ api, session }: UploadWork, { now }: UploadQueueItem): Promise<void> {
  if (now.sent.length > 0 && (await api.knowsUpload(now.idempotencyKey, session.scope)))
    throw new ApiError(409, 'upload_published', failureText('upload_published'));
}

/**
 * What a cut picture keeps of the former one. Another phone may have edited or published the uncut draft: the
 * service is asked before the upload. If the draft is known to be gone, the user still has to decide.
 */
function afterCut({ now }: UploadQueueItem, isCollage: boolean): Partial<UploadItemFields> {
  const { errorCode, errorMessage, isDraftSaved, mayBePublished } = now;
  const id = describedDraftId(now);
  return {
    uncutDraft: id === undefined ? undefined : { id, isCollage: isCollage || !!now.uncutDraft?.isCollage },
    isDraftSaved,
    mayBePublished,
    restageOnRetry: mayBePublished,
    ...(mayBePublished
      ? { stage: 'failed', errorCode, errorMessage }
      : { stage: 'staging', errorCode: '', errorMessage: '' }),
  };
}

/**
 * Replaces a picture by its cut version. False when it may no longer change. Fails when the new file can't be
 * read, when the lighting diagram can't be loaded from the former draft, or when it is published already.
 */
export async function replaceImage(
  work: UploadWork,
  item: UploadQueueItem,
  picture: Blob,
  name: string,
): Promise<boolean> {
  if (!isReplaceable(work, item)) return false;
  await failIfPublished(work, item);
  // Replacing the picture deletes its lighting diagram on the service: read it first, for the new version.
  await work.lighting.read(item).catch(ignoreMissing);
  const blob = await work.journal.keepFile(item.keptId, picture);
  if (!isReplaceable(work, item)) return false;
  void work.sentFiles.lookForCopies(item);
  atOnce(() => {
    item.setThumbnail(undefined);
    item.setPreview(undefined);
    item.setProgress(0);
    item.change({
      source: { name, size: picture.size, blob, isKept: blob !== picture },
      ...afterCut(item, false),
      draftId: undefined,
      replacedDraftId: item.now.draftId ?? item.now.replacedDraftId,
      ...work.batch.newKey(),
    });
  });
  work.run();
  return true;
}

/** Replaces a picture by its parts. Returns an empty list when the picture may no longer change. */
export async function replaceWithPieces(
  work: UploadWork,
  item: UploadQueueItem,
  pieces: readonly IncomingImage[],
): Promise<UploadQueueItem[]> {
  if (!isReplaceable(work, item) || pieces.length === 0) return [];
  await failIfPublished(work, item);
  const { batch, files, journal, lighting, sentFiles } = work;
  const parts = pieces.map((piece) => makeItem(batch, piece, item));
  for (const part of parts) part.change(afterCut(item, true));
  for (const part of parts) await files.keepFile(part, part.now.source.blob!);
  const isSafe = parts.every(({ now }) => now.source.isKept);
  if (!isReplaceable(work, item)) {
    for (const part of parts) journal.forget(part);
    return [];
  }
  const { draftId, replacedDraftId } = item.now;
  const whole = draftId ?? replacedDraftId;
  if (isSafe) {
    parts[0]!.change({ replacedDraftId: whole });
    // This has to be the first write about the parts: all of them appear in the journal at once.
    void journal.replace(item, batch.orderOf(item), parts).catch(() => {});
  }
  // Without a copy of every part, the whole stays at the service, to be offered after a restart.
  else journal.forget(item);
  void sentFiles.lookForCopies(item);
  lighting.collect(pieces);
  work.insert(parts, item);
  if (!isSafe && whole) void dropOnceStored(work, whole, parts);
  return parts;
}

/** For parts without a copy on the phone: the whole picture's draft stays until the service has them all. */
async function dropOnceStored(
  { batch, drafts, session }: UploadWork,
  draftId: string,
  parts: readonly UploadQueueItem[],
): Promise<void> {
  // A retry may still store a part that has failed.
  await waitUntil(() => parts.every((part) => part.now.draftId || !batch.items.value.includes(part)));
  if (!session.isOver && parts.every(({ now }) => now.draftId)) await drafts.deleteDraftQuietly(draftId);
}
