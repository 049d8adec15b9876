import { batch as atOnce } from '@preact/signals';
import { readPictureSuffix } from '../../images/picture-kind.ts';
import { ApiError, fateOf } from '../../net/api-error.ts';
import { type DraftEntry, type PlaceSuggestion, placeOf, type StoredDraft } from '../upload-draft.ts';
import type { AutomaticTags } from './automatic-tags.ts';
import type { BatchTags } from './batch-tags.ts';
import type { DraftSaves } from './draft-saves.ts';
import type { ItemFiles } from './item-files.ts';
import type { LightingDiagrams } from './lighting-diagrams.ts';
import { type PublishingContext, takePublished } from './published-work.ts';
import type { ArrivedFile, SentFiles } from './sent-files.ts';
import { draftGone, ignoreMissing } from './stored-drafts.ts';
import { failureOf } from './upload-failures.ts';
import { takesPhotoPlace, type UploadQueueItem, withNextDraft, withoutDraft } from './upload-item.ts';
import { isUnclear, unreadableFile } from './upload-session.ts';

interface StagingContext extends PublishingContext {
  readonly automaticTags: AutomaticTags;
  readonly files: ItemFiles;
  readonly lighting: LightingDiagrams;
  readonly saves: DraftSaves;
  readonly sentFiles: SentFiles;
  readonly tags: BatchTags;
}

/** Uploads a picture's file as a draft. A retry goes on from where the earlier try ended. */
export async function stageItem(context: StagingContext, item: UploadQueueItem): Promise<void> {
  const { batch, drafts, files, lighting, messages, sentFiles, session } = context;
  try {
    if (await takePublished(context, item)) return;
    if (!item.now.draftId) {
      const { source } = item.now;
      if (source.blob && !source.isKept) await files.keepFile(item, source.blob);
      const file = await files.readFile(item);
      if (await isDamaged(context, item, file)) return messages.failItem(item, unreadableFile(), false);
      await followUncut(context, item);
      const arrived = await storeFile(context, item, file);
      if (arrived) {
        if (batch.holds(item)) atOnce(() => takeDraft(context, item, arrived.draft));
        else void drafts.deleteDraftQuietly(arrived.draft.draftId);
        sentFiles.close(arrived.sentAs);
      }
      void sentFiles.lookForCopies(item);
      if (!batch.holds(item)) return;
    }
    await lighting.store(item);
    atOnce(() => finishStaging(context, item));
  } catch (error) {
    if (session.isOver) return;
    const failure = error instanceof ApiError ? error : unreadableFile();
    if (failureOf(failure.code).isDraftLost) item.change(withNextDraft(item.now));
    messages.failItem(item, failure, true);
  }
}

/** If the reply was lost, the draft is taken from the service's list, which tells less about it. */
type ArrivedDraft = Pick<StoredDraft, 'draftId' | 'hasAiLabel'> & Partial<StoredDraft>;

/** Every browser can draw these: one that it can't draw is damaged. */
const drawnKinds = ['jpg', 'png', 'webp', 'gif', 'bmp', 'avif'];
/** The browser's error for a damaged picture. Running out of memory gives another one. */
const undrawable = /^EncodingError|could not be decoded/;

async function isDamaged({ files }: StagingContext, item: UploadQueueItem, file: Blob): Promise<boolean> {
  const kind = await readPictureSuffix(file);
  try {
    await files.thumbnailOf(item);
    return false;
  } catch (error) {
    return undrawable.test(error instanceof Error ? error.message : '') && drawnKinds.includes(kind ?? '');
  }
}

/**
 * Before a cut picture is uploaded: takes over what another phone has changed in the draft of the uncut one.
 * Fails when that draft is gone, as it may have been published.
 */
async function followUncut(
  { drafts, lighting, session }: StagingContext,
  item: UploadQueueItem,
): Promise<void> {
  const { uncutDraft } = item.now;
  if (!uncutDraft) return;
  const { id, isCollage } = uncutDraft;
  // When the service refuses to list its drafts, the picture is uploaded all the same.
  const isThere = await session
    .untilAnswered(() => drafts.has(id))
    .catch((error: unknown) => {
      if (session.isOver || isUnclear(error)) throw error;
      return true;
    });
  if (!isThere && !drafts.isReplaced(id)) throw draftGone();
  // The lighting diagram is part of the uncut draft, which will be deleted: it has to be read before.
  if (!isCollage) await session.untilAnswered(() => lighting.read(item)).catch(ignoreMissing);
}

/** `undefined` when the picture was removed before its file was sent. */
function storeFile(
  context: StagingContext,
  item: UploadQueueItem,
  file: Blob,
): Promise<ArrivedFile<ArrivedDraft> | undefined> {
  const { batch, drafts, sentFiles, session } = context;
  return session.untilAnswered(async () => {
    const found = await sentFiles.fetchDraftOf(item);
    if (found) {
      takePlaceOf(item, found.draft);
      return found;
    }
    const draftsBefore = await drafts.idsBefore();
    return batch.holds(item) ? postFile(context, item, file, draftsBefore) : undefined;
  });
}

