import { type ReadonlySignal, signal } from '@preact/signals';
import type { ImagePlace } from '../../artwork/places/image-place.ts';
import { TagSelection } from '../../artwork/tags/tag-selection.ts';
import type { JsonObject } from '../../values/json.ts';
import type { PlaceSuggestion } from '../upload-draft.ts';
import { failureOf } from './upload-failures.ts';

/**
 * `staging`: its file goes, or waits to go, to the service as a draft. `ready`: it waits for the user.
 * `uploading`: it is being published, or waits for its turn. `processing`: the service stores it.
 */
export type UploadStage = 'staging' | 'ready' | 'uploading' | 'processing' | 'done' | 'failed';

export interface SourceFile {
  readonly name: string;
  /** Absent when the length is not known. */
  readonly size?: number;
  /** Absent while only the service has it, as the file of a draft: `UploadQueue.readFile` gives it always. */
  readonly blob?: Blob;
  /** Its name in the journal. */
  readonly keptId?: string;
  /** The journal has a copy, which outlives the app. */
  readonly isKept?: boolean;
  /** The ending that belongs to its content; empty when the content is no picture. */
  readonly trueSuffix?: string;
  /** The phone refuses to read the file. */
  readonly isUnreadable?: boolean;
}

/** A picture that one of the tools has made, to become an item. */
export interface IncomingImage {
  readonly name: string;
  readonly picture: Blob;
  readonly lighting?: LightingDiagram;
}

/** Tags that the service recognised, by the root of their family. */
export interface AutoTagSuggestion {
  readonly automatic: ReadonlyMap<number, number>;
  readonly guesses: ReadonlyMap<number, number>;
  readonly multi: ReadonlyMap<number, readonly number[]>;
}

const noSuggestion: AutoTagSuggestion = { automatic: new Map(), guesses: new Map(), multi: new Map() };

/** The choices that a work was sent with. The user may have changed them since. */
export interface SentWork {
  readonly tagIds: readonly number[];
  readonly isAiArtwork: boolean;
  readonly watermark: boolean;
  readonly shootingParamsPublic: boolean;
  readonly placeId: number | undefined;
  readonly rotationDegrees: number;
}

interface UncutDraft {
  readonly id: string;
  /** It was a collage, and this is one of its parts. */
  readonly isCollage: boolean;
}

/** What is known of a picture besides its tags. Replaced as a whole, so that views notice each change. */
export interface UploadItemFields {
  readonly source: SourceFile;
  readonly draftId: string | undefined;
  /** The former draft, with the uncut picture or an unreadable file. Deleted once the next one is stored. */
  readonly replacedDraftId: string | undefined;
  /** The draft of the uncut picture, as long as changes by another phone may be found there. */
  readonly uncutDraft: UncutDraft | undefined;
  /** The service knows all that the user has decided about the draft. */
  readonly isDraftSaved: boolean;
  /** The draft is gone, and not because of this phone: another one may have published it. */
  readonly mayBePublished: boolean;
  readonly stage: UploadStage;
  readonly errorMessage: string;
  /** `failureOf` says what it means. */
  readonly errorCode: string;
  /** A retry has to store the file again. */
  readonly restageOnRetry: boolean;
  /** The user has asked for it to be published: it can't be edited any more. */
  readonly submitRequested: boolean;
  /** The direct upload to the storage failed: the file is sent to the service itself. */
  readonly usingBackupRoute: boolean;
  /** It was added, and has not been compared with earlier works yet. */
  readonly awaitsComparing: boolean;

  readonly tagSuggestion: AutoTagSuggestion;
  /** Guesses that the user has agreed to. */
  readonly handledGuesses: ReadonlySet<number>;
  /** The user has changed the tags: automatic ones no longer touch them. */
  readonly draftEdited: boolean;
  /** Roots of the families from which the user has chosen tags on this picture. */
  readonly rootsSetByHand: ReadonlySet<number>;
  /** Tags taken over from an earlier picture, by the root of their family. */
  readonly carriedTags: ReadonlyMap<number, readonly number[]>;

  readonly isAiArtwork: boolean;
  /** The file is labelled as made by AI, or the service has recognised it. */
  readonly aiLabelDetected: boolean;
  readonly aiFlagSetByHand: boolean;
  readonly watermark: boolean;
  readonly trainingOptOut: boolean;
  readonly originalArchive: boolean;
  readonly shootingParamsPublic: boolean;
  /** From the upright photo; above -180, at most 180. */
  readonly rotationDegrees: number;
  readonly pose: JsonObject | undefined;
  /** The service has a pose in the draft, maybe an outdated one. */
  readonly poseOnDraft: boolean;
  readonly place: ImagePlace | undefined;
  readonly placeAutoSet: boolean;
  /** The user has chosen or removed the place: the one found in the photo no longer counts. */
  readonly placeSetByHand: boolean;
  readonly placeSuggestions: readonly PlaceSuggestion[];
  readonly lighting: LightingDiagram | undefined;
  readonly lightingOnDraft: boolean;

  /** Under this key the service publishes at most one work. */
  readonly idempotencyKey: string;
  readonly sendAttempts: number;
  /** The choices of each try; the work may have come from any of them. */
  readonly sent: readonly SentWork[];
  readonly imageIds: readonly string[];
  readonly reviewPending: boolean;
  readonly reviewMessage: string;
}

