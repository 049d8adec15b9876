import type { ImagePlace } from '../../images/image-place.ts';
import type { TagTree } from '../../state/tag-catalogue.ts';
import { UploadConfig } from '../upload-config.ts';
import type { DraftEntry } from '../upload-draft.ts';
import { failureText } from './upload-failures.ts';
import {
  type IncomingImage,
  type NewUploadItem,
  type SourceFile,
  type UploadItemFields,
  UploadQueueItem,
} from './upload-item.ts';
import type { KeptUpload } from './upload-journal.ts';
import type { UploadQueue } from './upload-queue.ts';

const refused = (errorCode: string, errorMessage = failureText(errorCode)): Partial<UploadItemFields> => ({
  stage: 'failed',
  errorCode,
  errorMessage,
});

const endingOf = (name: string) => (/\.([^.]*)$/.exec(name)?.[1] ?? '').toLowerCase();
const otherNames: Readonly<Record<string, string>> = { jpeg: 'jpg', tif: 'tiff', heif: 'heic' };
const usualEnding = (suffix: string) => otherNames[suffix] ?? suffix;

/** Why the service would not take this file; nothing when it would. */
export function refusalOf(file: SourceFile, config = new UploadConfig()): Partial<UploadItemFields> {
  const { imageSuffixes, maxFileBytes } = config;
  const suffix = endingOf(file.name);
  const isListed = (one: string) => imageSuffixes.some((listed) => usualEnding(listed) === usualEnding(one));
  const unsupported = (one: string) => refused('unsupported_type', failureText('unsupported_type', one));
  if (imageSuffixes.length > 0 && !imageSuffixes.includes(suffix)) return unsupported(suffix);
  // A phone may hand out a picture under the name of another kind. A camera's raw file only begins like a TIFF.
  if (file.trueSuffix && imageSuffixes.length > 0 && knownKinds.test(suffix) && !isListed(file.trueSuffix))
    return unsupported(file.trueSuffix);
  const isBroken =
    file.isUnreadable || file.size === 0 || (file.trueSuffix === '' && knownKinds.test(suffix));
  if (isBroken) return refused('file_unreadable');
  if (maxFileBytes === 0 || (file.size ?? 0) <= maxFileBytes) return {};
  return refused('too_large', config.tooLargeText);
}

/** Their first bytes say what they are; of other kinds nothing is known. */
const knownKinds = /^(jpe?g|png|webp|gif|bmp|tiff?|hei[cf]|avif)$/;

/** A picture with the usual settings. */
function itemWithSettings(
  queue: UploadQueue,
  given: Omit<NewUploadItem, 'idempotencyKey'>,
  tagIds?: Iterable<number>,
) {
  const config = queue.config.peek() ?? new UploadConfig();
  const settings = {
    ...queue.newKey(),
    watermark: config.watermarkDefault,
    trainingOptOut: config.trainingOptOutDefault,
    shootingParamsPublic: config.shootingParamsPublicDefault,
  };
  const item = new UploadQueueItem(queue.nextItemId(), { ...settings, ...given }, tagIds);
  const tree = queue.tagTree.peek();
  if (tree && tagIds) item.tags.replace(tree, tagIds);
  return item;
}

/** It has the tag that says what kind of work a new one is. */
export function newItem(queue: UploadQueue, source: SourceFile): UploadQueueItem {
  const item = itemWithSettings(queue, { source, ...refusalOf(source, queue.config.peek()) });
  const tree = queue.tagTree.peek();
  if (tree) chooseDefaultType(tree, item, queue.config.peek()?.defaultTypeName);
  return item;
}

function chooseDefaultType(tree: TagTree, { tags }: UploadQueueItem, typeName: string | undefined): void {
  if (!typeName) return;
  const types = tree.roots.flatMap(({ tagId }) => tree.childrenOf(tagId));
  const type = types.find(
    ({ chineseName, parentId }) => chineseName === typeName && !tags.hasSelectionUnder(tree, parentId!),
  );
  if (type) tags.toggle(tree, type.tagId);
}

/** A picture that a tool has made: on its own, or as a part of `model`, whose settings it takes over. */
export function makeItem(
  queue: UploadQueue,
  { name, picture, lighting }: IncomingImage,
  model?: UploadQueueItem,
): UploadQueueItem {
  const source = { name, size: picture.size, blob: picture };
  if (!model) {
    const item = newItem(queue, source);
    item.change({ lighting });
    return item;
  }
  const { watermark, trainingOptOut, shootingParamsPublic, isAiArtwork, draftEdited } = model.now;
  const taken = { watermark, trainingOptOut, shootingParamsPublic, isAiArtwork, draftEdited };
  return itemWithSettings(queue, { source, lighting, ...taken }, model.tags.ids.peek());
}

/**
 * An upload that was left unfinished. What the service has of it counts, but for what had not been saved there yet;
 * the rest comes from the phone.
 */
export function itemOfDraft(queue: UploadQueue, draft: DraftEntry, kept?: KeptUpload): UploadQueueItem {
  const saved: Partial<UploadItemFields> = {
    watermark: draft.watermark,
    isAiArtwork: draft.isAiArtwork,
    rotationDegrees: draft.rotationDegrees,
    place: placeOf(draft, kept),
    pose: draft.pose,
    draftEdited: draft.draftEdited,
  };
  const isSaved = kept?.fields.isDraftSaved !== false;
  const draftId = kept ? kept.fields.draftId : draft.draftId;
  const place = isSaved ? saved.place : kept?.fields.place;
  // The service finds a photo's place when it stores it: where none is left the user has removed it, if there was one.
  const wasStored = (draftId ?? kept?.fields.replacedDraftId) !== undefined;
  const item = itemWithSettings(
    queue,
    {
      aiLabelDetected: draft.hasAiLabel,
      lightingOnDraft: draft.hasLighting,
      ...kept?.fields,
      ...(isSaved && saved),
      placeSetByHand: kept?.fields.placeSetByHand || (wasStored && !place),
      draftId,
      poseOnDraft: draft.pose !== undefined,
      source: {
        name: draft.name,
        size: draft.sizeBytes,
        blob: kept?.file,
        keptId: kept?.id,
        isKept: !!kept?.file,
      },
      lighting: kept?.lighting,
      stage: draftId ? 'ready' : 'staging',
      submitRequested: false,
      restageOnRetry: false,
      errorCode: '',
      errorMessage: '',
    },
    isSaved || !kept?.tagIds ? draft.selectedTagIds : kept.tagIds,
  );
  item.setProgress(draftId ? 1 : 0);
  return item;
}

/** Of a draft's place the service names only the number. */
export function placeOf({ placeId }: DraftEntry, kept?: KeptUpload): ImagePlace | undefined {
  const known = kept?.fields.place;
  if (placeId === undefined || known?.placeId === placeId) return placeId === undefined ? undefined : known;
  return { placeId, name: '', cityName: '', cityCode: '', isPending: false };
}
