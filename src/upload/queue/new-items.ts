import type { TagTree } from '../../state/tag-catalogue.ts';
import { UploadConfig } from '../upload-config.ts';
import type { DraftEntry } from '../upload-draft.ts';
import {
  type NewUploadItem,
  type SourceFile,
  type UploadItemFields,
  UploadQueueItem,
} from './upload-item.ts';
import type { UploadQueue } from './upload-queue.ts';

const bytesPerMegabyte = 1_048_576;

const refused = (errorCode: string, errorMessage: string): Partial<UploadItemFields> => ({
  stage: 'failed',
  errorCode,
  errorMessage,
});

/** Why the service would not take this file; nothing when it would. */
export function refusalOf(
  { name, size = 0 }: SourceFile,
  config = new UploadConfig(),
): Partial<UploadItemFields> {
  const { imageSuffixes, maxFileBytes } = config;
  const suffix = name.includes('.') ? name.slice(name.lastIndexOf('.') + 1).toLowerCase() : '';
  if (imageSuffixes.length > 0 && !imageSuffixes.includes(suffix))
    return refused('unsupported_type', `不支持这种图片格式（.${suffix}）。`);
  if (maxFileBytes === 0 || size <= maxFileBytes) return {};
  return refused('too_large', `图片太大，单张不能超过 ${Math.round(maxFileBytes / bytesPerMegabyte)} MB。`);
}

/** A picture with the usual settings, and the tag that says what kind of work a new one is. */
export function newItem(queue: UploadQueue, given: Omit<NewUploadItem, 'idempotencyKey'>): UploadQueueItem {
  const config = queue.config.peek() ?? new UploadConfig();
  const item = new UploadQueueItem(queue.nextItemId(), {
    idempotencyKey: queue.newIdempotencyKey(),
    watermark: config.watermarkDefault,
    trainingOptOut: config.trainingOptOutDefault,
    shootingParamsPublic: config.shootingParamsPublicDefault,
    ...given,
  });
  const tree = queue.tagTree.peek();
  if (tree) chooseDefaultType(tree, item, config.defaultTypeName);
  return item;
}

function chooseDefaultType(tree: TagTree, { tags }: UploadQueueItem, typeName: string): void {
  if (!typeName) return;
  const types = tree.roots.flatMap(({ tagId }) => tree.childrenOf(tagId));
  const type = types.find(
    ({ chineseName, parentId }) => chineseName === typeName && !tags.hasSelectionUnder(tree, parentId!),
  );
  if (type) tags.toggle(tree, type.tagId);
}

/** An upload that was left unfinished, as the service has kept it. */
export function newItemOfDraft(queue: UploadQueue, draft: DraftEntry): UploadQueueItem {
  const config = queue.config.peek() ?? new UploadConfig();
  const item = new UploadQueueItem(queue.nextItemId(), {
    source: { name: draft.name, size: draft.sizeBytes },
    idempotencyKey: queue.newIdempotencyKey(),
    trainingOptOut: config.trainingOptOutDefault,
    shootingParamsPublic: config.shootingParamsPublicDefault,
    draftId: draft.draftId,
    stage: 'ready',
    watermark: draft.watermark,
    isAiArtwork: draft.isAiArtwork,
    aiLabelDetected: draft.hasAiLabel,
    rotationDegrees: draft.rotationDegrees,
    place: draft.placeId === undefined ? undefined : placeOf(draft.placeId),
    pose: draft.pose,
    lightingOnDraft: draft.hasLighting,
    draftEdited: draft.draftEdited,
  });
  item.setProgress(1);
  const tree = queue.tagTree.peek();
  if (tree) item.tags.replace(tree, draft.selectedTagIds);
  return item;
}

/** Of a draft's place the service names only the number. */
const placeOf = (placeId: number) => ({ placeId, name: '', cityName: '', cityCode: '', isPending: false });