export interface LightingDiagram {
  readonly picture: Blob;
  readonly fileName: string;
}

export type NewUploadItem = Pick<UploadItemFields, 'source' | 'idempotencyKey'> & Partial<UploadItemFields>;

/** One picture of the batch. */
export class UploadQueueItem {
  readonly id: string;
  /** Its name in the journal, which outlives the app. */
  readonly keptId: string;
  readonly tags: TagSelection;
  readonly #fields;
  readonly fields: ReadonlySignal<UploadItemFields>;
  readonly #progress = signal(0);
  /** The progress of the current step, from 0 to 1. Not in `fields`, as it changes many times a second. */
  readonly progress: ReadonlySignal<number> = this.#progress;
  readonly #thumbnail = signal<Blob | undefined>(undefined);
  /** At most 200 px along the longer side. */
  readonly thumbnail: ReadonlySignal<Blob | undefined> = this.#thumbnail;
  readonly #preview = signal<Blob | undefined>(undefined);
  /** At most 1,440 px; only the pictures looked at last hold one. */
  readonly preview: ReadonlySignal<Blob | undefined> = this.#preview;

  constructor(id: string, given: NewUploadItem, tagIds: Iterable<number> = []) {
    this.id = id;
    this.keptId = given.source.keptId ?? crypto.randomUUID();
    this.tags = new TagSelection(tagIds);
    this.#fields = signal<UploadItemFields>({ ...freshFields, ...given });
    this.fields = this.#fields;
  }

  get now(): UploadItemFields {
    return this.#fields.value;
  }

  change(fields: Partial<UploadItemFields>): void {
    this.#fields.value = { ...this.#fields.peek(), ...fields };
  }

  setProgress(share: number): void {
    this.#progress.value = share;
  }

  setThumbnail(picture: Blob | undefined): void {
    this.#thumbnail.value = picture;
  }

  setPreview(picture: Blob | undefined): void {
    this.#preview.value = picture;
  }
}

const freshFields: Omit<UploadItemFields, 'source' | 'idempotencyKey'> = {
  draftId: undefined,
  replacedDraftId: undefined,
  uncutDraft: undefined,
  isDraftSaved: true,
  mayBePublished: false,
  stage: 'staging',
  errorMessage: '',
  errorCode: '',
  restageOnRetry: false,
  submitRequested: false,
  usingBackupRoute: false,
  awaitsComparing: false,
  tagSuggestion: noSuggestion,
  handledGuesses: new Set(),
  draftEdited: false,
  rootsSetByHand: new Set(),
  carriedTags: new Map(),
  isAiArtwork: false,
  aiLabelDetected: false,
  aiFlagSetByHand: false,
  watermark: true,
  trainingOptOut: false,
  originalArchive: false,
  shootingParamsPublic: true,
  rotationDegrees: 0,
  pose: undefined,
  poseOnDraft: false,
  place: undefined,
  placeAutoSet: false,
  placeSetByHand: false,
  placeSuggestions: [],
  lighting: undefined,
  lightingOnDraft: false,
  sendAttempts: 0,
  sent: [],
  imageIds: [],
  reviewPending: false,
  reviewMessage: '',
};

/** Whether it is given the place that the service finds in the photo. */
export const takesPhotoPlace = ({ place, placeSetByHand }: Partial<UploadItemFields>) =>
  place?.placeId === undefined && !placeSetByHand;

/** For a new draft: what was saved in the former one has to be saved again. */
export const withoutDraft = {
  draftId: undefined,
  uncutDraft: undefined,
  isDraftSaved: false,
  lightingOnDraft: false,
  poseOnDraft: false,
} as const;

/** The draft that other phones see and edit: until a cut picture is stored, that of the uncut one. */
export const describedDraftId = ({ draftId, uncutDraft }: UploadItemFields) => draftId ?? uncutDraft?.id;

/** For a picture that has to be uploaded again. Its former draft stays until the next one is stored. */
export const withNextDraft = ({ draftId, replacedDraftId }: Partial<UploadItemFields>) => ({
  ...withoutDraft,
  replacedDraftId: draftId ?? replacedDraftId,
});

/** No retry would help: the service takes no such files, or a part of this one is missing. */
export const isRefusedItem = (now: UploadItemFields) => failureOf(now.errorCode).isFinal?.(now) === true;
export const isFinishedItem = ({ stage }: UploadItemFields) => stage === 'done' || stage === 'processing';
export const isItemInFlight = ({ stage }: UploadItemFields) =>
  stage === 'staging' || stage === 'uploading' || stage === 'processing';
/** The user has asked for it to be published, even if the service has refused it since. */
export const wasSubmitted = ({ submitRequested, sendAttempts }: UploadItemFields) =>
  submitRequested || sendAttempts > 0;
export const isSubmittableItem = ({ stage, submitRequested }: UploadItemFields) =>
  !submitRequested && (stage === 'ready' || stage === 'staging');
export const isOpenItem = ({ stage, submitRequested }: UploadItemFields) =>
  !submitRequested && stage !== 'done';
