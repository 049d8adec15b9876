import { ApiError, fateOf } from '../../net/api-error.ts';
import type { JsonObject } from '../../values/json.ts';
import { type DraftSaves, saveDraft } from './draft-saves.ts';
import type { ItemFiles } from './item-files.ts';
import { wantedWork } from './late-edits.ts';
import type { LightingDiagrams } from './lighting-diagrams.ts';
import { accept, findPublished, isSurelyUnpublished, type PublishingContext } from './published-work.ts';
import { failureOf } from './upload-failures.ts';
import { type UploadQueueItem, withNextDraft } from './upload-item.ts';
import { isUnanswered, isUnclear, unreadableFile } from './upload-session.ts';

interface SubmissionContext extends PublishingContext {
  readonly files: ItemFiles;
  readonly lighting: LightingDiagrams;
  readonly saves: DraftSaves;
}

/**
 * Publishes a picture as one work, however often replies get lost or the app is closed: each try goes out under the
 * same key, which the journal keeps.
 */
export async function submitItem(context: SubmissionContext, item: UploadQueueItem): Promise<void> {
  const { lighting, session } = context;
  try {
    await keepDraftFiles(context, item);
    await lighting.store(item);
    const reply = await session.untilAnswered(() => publishOnce(context, item));
    if (reply) accept(context, item, reply);
  } catch (error) {
    if (!session.isOver) await failItem(context, item, error);
  }
}

/**
 * Publishing deletes the draft with its files. If the service then fails to store the work, the phone has to
 * send them again. Unreadable files don't stop the publishing.
 */
async function keepDraftFiles(
  { files, lighting, session }: SubmissionContext,
  item: UploadQueueItem,
): Promise<void> {
  const keep = async (read: () => Promise<unknown>) => {
    try {
      await session.untilAnswered(read);
    } catch (error) {
      if (session.isOver || isUnclear(error)) throw error;
    }
  };
  await Promise.all([keep(() => files.readFile(item)), keep(() => lighting.read(item))]);
}

/** Returns the reply that an earlier try has missed, or else sends a new request. */
async function publishOnce(
  context: SubmissionContext,
  item: UploadQueueItem,
): Promise<JsonObject | undefined> {
  const missedReply = await findMissedReply(context, item);
  if (missedReply) return missedReply;
  await storePose(context, item);
  return sendWork(context, item);
}

async function findMissedReply(
  context: SubmissionContext,
  item: UploadQueueItem,
): Promise<JsonObject | undefined> {
  try {
    return await findPublished(context, item);
  } catch (error) {
    // A busy service (429) may get the work again: under the same key it makes no second one.
    if (isUnanswered(error) || !isUnclear(error)) throw error;
    return undefined;
  }
}

/** The service takes the pose from the draft, which isn't saved automatically during publishing. */
async function storePose(context: SubmissionContext, item: UploadQueueItem): Promise<void> {
  const { draftId, isDraftSaved, pose, poseOnDraft } = item.now;
  if ((!pose && !poseOnDraft) || !draftId || isDraftSaved) return;
  item.change({ poseOnDraft: true });
  await saveDraft(context, item);
  item.change({ isDraftSaved: true });
}

/** `undefined` when the queue has to publish the picture once more, without its untouched file. */
async function sendWork(context: SubmissionContext, item: UploadQueueItem): Promise<JsonObject | undefined> {
  const { api, batch, journal, session } = context;
  const { originalArchive, sendAttempts, sent } = item.now;
  const wanted = wantedWork(context, item);
  item.change({ sendAttempts: sendAttempts + 1, sent: [...sent, wanted], usingBackupRoute: false });
  // Before the request: after a restart the app has to know that there may be a work.
  await journal.saveForGood(item, batch.orderOf(item));
  try {
    return await api.submit(item.now, wanted.tagIds, session.transferOf(item));
  } catch (error) {
    if (fateOf(error) !== 'unknown') item.change({ sent });
    // Refused for its untouched file, which the user has given up during the request.
    const isRefusalOutdated = originalArchive && !item.now.originalArchive && isMembershipMissing(error);
    if (!isRefusalOutdated) throw error;
    return undefined;
  }
}

const isMembershipMissing = (error: unknown) =>
  error instanceof ApiError && error.code === 'membership_required';

async function failItem(context: SubmissionContext, item: UploadQueueItem, error: unknown): Promise<void> {
  const { messages, saves, session } = context;
  if (!(error instanceof ApiError)) return messages.failItem(item, unreadableFile(), true);
  if (failureOf(error.code).isDraftLost) {
    item.change(withNextDraft(item.now));
    return messages.failItem(item, error, true);
  }
  // The user may correct what the service refuses, but not a picture that may be a work already.
  const isCorrectable = error.fate !== 'unknown' && (await isSurelyUnpublished(context, item));
  if (session.isOver) return;
  if (isCorrectable) item.change({ submitRequested: false });
  messages.failItem(item, error, false);
  // Choices made while it waited to be published are not in its draft yet.
  if (isCorrectable && !item.now.isDraftSaved) saves.schedule(item);
}
