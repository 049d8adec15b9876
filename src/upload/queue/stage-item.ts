import { batch as atOnce } from '@preact/signals';
import { readPictureSuffix } from '../../images/picture-kind.ts';
import { ApiError } from '../../net/api-error.ts';
import { type DraftEntry, placeOf, type StoredDraft } from '../upload-draft.ts';
import type { AutomaticTags } from './automatic-tags.ts';
import type { BatchTags } from './batch-tags.ts';
import type { DraftSaves } from './draft-saves.ts';
import type { ItemFiles } from './item-files.ts';
import type { LeftUploads } from './left-uploads.ts';
import type { LightingDiagrams } from './lighting-diagrams.ts';
import { type PublishingContext, takePublished } from './published-work.ts';
import { draftGone, ignoreMissing, type LostFile } from './stored-drafts.ts';
import { failureOf } from './upload-failures.ts';
import {
  describedDraftId,
  type PlaceSuggestion,
  takesPhotoPlace,
  type UploadItemFields,
  type UploadQueueItem,
  withNextDraft,
  withoutDraft,
} from './upload-item.ts';
import { isUnclear, unreadableFile } from './upload-session.ts';

interface StagingContext extends PublishingContext {
  readonly automaticTags: AutomaticTags;
  readonly files: ItemFiles;
  readonly left: LeftUploads;
  readonly lighting: LightingDiagrams;
  readonly saves: DraftSaves;
  readonly tags: BatchTags;
}

/** Uploads a picture's file as a draft. A retry goes on from where the earlier try ended. */
export async function stageItem(context: StagingContext, item: UploadQueueItem): Promise<void> {
  const { batch, drafts, files, lighting, messages, session } = context;
  try {
    if (await takePublished(context, item)) return;
    if (!item.now.draftId) {
      const { source } = item.now;
      if (source.blob && !source.isKept) await files.keepFile(item, source.blob);
      const file = await files.readFile(item);
      if (await isDamaged(context, item, file)) return messages.failItem(item, unreadableFile(), false);
      await followUncut(context, item);
      const draft = await storeFile(context, item, file);
      if (!draft) return;
      const isAskedAbout = await isFormerGone(context, item);
      if (!batch.holds(item)) return await drafts.deleteDraftQuietly(draft.draftId);
      if (isAskedAbout) {
        void drafts.deleteDraftQuietly(draft.draftId);
        throw draftGone();
      }
      atOnce(() => takeDraft(context, item, draft));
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
type ArrivedDraft = Pick<StoredDraft, 'draftId' | 'hasAiLabel'> &
  Partial<StoredDraft> &
  Pick<UploadItemFields, 'draftsBefore'>;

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
async function followUncut(context: StagingContext, item: UploadQueueItem): Promise<void> {
  const { drafts, session } = context;
  const { uncutDraft } = item.now;
  if (!uncutDraft) return;
  const { id } = uncutDraft;
  // When the service refuses to list its drafts, the picture is uploaded all the same.
  const isThere = await session
    .untilAnswered(() => drafts.has(id))
    .catch((error: unknown) => {
      if (session.isOver || isUnclear(error)) throw error;
      return true;
    });
  if (!isThere && !drafts.isReplaced(id)) throw draftGone();
  await readUncutLighting(context, item);
}

/** The lighting diagram is part of the uncut draft, which will be deleted: it has to be read before. */
async function readUncutLighting(
  { lighting, session }: StagingContext,
  item: UploadQueueItem,
): Promise<void> {
  const { uncutDraft } = item.now;
  if (!uncutDraft || uncutDraft.isCollage) return;
  await session.untilAnswered(() => lighting.read(item)).catch(ignoreMissing);
}

/**
 * True when another phone has published or removed the former draft while the file was being sent, which may
 * take minutes. Otherwise takes over what was changed there.
 */
async function isFormerGone(context: StagingContext, item: UploadQueueItem): Promise<boolean> {
  const { drafts } = context;
  const id = describedDraftId(item.now) ?? item.now.replacedDraftId;
  if (id === undefined || drafts.isGone(id)) return false;
  if (!(await drafts.has(id).catch(() => true))) return !drafts.isGone(id);
  await readUncutLighting(context, item);
  return false;
}

/** `undefined` when the picture was removed before its file was sent. */
async function storeFile(
  context: StagingContext,
  item: UploadQueueItem,
  file: Blob,
): Promise<ArrivedDraft | undefined> {
  const { batch, drafts, journal, left, session } = context;
  // `draftsBefore` comes from an earlier try, maybe before a restart: its draft may be there.
  let tries = item.now.draftsBefore ? 2 : 0;
  const { source, draftsBefore = await drafts.idsNow() } = item.now;
  if (!batch.holds(item)) return undefined;
  const lost: LostFile = { name: source.name, size: file.size, draftsBefore };
  if (tries === 0) {
    item.change({ draftsBefore });
    await journal.saveForGood(item, batch.orderOf(item));
  }
  const draft = await session.untilAnswered(async () => {
    const [found] = tries > 0 ? await drafts.fetchLost(lost) : [];
    if (found) {
      takePlaceOf(item, found);
      return found;
    }
    tries++;
    return postFile(context, item, file);
  });
  // An earlier try may still arrive: its draft is deleted as soon as the service lists it.
  if (tries > 1) left.giveUp(lost);
  return { ...draft, draftsBefore: tries > 1 ? draftsBefore : undefined };
}

/** The service has set the place from the photo. Its list gives only the place's id. */
function takePlaceOf(item: UploadQueueItem, found: DraftEntry): void {
  const place = placeOf(found.choices);
  if (place && takesPhotoPlace(item.now)) item.change({ place, placeAutoSet: true });
}

async function postFile(context: StagingContext, item: UploadQueueItem, blob: Blob): Promise<StoredDraft> {
  const { api, drafts, session } = context;
  const { replacedDraftId, source } = item.now;
  item.change({ usingBackupRoute: false });
  const post = () => api.createDraft({ name: source.name, blob }, session.transferOf(item));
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
  const { draftId, draftsBefore, autoPlace } = draft;
  const placeSuggestions = suggestionsOf(draft);
  const { aiFlagSetByHand, isAiArtwork, placeSuggestions: former, replacedDraftId, uncutDraft } = item.now;
  const keepsFormer = placeSuggestions.length === 0 && former.every(({ isOfBatch }) => isOfBatch);
  const isAi = draft.aiDetected || draft.hasAiLabel;
  item.change({
    ...(uncutDraft && withoutDraft),
    // These two change together: a journal record with neither would not find its draft after a restart.
    draftId,
    draftsBefore,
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
