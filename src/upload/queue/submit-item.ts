import { ApiError, fateOf } from '../../net/api-error.ts';
import { draftFields } from './draft-saves.ts';
import { accept, findPublished, isSurelyUnpublished, wantedWork } from './published-work.ts';
import { lostDraft, storeLighting } from './stage-item.ts';
import { type UploadQueueItem, withoutDraft } from './upload-item.ts';
import { isUnclear, unreadableFile } from './upload-session.ts';
import type { UploadWork } from './upload-work.ts';

/** Publishes a picture. Its key is written down first: whatever comes between, it becomes one work. */
export async function submitItem(work: UploadWork, item: UploadQueueItem): Promise<void> {
  const { files, journal, queue, session } = work;
  /** What can't be read at all doesn't keep the draft from being published. */
  const keep = (read: () => Promise<unknown>) =>
    session.untilAnswered(read).catch((error: unknown) => {
      if (session.isOver || isUnclear(error)) throw error;
    });
  try {
    // The draft goes with its files. Should the work not be stored, the picture has to come from here.
    await Promise.all([keep(() => files.readFile(item)), keep(() => files.readLighting(item))]);
    await storeLighting(work, item);
    const reply = await session.untilAnswered(async () => {
      const published = await findPublished(work, item);
      if (published) return published;
      await storePose(work, item);
      const { sendAttempts, sent } = item.now;
      const wanted = wantedWork(work, item);
      item.change({ sendAttempts: sendAttempts + 1, sent: [...sent, wanted], usingBackupRoute: false });
      await journal.saveForGood(item, queue.orderOf(item));
      try {
        return await queue.api.submit(item.now, wanted.tagIds, session.transferOf(item));
      } catch (error) {
        if (fateOf(error) !== 'unknown') item.change({ sent });
        throw error;
      }
    });
    accept(work, item, reply);
  } catch (error) {
    if (session.isOver) return;
    const failure = error instanceof ApiError ? error : unreadableFile();
    const isDraftLost = lostDraft.test(failure.code);
    if (isDraftLost) item.change(withoutDraft);
    const restages = isDraftLost || failure !== error;
    // What the service refuses is for the user to correct.
    const isOpen = !restages && failure.fate !== 'unknown' && (await isSurelyUnpublished(work, item));
    if (session.isOver) return;
    if (isOpen) item.change({ submitRequested: false });
    queue.failItem(item, failure, restages);
    // What was decided while it waited to be published is not in its draft yet.
    if (isOpen && !item.now.isDraftSaved) queue.scheduleDraftSync(item);
  }
}

/** A work gets its pose from the draft alone, and what is being published is no longer saved by itself. */
async function storePose({ queue, session }: UploadWork, item: UploadQueueItem): Promise<void> {
  const { draftId, isDraftSaved, pose, poseOnDraft } = item.now;
  if ((!pose && !poseOnDraft) || !draftId || isDraftSaved) return;
  item.change({ poseOnDraft: true });
  await queue.api.saveDraft(draftId, draftFields(item, queue.orderOf(item)), session.scope);
  item.change({ isDraftSaved: true });
}
