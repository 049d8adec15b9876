import type { TagTree } from '../../state/tag-catalogue.ts';
import type { UploadConfig } from '../upload-config.ts';
import type { Batch } from './batch.ts';
import { failureText } from './upload-failures.ts';
import {
  type IncomingImage,
  type NewUploadItem,
  type SourceFile,
  type UploadItemFields,
  UploadQueueItem,
} from './upload-item.ts';

const refused = (errorCode: string, errorMessage = failureText(errorCode)): Partial<UploadItemFields> => ({
  stage: 'failed',
  errorCode,
  errorMessage,
});

const endingOf = (name: string) => (/\.([^.]*)$/.exec(name)?.[1] ?? '').toLowerCase();
const otherNames: Readonly<Record<string, string>> = { jpeg: 'jpg', tif: 'tiff', heif: 'heic' };
const usualEnding = (suffix: string) => otherNames[suffix] ?? suffix;

/** Why the service would refuse this file, as fields for its item; empty when it would accept it. */
export function refusalOf(file: SourceFile, config: UploadConfig): Partial<UploadItemFields> {
  const { imageSuffixes, maxFileBytes } = config;
  const suffix = endingOf(file.name);
  const isListed = (one: string) => imageSuffixes.some((listed) => usualEnding(listed) === usualEnding(one));
  const unsupported = (one: string) => refused('unsupported_type', failureText('unsupported_type', one));
  if (imageSuffixes.length > 0 && !imageSuffixes.includes(suffix)) return unsupported(suffix);
  // A phone may give a PNG the name of a JPEG. Other endings aren't checked: raw files begin like a TIFF.
  if (file.trueSuffix && imageSuffixes.length > 0 && knownKinds.test(suffix) && !isListed(file.trueSuffix))
    return unsupported(file.trueSuffix);
  const isBroken =
    file.isUnreadable || file.size === 0 || (file.trueSuffix === '' && knownKinds.test(suffix));
  if (isBroken) return refused('file_unreadable');
  if (maxFileBytes === 0 || (file.size ?? 0) <= maxFileBytes) return {};
  return refused('too_large', config.tooLargeText);
}

/** Kinds that `trueSuffix` can recognise, from the first bytes. */
const knownKinds = /^(jpe?g|png|webp|gif|bmp|tiff?|hei[cf]|avif)$/;

/** A picture with the account's default settings, except for the fields in `given`. */
export function itemWithSettings(
  batch: Batch,
  given: Omit<NewUploadItem, 'idempotencyKey'>,
  tagIds?: Iterable<number>,
) {
  const config = batch.rules.peek();
  const settings = {
    ...batch.newKey(),
    watermark: config.watermarkDefault,
    trainingOptOut: config.trainingOptOutDefault,
    shootingParamsPublic: config.shootingParamsPublicDefault,
  };
  const item = new UploadQueueItem(batch.nextItemId(), { ...settings, ...given }, tagIds);
  const tree = batch.tagTree.peek();
  if (tree && tagIds) item.tags.replace(tree, tagIds);
  return item;
}

/** Begins with the tag that the config names as the default type of work. */
export function newItem(batch: Batch, source: SourceFile): UploadQueueItem {
  const item = itemWithSettings(batch, { source, ...refusalOf(source, batch.rules.peek()) });
  const tree = batch.tagTree.peek();
  if (tree) chooseDefaultType(tree, item, batch.config.peek()?.defaultTypeName);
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
  batch: Batch,
  { name, picture, lighting }: IncomingImage,
  model?: UploadQueueItem,
): UploadQueueItem {
  const source = { name, size: picture.size, blob: picture };
  if (!model) {
    const item = newItem(batch, source);
    item.change({ lighting });
    return item;
  }
  const { watermark, trainingOptOut, shootingParamsPublic, isAiArtwork, draftEdited } = model.now;
  const taken = { watermark, trainingOptOut, shootingParamsPublic, isAiArtwork, draftEdited };
  return itemWithSettings(batch, { source, lighting, ...taken }, model.tags.ids.peek());
}
