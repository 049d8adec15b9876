import { type ReadonlySignal, signal } from '@preact/signals';
import type { ImagePlace } from '../../artwork/places/image-place.ts';
import { TagSelection } from '../../artwork/tags/tag-selection.ts';
import type { JsonObject } from '../../values/json.ts';
import type { DraftChoices } from '../upload-draft.ts';
import { failureOf } from './upload-failures.ts';

/**
 * `staging`: its file goes, or waits to go, to the service as a draft. `ready`: it waits for the user.
 * `uploading`: it is being published, or waits for its turn. `processing`: the service stores it.
 */
export type UploadStage = 'staging' | 'ready' | 'uploading' | 'processing' | 'done' | 'failed';

/** A picture's file. */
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
  /** The phone doesn't give it out. */
  readonly isUnreadable?: boolean;
}

/** A picture that one of the tools has made, to become an item. */
export interface IncomingImage {
  readonly name: string;
  readonly picture: Blob;
  readonly lighting?: LightingDiagram;
}

/** A place offered for a picture. */
export interface PlaceSuggestion extends ImagePlace {
  /** Nobody has proposed it yet: it has to be before it can be chosen. */
  readonly isNew: boolean;
  /** Found for another picture of the same batch. */
  readonly isOfBatch: boolean;
  readonly raw: JsonObject;
}

/** Tags that the service recognised, by the root of their family. */
export interface AutoTagSuggestion {
  readonly automatic: ReadonlyMap<number, number>;
  readonly guesses: ReadonlyMap<number, number>;
  readonly multi: ReadonlyMap<number, readonly number[]>;
}

const noSuggestion: AutoTagSuggestion = { automatic: new Map(), guesses: new Map(), multi: new Map() };

/** What was said of a work when it was published: the user may have changed it since. */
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

/** What is known of a picture besides its tags. Replaced as a whole: views follow it. */
export interface UploadItemFields {
  readonly source: SourceFile;
  readonly draftId: string | undefined;
  /** The drafts that the service had before this file first went out: a new one may be the answer that got lost. */
  readonly draftsBefore: readonly string[] | undefined;
  /** Has the picture as it was before it was cut, or can't be read any more; it goes when the next one is stored. */
  readonly replacedDraftId: string | undefined;
  /** Of the picture before it was cut: what another phone has made of it since is still to be asked. */
  readonly uncutDraft: UncutDraft | undefined;
  /** The service knows all that the user has decided about the draft. */
  readonly isDraftSaved: boolean;
  /** What the service last had of that, as far as it is known here: another phone may have changed it since. */
  readonly savedChoices: DraftChoices | undefined;
  /** Sent since without an answer: the service may have any of these. */
  readonly unansweredChoices: readonly DraftChoices[];
  /** Its draft went without our doing: it may have become a work on another phone. */
  readonly mayBePublished: boolean;
  readonly stage: UploadStage;
  readonly errorMessage: string;
  /** What it means, `failureOf` tells. */
  readonly errorCode: string;
  /** A retry has to store the file again. */
  readonly restageOnRetry: boolean;
  /** It stays as it is. */
  readonly submitRequested: boolean;
  /** The direct way to the storage failed: the file takes the usual one. */
  readonly usingBackupRoute: boolean;

  readonly tagSuggestion: AutoTagSuggestion;
  /** Guesses that the user has agreed to. */
  readonly handledGuesses: ReadonlySet<number>;
  /** The user has changed the tags: automatic ones no longer touch them. */
  readonly draftEdited: boolean;
  /** Roots below which the user chose here. */
  readonly rootsSetByHand: ReadonlySet<number>;
  /** Taken over from an earlier picture, by root. */
  readonly carriedTags: ReadonlyMap<number, readonly number[]>;

  readonly isAiArtwork: boolean;
  /** The file says so itself. */
  readonly aiLabelDetected: boolean;
  readonly aiFlagSetByHand: boolean;
  readonly watermark: boolean;
  readonly trainingOptOut: boolean;
  readonly originalArchive: boolean;
  readonly shootingParamsPublic: boolean;
  /** From the upright photo; above -180, at most 180. */
  readonly rotationDegrees: number;
  readonly pose: JsonObject | undefined;
  /** The service has a pose with the draft, be it a former one. */
  readonly poseOnDraft: boolean;
  readonly place: ImagePlace | undefined;
  readonly placeAutoSet: boolean;
  /** Or removed by hand: the photo's own place no longer counts. */
  readonly placeSetByHand: boolean;
  readonly placeSuggestions: readonly PlaceSuggestion[];
  readonly lighting: LightingDiagram | undefined;
  readonly lightingOnDraft: boolean;

  /** Under this key the service publishes at most one work. */
  readonly idempotencyKey: string;
  readonly sendAttempts: number;
  /** Each time with what; the work may have come of any of them. */
  readonly sent: readonly SentWork[];
  readonly imageIds: readonly string[];
  readonly reviewPending: boolean;
  readonly reviewMessage: string;
}

export interface LightingDiagram {
  readonly picture: Blob;
  readonly fileName: string;
}

/** What each new picture is given. */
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
  /** Of the step under way, from 0 to 1. It changes many times a second, so it stands apart. */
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
  draftsBefore: undefined,
  replacedDraftId: undefined,
  uncutDraft: undefined,
  isDraftSaved: true,
  savedChoices: undefined,
  unansweredChoices: [],
  mayBePublished: false,
  stage: 'staging',
  errorMessage: '',
  errorCode: '',
  restageOnRetry: false,
  submitRequested: false,
  usingBackupRoute: false,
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

/** What was saved with the former draft has to be saved with the next one. */
export const withoutDraft = {
  draftId: undefined,
  uncutDraft: undefined,
  isDraftSaved: false,
  savedChoices: undefined,
  unansweredChoices: [],
  lightingOnDraft: false,
  poseOnDraft: false,
} as const;

/** The draft in which other phones describe the picture. */
export const describedDraftId = ({ draftId, uncutDraft }: UploadItemFields) => draftId ?? uncutDraft?.id;

/** It has to be stored anew. What the service still has of it stays there until it has the next draft. */
export const withNextDraft = ({ draftId, replacedDraftId }: Partial<UploadItemFields>) => ({
  ...withoutDraft,
  replacedDraftId: draftId ?? replacedDraftId,
});

/** No retry would help: the service takes no such files, or a part of this one is missing. */
export const isRefusedItem = (now: UploadItemFields) => failureOf(now.errorCode).isFinal?.(now) === true;
export const isFinishedItem = ({ stage }: UploadItemFields) => stage === 'done' || stage === 'processing';
export const isItemInFlight = ({ stage }: UploadItemFields) =>
  stage === 'staging' || stage === 'uploading' || stage === 'processing';
/** The user has asked for it to be published, be it that the service refused it. */
export const wasSubmitted = ({ submitRequested, sendAttempts }: UploadItemFields) =>
  submitRequested || sendAttempts > 0;
export const isSubmittableItem = ({ stage, submitRequested }: UploadItemFields) =>
  !submitRequested && (stage === 'ready' || stage === 'staging');
export const isOpenItem = ({ stage, submitRequested }: UploadItemFields) =>
  !submitRequested && stage !== 'done';
