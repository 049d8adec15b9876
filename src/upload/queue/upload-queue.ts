import { batch as atOnce, type ReadonlySignal } from '@preact/signals';
import type { PickedImage } from '../../platform/dependencies.ts';
import type { UploadApi } from '../upload-api.ts';
import { Batch } from './batch.ts';
import type { BatchTags } from './batch-tags.ts';
import type { LeftUpload } from './left-upload.ts';
import type { LeftUploads } from './left-uploads.ts';
import type { LightingDiagrams } from './lighting-diagrams.ts';
import { makeItem, newItem } from './new-items.ts';
import { keepPicked } from './picked-files.ts';
import { replaceImage, replaceWithPieces } from './replace-item.ts';
import { gateCode } from './upload-failures.ts';
import {
  type IncomingImage,
  isFinishedItem,
  isRefusedItem,
  isSubmittableItem,
  type SourceFile,
  type UploadItemFields,
  type UploadQueueItem,
  wasSubmitted,
} from './upload-item.ts';
import { UploadMessages } from './upload-messages.ts';
import type { UploadSession } from './upload-session.ts';
import { type UploadSurroundings, UploadWork } from './upload-work.ts';

/**
 * The pictures on their way to the service. It goes on while its page is closed: up to four files are stored as drafts
 * at a time, and one work after the other is published.
 */
export class UploadQueue {
  readonly api: UploadApi;
  readonly batch: Batch;
  readonly messages = new UploadMessages();
  readonly #surroundings: UploadSurroundings;
  #work: UploadWork;
  readonly #pickedIn = new WeakMap<SourceFile, UploadSession>();

  constructor(api: UploadApi, surroundings: UploadSurroundings) {
    this.api = api;
    this.batch = new Batch(surroundings.phone.random);
    this.#surroundings = surroundings;
    this.#work = this.#begin();
  }

