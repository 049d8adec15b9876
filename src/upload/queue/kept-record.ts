import type { LightingDiagram, UploadItemFields, UploadQueueItem } from './upload-item.ts';

/** Left out of the journal: these begin anew, follow the account's settings, or are stored apart. */
type Passing =
  | 'source'
  | 'lighting'
  | 'errorMessage'
  | 'errorCode'
  | 'restageOnRetry'
  | 'submitRequested'
  | 'trainingOptOut'
  | 'usingBackupRoute'
  | 'awaitsComparing'
  | 'poseOnDraft';

/**
 * The fields of a picture that the journal stores, and their names there. Unfinished uploads outlive an
 * update of the app: whoever renames a field leaves its stored name as it is.
 */
const storedNames: Readonly<Record<Exclude<keyof UploadItemFields, Passing>, string>> = {
  draftId: 'draftId',
  replacedDraftId: 'replacedDraftId',
  uncutDraft: 'uncutDraft',
  isDraftSaved: 'isDraftSaved',
  mayBePublished: 'mayBePublished',
  stage: 'stage',
  tagSuggestion: 'tagSuggestion',
  handledGuesses: 'handledGuesses',
  draftEdited: 'draftEdited',
  rootsSetByHand: 'rootsSetByHand',
  carriedTags: 'carriedTags',
  isAiArtwork: 'isAiArtwork',
  aiLabelDetected: 'aiLabelDetected',
  aiFlagSetByHand: 'aiFlagSetByHand',
  watermark: 'watermark',
  originalArchive: 'originalArchive',
  shootingParamsPublic: 'shootingParamsPublic',
  rotationDegrees: 'rotationDegrees',
  pose: 'pose',
  place: 'place',
  placeAutoSet: 'placeAutoSet',
  placeSetByHand: 'placeSetByHand',
  placeSuggestions: 'placeSuggestions',
  lightingOnDraft: 'lightingOnDraft',
  idempotencyKey: 'idempotencyKey',
  sendAttempts: 'sendAttempts',
  sent: 'sent',
  imageIds: 'imageIds',
  reviewPending: 'reviewPending',
  reviewMessage: 'reviewMessage',
};
const storedFields = Object.entries(storedNames) as [keyof typeof storedNames, string][];

/** What the journal has of a picture besides its file. `fields` is empty for one that was just picked. */
export interface StoredRecord {
  readonly order: number;
  readonly name: string;
  readonly size: number | undefined;
  readonly tagIds?: readonly number[];
  /** By their names in `storedNames`. */
  readonly fields: Readonly<Record<string, unknown>>;
}

/** A picture of an earlier run. */
export interface KeptUpload extends StoredRecord {
  readonly id: string;
  readonly fields: Partial<UploadItemFields>;
  readonly file: Blob | undefined;
  readonly lighting: LightingDiagram | undefined;
}

/** A file that was sent as a draft without a reply so far. */
export interface SentFile {
  /** The `idempotencyKey` of its picture, which gets another one when it is cut. */
  readonly pictureKey: string;
  readonly name: string;
  readonly size: number;
  /** These drafts can't have come of it. `undefined` when the service refused to list them. */
  readonly draftsBefore: readonly string[] | undefined;
  readonly sentAt: number;
}

export interface KeptWork {
  readonly uploads: readonly KeptUpload[];
  /** Drafts that the service may still have although they were removed here. */
  readonly deletions: readonly string[];
  readonly sentFiles: ReadonlyMap<string, SentFile>;
}

const toStored = (fields: Partial<UploadItemFields>) =>
  Object.fromEntries(
    storedFields.filter(([field]) => field in fields).map(([field, name]) => [name, fields[field]]),
  );

export const storedRecord = ({ order, name, size, tagIds, fields }: KeptUpload): StoredRecord => ({
  order,
  name,
  size,
  tagIds,
  fields: toStored(fields),
});

/** Reads signals: an effect that calls it runs again after each change. */
export function recordOf({ fields, tags }: UploadQueueItem, order: number): StoredRecord {
  const now = fields.value;
  const { name, size } = now.source;
  return { order, name, size, tagIds: [...tags.ids.value], fields: toStored(now) };
}

const idOf = (key: string) => key.slice(key.indexOf('/') + 1);

/** Entries without a picture: the app may have been closed between a deletion and a last write. */
export const strayKeys = (entries: ReadonlyMap<string, unknown>): readonly string[] =>
  [...entries.keys()].filter((key) => !/^(delete|sent)\//.test(key) && !entries.has(`item/${idOf(key)}`));

export function readKept(entries: ReadonlyMap<string, unknown>): KeptWork {
  const uploads: KeptUpload[] = [];
  const deletions: string[] = [];
  const sentFiles = new Map<string, SentFile>();
  for (const [key, value] of entries) {
    const id = idOf(key);
    if (key.startsWith('delete/')) deletions.push(id);
    if (key.startsWith('sent/')) sentFiles.set(id, value as SentFile);
    if (!key.startsWith('item/')) continue;
    const { fields: stored, ...record } = value as StoredRecord;
    const known = storedFields.filter(([, name]) => name in stored);
    const fields: Partial<UploadItemFields> = Object.fromEntries(
      known.map(([field, name]) => [field, stored[name]]),
    );
    const file = entries.get(`file/${id}`) as Blob | undefined;
    const lighting = entries.get(`lighting/${id}`) as LightingDiagram | undefined;
    // The app was closed between writing a cut file and its record: the draft still has the uncut picture.
    const isAhead = file && fields.draftId && record.size !== file.size;
    uploads.push({ ...record, id, fields, file: isAhead ? undefined : file, lighting });
  }
  return { uploads: uploads.sort((a, b) => a.order - b.order), deletions, sentFiles };
}
