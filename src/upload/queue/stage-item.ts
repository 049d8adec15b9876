import { batch } from '@preact/signals';
import { readPictureSuffix } from '../../images/picture-kind.ts';
import { ApiError } from '../../net/api-error.ts';
import type { DraftEntry, StoredDraft } from '../upload-draft.ts';
import { placeOf } from './new-items.ts';
import { takePublished } from './published-work.ts';
import type { LostFile } from './stored-drafts.ts';
import { takesPhotoPlace, type UploadQueueItem, withoutDraft } from './upload-item.ts';
import { isUnclear, unreadableFile } from './upload-session.ts';
import type { UploadWork } from './upload-work.ts';

/** The service has the draft no longer, or not whole: the file has to go there again. */
export const lostDraft = /^upload_draft_(not_found|file_missing|corrupt)$/;

/**
 * Takes a picture from its file to a draft that the service keeps. What an earlier try has reached stays: the next
 * one goes on from there.
 */
export async function stageItem(work: UploadWork, item: UploadQueueItem): Promise<void> {
  const { drafts, files, queue, session } = work;
  try {
    if (await takePublished(work, item)) return;
    if (!item.now.draftId) {
      const { source } = item.now;
      if (source.blob && !source.isKept) await files.keepFile(item, source.blob);
      const file = await files.readFile(item);
      if (await isDamaged(work, item, file)) return queue.failItem(item, unreadableFile(), false);
      const draft = await storeFile(work, item, file);
      if (!queue.holds(item)) return await drafts.deleteDraftQuietly(draft.draftId);
      batch(() => takeDraft(work, item, draft));
    }
    await storeLighting(work, item);
    batch(() => finishStaging(work, item));
  } catch (error) {
    if (session.isOver) return;
    const failure = error instanceof ApiError ? error : unreadableFile();
    if (lostDraft.test(failure.code)) item.change(withoutDraft);
    queue.failItem(item, failure, true);
  }
}

/** Browsers draw these: one that can't be drawn has a part missing. */
const drawnKinds = ['jpg', 'png', 'webp', 'gif', 'bmp', 'avif'];
/** What the browser says then. It has other words when it runs out of memory. */
const undrawable = /^EncodingError|could not be decoded/;

async function isDamaged({ files }: UploadWork, item: UploadQueueItem, file: Blob): Promise<boolean> {
  const kind = await readPictureSuffix(file);
  try {
    await files.thumbnailOf(item);
    return false;
  } catch (error) {
    return undrawable.test(error instanceof Error ? error.message : '') && drawnKinds.includes(kind ?? '');
  }
}

async function storeFile(work: UploadWork, item: UploadQueueItem, file: Blob): Promise<StoredDraft> {
  const { drafts, journal, queue, session, unfinished } = work;
  const { draftsBefore } = item.now;
  const lost: LostFile = { name: item.now.source.name, size: file.size, draftsBefore };
  let tries = draftsBefore ? 1 : 0;
  const draft = await session.untilAnswered(async () => {
    const [found] = tries > 0 ? await drafts.fetchLost(lost) : [];
    if (found) {
      takePlaceOf(item, found);
      return asStored(found);
    }
    if (tries === 0) {
      lost.draftsBefore = await drafts.idsNow();
      item.change({ draftsBefore: lost.draftsBefore });
      await journal.saveForGood(item, queue.orderOf(item));
    }
    tries++;
    return postFile(work, item, file);
  });
  // An earlier try may have arrived after all, when we had already looked for it. The next start looks once more.
  if (tries > 1 || draftsBefore) unfinished.giveUp(lost);
  else item.change({ draftsBefore: undefined });
  return draft;
}

const asStored = ({ draftId, hasAiLabel }: DraftEntry): StoredDraft => ({
  draftId,
  hasAiLabel,
  aiDetected: false,
  autoPlace: undefined,
  placeSuggestions: [],
});

/** Where the photo was taken, as the service has filled it in: its list names only the number. */
function takePlaceOf(item: UploadQueueItem, found: DraftEntry): void {
  if (found.placeId === undefined || !takesPhotoPlace(item.now)) return;
  item.change({ place: placeOf(found), placeAutoSet: true });
}