/** The service has set the place from the photo. Its list gives only the place's id. */
function takePlaceOf(item: UploadQueueItem, found: DraftEntry): void {
  const place = placeOf(found.choices);
  if (place && takesPhotoPlace(item.now)) item.change({ place, placeAutoSet: true });
}

async function postFile(
  context: StagingContext,
  item: UploadQueueItem,
  blob: Blob,
  draftsBefore: readonly string[] | undefined,
): Promise<ArrivedFile<StoredDraft>> {
  const { api, drafts, sentFiles, session } = context;
  const { replacedDraftId, source } = item.now;
  item.change({ usingBackupRoute: false });
  const post = async () => {
    const sentAs = await sentFiles.open(item, blob.size, draftsBefore);
    try {
      return { sentAs, draft: await api.createDraft({ name: source.name, blob }, session.transferOf(item)) };
    } catch (error) {
      if (fateOf(error) !== 'unknown') sentFiles.close(sentAs);
      throw error;
    }
  };
  try {
    return await post();
  } catch (error) {
    // Without room for both versions the former draft is deleted first: the new file is safe on the phone.
    const makesRoom = replacedDraftId && source.isKept && !isUnclear(error) && (await drafts.areFull());
    if (!makesRoom) throw error;
    await dropFormer(context, replacedDraftId);
    item.change({ replacedDraftId: undefined });
    return post();
  }
}

/** Deletes the draft of an uncut picture. The parts cut from it no longer ask the service about it. */
export function dropFormer({ batch, drafts }: StagingContext, draftId: string): Promise<void> {
  for (const item of batch.items.peek()) if (item.now.uncutDraft?.id === draftId) item.change(withoutDraft);
  return drafts.deleteReplaced(draftId);
}

/** Links the item to its draft, and takes over what the service found in the photo. */
function takeDraft(context: StagingContext, item: UploadQueueItem, draft: ArrivedDraft): void {
  const { api, batch, messages, session } = context;
  const { draftId, autoPlace } = draft;
  const placeSuggestions = suggestionsOf(draft);
  const { aiFlagSetByHand, isAiArtwork, placeSuggestions: former, replacedDraftId, uncutDraft } = item.now;
  const keepsFormer = placeSuggestions.length === 0 && former.every(({ isOfBatch }) => isOfBatch);
  const isAi = draft.aiDetected || draft.hasAiLabel;
  item.change({
    ...(uncutDraft && withoutDraft),
    draftId,
    isDraftSaved: false,
    replacedDraftId: undefined,
    placeSuggestions: keepsFormer ? former : placeSuggestions,
    ...(autoPlace?.placeId !== undefined &&
      takesPhotoPlace(item.now) && { place: autoPlace, placeAutoSet: true }),
    ...(isAi && { aiLabelDetected: true, isAiArtwork: isAiArtwork || !aiFlagSetByHand }),
  });
  if (replacedDraftId) void dropFormer(context, replacedDraftId);
  if (isAi) messages.say('检测到 AI 生成标识，已标为 AI 作品');
  if (!autoPlace) return;
  api.ackPlaceSuggestions(draftId, session.scope).catch(() => {});
  const offered = { ...autoPlace, isOfBatch: true };
  for (const other of batch.items.peek()) {
    const isOpen = other !== item && !other.now.place && other.now.placeSuggestions.length === 0;
    if (isOpen) other.change({ placeSuggestions: [offered] });
  }
}

/** A place in the photo that the service doesn't know yet can't be set by itself: it is suggested first. */
function suggestionsOf({ autoPlace, placeSuggestions = [] }: ArrivedDraft): readonly PlaceSuggestion[] {
  if (!autoPlace?.isNew) return placeSuggestions;
  return [autoPlace, ...placeSuggestions.filter(({ isNew, name }) => !isNew || name !== autoPlace.name)];
}

function finishStaging(context: StagingContext, item: UploadQueueItem): void {
  const { automaticTags, messages, saves, tags } = context;
  item.setProgress(1);
  // The user may have removed required tags since asking for it to be published.
  const isWanted = item.now.submitRequested && tags.missingRequiredTags(item).length === 0;
  if (item.now.submitRequested && !isWanted) messages.say(skippedText(1));
  item.change({ stage: isWanted ? 'uploading' : 'ready', submitRequested: isWanted });
  saves.schedule(item);
  automaticTags.askFor(item);
}

export const skippedText = (count: number) => `有 ${count} 张必选 Tag 没选完，先跳过了，选好后再上传。`;
