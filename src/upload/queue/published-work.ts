import { ApiError } from '../../net/api-error.ts';
import { asStringList, type JsonObject, textOrEmpty } from '../../values/json.ts';
import type { StorageWatch } from './storage-watch.ts';
import type { StoredDrafts } from './stored-drafts.ts';
import type { UploadContext } from './upload-context.ts';
import type { UploadQueueItem } from './upload-item.ts';
import { isUnclear } from './upload-session.ts';

export interface PublishingContext extends UploadContext {
  readonly drafts: StoredDrafts;
  readonly watch: StorageWatch;
}

/**
 * The reply that an earlier try of publishing has missed. `undefined` when the service knows of no work, or
 * refuses to say; fails without a clear answer.
 */
export async function findPublished(
  { api, session }: UploadContext,
  { now }: UploadQueueItem,
): Promise<JsonObject | undefined> {
  if (now.sendAttempts === 0) return undefined;
  try {
    return await api.findFinishedUpload(now.idempotencyKey, session.scope);
  } catch (error) {
    if (isUnclear(error) || !(error instanceof ApiError) || error.isSessionEnded) throw error;
    return undefined;
  }
}

/**
 * False as long as an earlier try without a reply may have made a work, or still make one: if the user cut
 * the picture now, it would be published a second time.
 */
export async function isSurelyUnpublished(
  { api, session }: UploadContext,
  { now }: UploadQueueItem,
): Promise<boolean> {
  if (now.sent.length === 0) return true;
  const ask = () => api.knowsUpload(now.idempotencyKey, session.scope);
  return session.untilAnswered(ask).then(
    (isKnown) => !isKnown,
    () => false,
  );
}

/** True when an earlier try has published the picture: it is not to be sent again. */
export async function takePublished(context: PublishingContext, item: UploadQueueItem): Promise<boolean> {
  const reply = await context.session.untilAnswered(() => findPublished(context, item));
  if (reply) accept(context, item, reply);
  return reply !== undefined;
}

export function accept({ drafts, watch }: PublishingContext, item: UploadQueueItem, reply: JsonObject): void {
  const { draftId, sendAttempts } = item.now;
  // Publishing deletes the draft that was sent: after several tries maybe an earlier one than this.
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