async function postFile(work: UploadWork, item: UploadQueueItem, blob: Blob): Promise<StoredDraft> {
  const { drafts, queue, session } = work;
  const { replacedDraftId, source } = item.now;
  item.change({ usingBackupRoute: false });
  const post = () => queue.api.createDraft({ name: source.name, blob }, session.transferOf(item));
  try {
    return await post();
  } catch (error) {
    // Where the service has no room for both, the former version goes first; the new one is safe on the phone.
    const makesRoom = replacedDraftId && source.isKept && !isUnclear(error) && (await drafts.areFull());
    if (!makesRoom) throw error;
    await drafts.deleteDraftQuietly(replacedDraftId);
    item.change({ replacedDraftId: undefined });
    return post();
  }
}

/** What the service found in the picture comes with it. */
function takeDraft(work: UploadWork, item: UploadQueueItem, draft: StoredDraft): void {
  const { drafts, queue, session } = work;
  const { draftId, autoPlace, placeSuggestions } = draft;
  const { aiFlagSetByHand, isAiArtwork, placeSuggestions: former, replacedDraftId } = item.now;
  const keepsFormer = placeSuggestions.length === 0 && former.every(({ isOfBatch }) => isOfBatch);
  const isAi = draft.aiDetected || draft.hasAiLabel;
  item.change({
    draftId,
    isDraftSaved: false,
    replacedDraftId: undefined,
    placeSuggestions: keepsFormer ? former : placeSuggestions,
    // One that nobody has proposed yet can't be a work's place: it is only offered.
    ...(autoPlace?.placeId !== undefined &&
      takesPhotoPlace(item.now) && { place: autoPlace, placeAutoSet: true }),
    ...(isAi && { aiLabelDetected: true, isAiArtwork: isAiArtwork || !aiFlagSetByHand }),
  });
  if (replacedDraftId) void drafts.deleteDraftQuietly(replacedDraftId);
  if (isAi) queue.say('检测到 AI 生成标识，已标为 AI 作品');
  if (!autoPlace) return;
  queue.api.ackPlaceSuggestions(draftId, session.scope).catch(() => {});
  const offered = { ...autoPlace, isOfBatch: true };
  for (const other of queue.items.peek()) {
    const isOpen = other !== item && !other.now.place && other.now.placeSuggestions.length === 0;
    if (isOpen) other.change({ placeSuggestions: [offered] });
  }
}

/** The draft gets the diagram that it lacks. A user who waits for it hears at once when no answer comes. */
export async function storeLighting(
  work: UploadWork,
  item: UploadQueueItem,
  isWaitedFor = false,
): Promise<void> {
  const { queue, session } = work;
  const { draftId, lighting, lightingOnDraft } = item.now;
  if (!lighting || lightingOnDraft || !draftId) return;
  const file = { name: lighting.fileName, blob: lighting.picture };
  const send = () => queue.api.uploadDraftLighting(draftId, file, session.scope);
  await (isWaitedFor ? send() : session.untilAnswered(send));
  session.scope.signal.throwIfAborted();
  const { now } = item;
  // Meanwhile the picture may have been cut, or have got another diagram.
  if (now.draftId === draftId && now.lighting === lighting) item.change({ lightingOnDraft: true });
  else await storeLighting(work, item, isWaitedFor);
}

function finishStaging({ automaticTags, queue, saves }: UploadWork, item: UploadQueueItem): void {
  item.setProgress(1);
  // Tags may have been taken away since the user asked for it to be published.
  const isWanted = item.now.submitRequested && queue.missingRequiredTags(item).length === 0;
  if (item.now.submitRequested && !isWanted) queue.say(skippedText(1));
  item.change({ stage: isWanted ? 'uploading' : 'ready', submitRequested: isWanted });
  saves.schedule(item);
  automaticTags.askFor(item);
}

export const skippedText = (count: number) => `有 ${count} 张必选 Tag 没选完，先跳过了，选好后再上传。`;
