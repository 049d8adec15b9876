import { ApiError, fateOf } from '../../net/api-error.ts';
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

/** Publishes a picture. Its key is written down first: whatever comes between, it becomes one work. */
export async function submitItem(context: SubmissionContext, item: UploadQueueItem): Promise<void> {
  const { api, batch, drafts, files, journal, lighting, messages, saves, session } = context;
  /** What can't be read at all doesn't keep the draft from being published. */
  const keep = (read: () => Promise<unknown>) =>
    session.untilAnswered(read).catch((error: unknown) => {
      if (session.isOver || isUnclear(error)) throw error;
    });
  try {
    // Another phone may have described it since. A service that doesn't say so takes it as it is here.
    if (item.now.savedChoices)
      await session
        .untilAnswered(() => drafts.look())
        .catch((error: unknown) => {
          if (session.isOver || isUnanswered(error)) throw error;
        });
    // The draft goes with its files. Should the work not be stored, the picture has to come from here.
    await Promise.all([keep(() => files.readFile(item)), keep(() => lighting.read(item))]);
    await lighting.store(item);
    const reply = await session.untilAnswered(async () => {
      // A service with no time to say whether it has the work may take it: under its key it becomes no second one.
      const published = await findPublished(context, item).catch((error: unknown) => {
        if (isUnanswered(error) || !isUnclear(error)) throw error;
      });
      if (published) return published;
      await storePose(context, item);
      const { originalArchive, sendAttempts, sent } = item.now;
      const wanted = wantedWork(context, item);
      item.change({ sendAttempts: sendAttempts + 1, sent: [...sent, wanted], usingBackupRoute: false });
      await journal.saveForGood(item, batch.orderOf(item));
      try {
        return await api.submit(item.now, wanted.tagIds, session.transferOf(item));
      } catch (error) {
        if (fateOf(error) !== 'unknown') item.change({ sent });
        // Refused for its untouched file, which the user has let go meanwhile: it goes out again without.
        if (originalArchive && !item.now.originalArchive && isMembershipMissing(error)) return undefined;
        throw error;
      }
    });
    if (reply) accept(context, item, reply);
  } catch (error) {
    if (session.isOver) return;
    const failure = error instanceof ApiError ? error : unreadableFile();
    const isDraftLost = failureOf(failure.code).isDraftLost;
    if (isDraftLost) item.change(withNextDraft(item.now));
    const restages = isDraftLost || failure !== error;
    // What the service refuses is for the user to correct.
    const isOpen = !restages && failure.fate !== 'unknown' && (await isSurelyUnpublished(context, item));
    if (session.isOver) return;
    if (isOpen) item.change({ submitRequested: false });
    messages.failItem(item, failure, restages);
    // What was decided while it waited to be published is not in its draft yet.
    if (isOpen && !item.now.isDraftSaved) saves.schedule(item);
  }
}

const isMembershipMissing = (error: unknown) =>
  error instanceof ApiError && error.code === 'membership_required';

/** A work gets its pose from the draft alone, and what is being published is no longer saved by itself. */
async function storePose(context: SubmissionContext, item: UploadQueueItem): Promise<void> {
  const { draftId, isDraftSaved, pose, poseOnDraft } = item.now;
  if ((!pose && !poseOnDraft) || !draftId || isDraftSaved) return;
  item.change({ poseOnDraft: true });
  await saveDraft(context, item);
  item.change({ isDraftSaved: true });
}
