import { ApiError, type JsonObject } from '../../net/api-error.ts';
import { asStringList, textOrEmpty } from '../../net/json.ts';
import type { SentWork, UploadQueueItem } from './upload-item.ts';
import { isUnclear } from './upload-session.ts';
import type { UploadWork } from './upload-work.ts';

/** What the user wants the work to be, as the service is told it. */
export function wantedWork({ queue }: UploadWork, { now, tags }: UploadQueueItem): SentWork {
  const tree = queue.tagTree.peek();
  return {
    tagIds: tree ? tags.savableTagIds(tree) : [...tags.ids.peek()],
    isAiArtwork: now.isAiArtwork,
    watermark: now.watermark,
    shootingParamsPublic: now.shootingParamsPublic,
    placeId: now.place?.placeId,
    rotationDegrees: now.rotationDegrees,
  };
}

/** The service's answer to an earlier try that it has carried out. Only its own word says that there is none. */
export async function findPublished(
  { queue, session }: UploadWork,
  { now }: UploadQueueItem,
): Promise<JsonObject | undefined> {
  if (now.sendAttempts === 0) return undefined;
  try {
    return await queue.api.findFinishedUpload(now.idempotencyKey, session.scope);
  } catch (error) {
    if (isUnclear(error) || !(error instanceof ApiError) || error.isSessionEnded) throw error;
    return undefined;
  }
}

/**
 * False as long as an earlier try, whose answer was lost, may have made a work or still make one: cut now, the picture
 * would become a second one.
 */
export async function isSurelyUnpublished(
  { queue, session }: UploadWork,
  { now }: UploadQueueItem,
): Promise<boolean> {
  if (now.sent.length === 0) return true;
  const ask = () => queue.api.knowsUpload(now.idempotencyKey, session.scope);
  return session.untilAnswered(ask).then(
    (isKnown) => !isKnown,
    () => false,
  );
}

/** True when the picture has become a work already, and needs nothing more than to be stored. */
export async function takePublished(work: UploadWork, item: UploadQueueItem): Promise<boolean> {
  const reply = await work.session.untilAnswered(() => findPublished(work, item));
  if (reply) accept(work, item, reply);
  return reply !== undefined;
}

export function accept({ drafts, watch }: UploadWork, item: UploadQueueItem, reply: JsonObject): void {
  const { draftId, sendAttempts } = item.now;
  // The draft goes with the work. After several tries that may have been an earlier one.
  if (draftId && sendAttempts > 1) void drafts.deleteDraftQuietly(draftId);
  else if (draftId) drafts.markGone(draftId);
  item.setProgress(1);
  item.change({
    stage: 'processing',
    submitRequested: true,
    imageIds: asStringList(reply.image_ids),
    reviewPending: reply.review_pending === true,
    reviewMessage: textOrEmpty(reply.review_message),
    errorMessage: '',
    errorCode: '',
  });
  watch.add(item);
}