  #begin(): UploadWork {
    const onLost = () => {
      const hadItems = this.items.peek().length > 0;
      this.resetAll();
      this.messages.tellElsewhere(hadItems);
    };
    const { api, batch, messages } = this;
    return new UploadWork({ ...this.#surroundings, api, batch, messages, onLost });
  }

  /** Stops all uploads and empties the queue, because another account or window takes over. */
  resetAll(): void {
    this.#work.session.end();
    atOnce(() => {
      this.batch.clear();
      this.messages.clear();
    });
    this.#work = this.#begin();
  }

  /** Stops saving choices. Unsaved ones stay marked in the journal; running uploads end by themselves. */
  dispose(): void {
    this.#work.saves.stop();
  }

  /** For the start of the app: follows works of an earlier run, unless another window does so. */
  followFormerUploads(): Promise<void> {
    return this.#work.left.settle({ takesOver: false });
  }

  get items(): ReadonlySignal<readonly UploadQueueItem[]> {
    return this.batch.items;
  }

  // These three are replaced when somebody signs in or out: don't store them.

  get tags(): BatchTags {
    return this.#work.tags;
  }

  get lighting(): LightingDiagrams {
    return this.#work.lighting;
  }

  get left(): LeftUploads {
    return this.#work.left;
  }

  /** Nothing goes out, and the uploads wait for the network to answer again. */
  get isStuck(): boolean {
    return this.#work.session.isStuck.value;
  }

  /**
   * Copies photos to where they stay readable. To be called straight after the picker has closed, before any
   * other wait: a phone may take them back. What it gives goes to `addPickedFiles`, or to `dropFiles`.
   */
  async keepFiles(files: readonly PickedImage[]): Promise<readonly PickedImage[]> {
    this.messages.tellElsewhere(false);
    const { journal, session } = this.#work;
    const kept: PickedImage[] = [];
    for (const file of files)
      kept.push(await keepPicked(journal, file, this.items.peek().length + kept.length));
    for (const file of kept) this.#pickedIn.set(file, session);
    return kept;
  }

  /**
   * Deletes the copies of photos that will not be added. If the page was closed by the end of the session
   * they stay, and are offered at the next sign-in.
   */
  dropFiles(files: readonly SourceFile[]): void {
    for (const file of files)
      if (file.keptId && !this.#pickedIn.get(file)?.isOver) this.#work.journal.forgetKept(file.keptId);
  }

  /** Photos that can't be uploaded come in too, as refused items. */
  addPickedFiles(files: readonly SourceFile[]): UploadQueueItem[] {
    const items = files.map((file) => newItem(this.batch, file));
    this.#work.insert(items);
    return items;
  }

  /** Frames that the phone can't read any more, for example because it is full, are left out. */
  async addVideoFrames(frames: readonly IncomingImage[]): Promise<UploadQueueItem[]> {
    const work = this.#work;
    const items: UploadQueueItem[] = [];
    for (const frame of frames) {
      const item = makeItem(this.batch, frame);
      // The frames are in memory only: without a readable copy they would be lost.
      const isReadable = await work.files.keepFile(item, frame.picture).then(
        () => true,
        () => false,
      );
      if (isReadable) items.push(item);
    }
    if (work !== this.#work) return [];
    work.lighting.collect(frames);
    work.insert(items);
    return items;
  }

  /** Resumes unfinished uploads. */
  addFromDrafts(pending: readonly LeftUpload[]): UploadQueueItem[] {
    const { automaticTags, left, saves } = this.#work;
    const items = left.takeUp(pending);
    this.#work.insert(items);
    for (const item of items) {
      if (!item.now.isDraftSaved) saves.schedule(item);
      if (!item.now.draftEdited) automaticTags.askFor(item);
    }
    void automaticTags.run();
    return items;
  }

  /** Each decision of the user about a picture goes through here, so that it is kept. */
  editItem(item: UploadQueueItem, fields: Partial<UploadItemFields>): void {
    this.#work.saves.edit(item, fields);
  }

  rotateItem(item: UploadQueueItem, delta: 90 | -90): void {
    const turned = (item.now.rotationDegrees + delta + 360) % 360;
    const rotationDegrees = turned > 180 ? turned - 360 : turned;
    this.editItem(item, { rotationDegrees, pose: undefined, handledGuesses: new Set() });
    void this.#work.automaticTags.fetch(item);
  }

  /** Asks the AI how to direct somebody into the picture's pose. Its reply is saved with the picture. */
  async analyzePose(item: UploadQueueItem, blob: Blob): Promise<void> {
    const { scope } = this.#work.session;
    const file = { name: item.now.source.name, blob };
    const pose = await this.api.analyzePose(file, [...item.tags.ids.peek()], scope);
    scope.signal.throwIfAborted();
    this.editItem(item, { pose });
  }

  /** The picture's own file, from the phone or the service. */
  readFile(item: UploadQueueItem): Promise<Blob> {
    return this.#work.files.readFile(item);
  }

  /** Makes the picture's small copy, unless it has one. `undefined` when the phone can't draw the picture. */
  thumbnailOf(item: UploadQueueItem): Promise<Blob | undefined> {
    return this.#work.files.thumbnailOf(item).catch(() => undefined);
  }

  /** The same for the large copy in `item.preview`. Only the pictures shown last keep theirs. */
  loadItemPreview(item: UploadQueueItem): Promise<Blob | undefined> {
    return this.#work.files.previewOf(item).catch(() => undefined);
  }

  /** Replaces the picture by its cut version. False when it may no longer change. */
  replaceItemImage(item: UploadQueueItem, picture: Blob, name: string): Promise<boolean> {
    return replaceImage(this.#work, item, picture, name);
  }

  /** Replaces the picture by its parts. Returns an empty list when it may no longer change. */
  replaceWithPieces(item: UploadQueueItem, pieces: readonly IncomingImage[]): Promise<UploadQueueItem[]> {
    return replaceWithPieces(this.#work, item, pieces);
  }

  /** Does nothing while the picture is being published. */
  removeItem(item: UploadQueueItem): void {
    const { stage } = item.now;
    if (stage !== 'uploading' && stage !== 'processing') this.#work.remove([item]);
  }

  /** Undoes an addition. Pictures that the user has already asked to publish stay. */
  removeItems(items: readonly UploadQueueItem[]): void {
    this.#work.remove(items.filter(({ now }) => !wasSubmitted(now)));
  }

  /** Accepted pictures leave the queue. One that the service can't store after all comes back. */
  clearFinished(): void {
    this.batch.remove(this.items.peek().filter(({ now }) => isFinishedItem(now)));
  }

  /** Publishes the picture, unless required tags are missing: returns the families to choose them from. */
  requestSubmit(item: UploadQueueItem): string[] {
    const missing = this.tags.missingRequiredTags(item);
    if (missing.length === 0) this.#submit([item]);
    return missing;
  }

  #submit(items: readonly UploadQueueItem[]): void {
    this.#work.followOtherPhones();
    for (const item of items) {
      const { stage } = item.now;
      item.change({ submitRequested: true, ...(stage === 'ready' && { stage: 'uploading' }) });
      if (stage === 'ready') item.setProgress(0);
      if (stage === 'failed') this.retryItem(item);
    }
    this.#work.run();
  }

  /** Returns how many were left out because required tags are missing. */
  requestSubmitAll(): number {
    const open = this.items.peek().filter(({ now }) => isSubmittableItem(now));
    const complete = open.filter((item) => this.tags.missingRequiredTags(item).length === 0);
    if (complete.length > 0) this.#submit(complete);
    return open.length - complete.length;
  }

  /** Returns missing families like `requestSubmit`: the user may have removed tags since the failure. */
  retryItem(item: UploadQueueItem): string[] {
    const { draftId, restageOnRetry, stage, submitRequested } = item.now;
    if (stage !== 'failed' || isRefusedItem(item.now)) return [];
    const restages = restageOnRetry || (!draftId && !submitRequested);
    const missing = restages ? [] : this.tags.missingRequiredTags(item);
    if (missing.length > 0) return missing;
    item.setProgress(0);
    item.change({
      errorMessage: '',
      errorCode: '',
      mayBePublished: false,
      stage: restages ? 'staging' : 'uploading',
      submitRequested: submitRequested || !restages,
    });
    this.#work.run();
    return [];
  }

  /**
   * Without a membership the service keeps no untouched files: unfinished pictures are published without
   * them.
   */
  retryWithoutOriginals(): void {
    this.messages.clearGateError();
    for (const item of this.items.peek()) {
      if (!item.now.originalArchive || isFinishedItem(item.now)) continue;
      this.editItem(item, { originalArchive: false });
      if (item.now.errorCode === gateCode) this.retryItem(item);
    }
  }

  /** For when the user has settled what `gateError` asked for. */
  retryGateFailures(): void {
    this.messages.clearGateError();
    for (const item of this.items.peek()) if (item.now.errorCode === gateCode) this.retryItem(item);
  }
}
