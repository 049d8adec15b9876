import { type ReadonlySignal, signal } from '@preact/signals';
import { TagSelection } from '../../artwork/tags/tag-selection.ts';
import type { ImagePlace } from '../../images/image-place.ts';
import type { JsonObject } from '../../net/api-error.ts';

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
  /** Absent while only the service has it, as the file of a draft. */
  readonly blob?: Blob;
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

/** What is known of a picture besides its tags. Replaced as a whole: views follow it. */
export interface UploadItemFields {
  readonly source: SourceFile;
  readonly draftId: string | undefined;
  readonly stage: UploadStage;
  readonly errorMessage: string;
  /** The service's code, or "gate", "unsupported_type", "too_large", "processing_failed", "file_unreadable". */
  readonly errorCode: string;
  /** A retry has to store the file again. */
  readonly restageOnRetry: boolean;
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
  readonly place: ImagePlace | undefined;
  readonly placeAutoSet: boolean;
  readonly placeSuggestions: readonly PlaceSuggestion[];
  readonly lighting: LightingDiagram | undefined;
  readonly lightingOnDraft: boolean;

  /** Under this key the service publishes at most one work. */
  readonly idempotencyKey: string;
  readonly sendAttempts: number;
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
  readonly tags = new TagSelection();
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

  constructor(id: string, given: NewUploadItem) {
    this.id = id;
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
  place: undefined,
  placeAutoSet: false,
  placeSuggestions: [],
  lighting: undefined,
  lightingOnDraft: false,
  sendAttempts: 0,
  imageIds: [],
  reviewPending: false,
  reviewMessage: '',
};

const refusedCodes = ['unsupported_type', 'too_large'];

/** Refused by its kind or size: no retry would help. */
export const isRefusedItem = ({ errorCode }: UploadItemFields) => refusedCodes.includes(errorCode);
export const isFinishedItem = ({ stage }: UploadItemFields) => stage === 'done' || stage === 'processing';
export const isItemInFlight = ({ stage }: UploadItemFields) =>
  stage === 'staging' || stage === 'uploading' || stage === 'processing';
export const isSubmittableItem = ({ stage, submitRequested }: UploadItemFields) =>
  !submitRequested && (stage === 'ready' || stage === 'staging');
export const isOpenItem = ({ stage, submitRequested }: UploadItemFields) =>
  !submitRequested && stage !== 'done';
