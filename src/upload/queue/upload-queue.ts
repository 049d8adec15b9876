import { batch, type ReadonlySignal, signal } from '@preact/signals';
import type { ArtworkApi } from '../../artwork/artwork-api.ts';
import type { TokenStore } from '../../net/token-store.ts';
import type { AppDependencies, PickedImage } from '../../platform/dependencies.ts';
import type { UploadApi } from '../upload-api.ts';
import type { DraftEntry } from '../upload-draft.ts';
import type { MakePreview } from './item-files.ts';
import * as itemTags from './item-tags.ts';
import { itemOfImage, newItem } from './new-items.ts';
import { keepPicked } from './picked-files.ts';
import { QueueState } from './queue-state.ts';
import { applyAskedSuggestion } from './tag-suggestion.ts';
import {
  type AutoTagSuggestion,
  type IncomingImage,
  isFinishedItem,
  isRefusedItem,
  isSubmittableItem,
  type LightingDiagram,
  type SourceFile,
  type UploadItemFields,
  type UploadQueueItem,
} from './upload-item.ts';
import { UploadWork } from './upload-work.ts';

export interface UploadSurroundings {
  readonly phone: Pick<AppDependencies, 'journal' | 'lifecycle' | 'network' | 'random'>;
  readonly tokens: Pick<TokenStore, 'epoch'>;
  /** The id of the account that is signed in; fails while nobody knows it. */
  account(): Promise<string>;
  readonly artworks: ArtworkApi;
  readonly makePreview: MakePreview;
}

const isReplaceable = ({ now: { stage, submitRequested } }: UploadQueueItem) =>
  !submitRequested && (stage === 'ready' || stage === 'failed');

/**
 * The pictures on their way to the service. It goes on while its page is closed: up to four files are stored as drafts
 * at a time, and one work after the other is published.
 */
export class UploadQueue extends QueueState {
  readonly #surroundings: UploadSurroundings;
  #work: UploadWork;
  readonly #isElsewhere = signal(false);
  /** Another window has taken the uploads over; `pendingDrafts` and `keepFiles` bring them back to this one. */
  readonly isElsewhere: ReadonlySignal<boolean> = this.#isElsewhere;
  readonly #lightingDiagrams = signal<readonly LightingDiagram[]>([]);
  /** The distinct ones that came with pictures of this batch. */
  readonly lightingDiagrams: ReadonlySignal<readonly LightingDiagram[]> = this.#lightingDiagrams;

  constructor(api: UploadApi, surroundings: UploadSurroundings) {
    super(api, surroundings.phone.random);
    this.#surroundings = surroundings;
    this.#work = this.#begin();
  }

  #begin(): UploadWork {
    return new UploadWork(this, this.#surroundings, () => {
      this.resetAll();
      this.#isElsewhere.value = true;
    });
  }

  /** Somebody signs in or out: all that goes on stops, and nothing of the batch stays. */
  resetAll(): void {
    this.#work.session.end();
    this.clear();
    this.#lightingDiagrams.value = [];
    this.#work = this.#begin();
  }

  /** At the start of the app: what was under way is followed to its end, unless another window does so. */
  followFormerUploads(): Promise<void> {
    return this.#work.unfinished.settle({ takesOver: false });
  }

  /**
   * Copies photos to where they stay readable. To be called straight after the picker has closed, before any
   * other wait: a phone may take them back. What it gives goes to `addPickedFiles`, or to `dropFiles`.
   */
  async keepFiles(files: readonly PickedImage[]): Promise<readonly PickedImage[]> {
    this.#isElsewhere.value = false;
    const { journal } = this.#work;
    const kept: PickedImage[] = [];
    for (const file of files)
      kept.push(await keepPicked(journal, file, this.items.peek().length + kept.length));
    return kept;
  }

  /** The copies of photos that will not be added. */
  dropFiles(files: readonly SourceFile[]): void {
    for (const { keptId } of files) if (keptId) this.#work.journal.forgetKept(keptId);
  }

  /** Photos that can't be uploaded come in too, as refused items. */
  addPickedFiles(files: readonly SourceFile[]): UploadQueueItem[] {
    return this.#insert(files.map((file) => newItem(this, file)));
  }

  addVideoFrames(frames: readonly IncomingImage[]): UploadQueueItem[] {
    this.addLightingDiagrams(frames);
    return this.#insert(frames.map((frame) => itemOfImage(this, frame)));
  }

  /** The parts of a picture, in its place. None when it may no longer change. */
  async replaceWithPieces(
    item: UploadQueueItem,
    pieces: readonly IncomingImage[],
  ): Promise<UploadQueueItem[]> {
    if (!this.holds(item) || !isReplaceable(item) || pieces.length === 0) return [];
    const { files, journal } = this.#work;
    const parts = pieces.map((piece) => itemOfImage(this, piece, item));
    for (const part of parts) {
      journal.follow(part, () => this.orderOf(part));
      await files.keepFile(part, part.now.source.blob!);
    }
    const isSafe = parts.every(({ now }) => now.source.isKept);
    if (!this.holds(item) || !isReplaceable(item)) {
      for (const part of parts) journal.forget(part);
      return [];
    }
    // Without a copy of every part the whole stays with the service, and is offered again.
    if (isSafe) parts[0]!.change({ replacedDraftId: item.now.draftId });
    journal.forget(item);
    this.addLightingDiagrams(pieces);
    return this.#insert(parts, item);
  }

  addLightingDiagrams(images: readonly IncomingImage[]): void {
    const known = this.#lightingDiagrams.peek();
    const added = images.flatMap(({ lighting }) => lighting ?? []);
    const isNew = (diagram: LightingDiagram) => known.every(({ picture }) => picture !== diagram.picture);
    this.#lightingDiagrams.value = [...known, ...added.filter(isNew)];
  }

  /** Of the drafts that the service lists, those that can be taken up again, and photos that never reached it. */
  pendingDrafts(listed: readonly DraftEntry[]): Promise<readonly DraftEntry[]> {
    this.#isElsewhere.value = false;
    return this.#work.unfinished.pending(listed);
  }

  /** The picture of one that `pendingDrafts` gave. */
  readPendingFile(pending: DraftEntry): Promise<Blob> {
    return this.#work.unfinished.readFile(pending);
  }

  /** Takes up what `pendingDrafts` gave. */
  addFromDrafts(pending: readonly DraftEntry[]): UploadQueueItem[] {
    const items = this.#insert(this.#work.unfinished.takeUp(pending));
    for (const item of items) {
      if (!item.now.isDraftSaved) this.scheduleDraftSync(item);
      if (!item.now.draftEdited) this.#work.automaticTags.askFor(item);
    }
    void this.#work.automaticTags.run();
    return items;
  }

  /** Throws away what `pendingDrafts` gave. */
  discardDrafts(pending: readonly DraftEntry[]): Promise<void> {
    return this.#work.unfinished.discard(pending);
  }

  /** At the end, or in the place of another one. */
  #insert(added: UploadQueueItem[], replaced?: UploadQueueItem): UploadQueueItem[] {
    const items = this.items.peek();
    const place = replaced ? items.indexOf(replaced) : items.length;
    this.setItems([...items.slice(0, place), ...added, ...items.slice(replaced ? place + 1 : place)]);
    for (const item of added) this.#work.journal.follow(item, () => this.orderOf(item));
    if (replaced) this.#saveOrderFrom(place + added.length);
    this.#work.run();
    return added;
  }

  /** The service keeps the order of the drafts too. */
  #saveOrderFrom(place: number): void {
    for (const item of this.items.peek().slice(place)) this.scheduleDraftSync(item);
  }

  /** Not while it is being published. */
  removeItem(item: UploadQueueItem): void {
    const { stage } = item.now;
    if (stage !== 'uploading' && stage !== 'processing') this.#remove([item]);
  }

  /** An addition is taken back. What the user has asked to be published by then stays. */
  removeItems(items: readonly UploadQueueItem[]): void {
    this.#remove(items.filter(({ now }) => !now.submitRequested));
  }

  #remove(removed: readonly UploadQueueItem[]): void {
    const items = this.items.peek();
    const first = items.findIndex((item) => removed.includes(item));
    if (first < 0) return;
    this.setItems(items.filter((item) => !removed.includes(item)));
    const { drafts, journal } = this.#work;
    for (const item of removed) {
      journal.forget(item);
      const { draftId, replacedDraftId, stage } = item.now;
      for (const id of [draftId, replacedDraftId]) if (id && stage !== 'done') void drafts.remove(id);
    }
    this.#saveOrderFrom(first);
  }

  /** The accepted ones go; one whose storing still fails comes back. */
  clearFinished(): void {
    this.setItems(this.items.peek().filter(({ now }) => !isFinishedItem(now)));
  }

  /** Each decision of the user about a picture goes through here, so that it is kept. */
  editItem(item: UploadQueueItem, fields: Partial<UploadItemFields>): void {
    item.change(fields);
    this.scheduleDraftSync(item);
  }

  scheduleDraftSync(item: UploadQueueItem): void {
    this.#work.saves.schedule(item);
  }

  toggleItemTag(item: UploadQueueItem, tagId: number): void {
    batch(() => itemTags.toggleItemTag(this, item, tagId));
  }

  /** False when there is nothing to copy from. */
  copyTagsFromPrevious(item: UploadQueueItem): boolean {
    return batch(() => itemTags.copyTagsFromPrevious(this, item));
  }

  /** To all pictures behind `from`, the last one before those that are new. */
  carryOverSceneAndRoleTags(from: UploadQueueItem): void {
    batch(() => itemTags.carryOverSceneAndRoleTags(this, from));
  }

  confirmGuesses(item: UploadQueueItem): void {
    const { handledGuesses, tagSuggestion } = item.now;
    this.editItem(item, { handledGuesses: new Set([...handledGuesses, ...tagSuggestion.guesses.values()]) });
  }

  /** Tags that the user has asked for anew: they replace the chosen ones. */
  applyLocalModelTags(item: UploadQueueItem, suggestion: AutoTagSuggestion): void {
    batch(() => applyAskedSuggestion(item, suggestion, this.tagTree.peek()));
    this.scheduleDraftSync(item);
  }

  rotateItem(item: UploadQueueItem, delta: 90 | -90): void {
    const turned = (item.now.rotationDegrees + delta + 360) % 360;
    const rotationDegrees = turned > 180 ? turned - 360 : turned;
    this.editItem(item, { rotationDegrees, pose: undefined, handledGuesses: new Set() });
    void this.#work.automaticTags.fetch(item);
  }

  /** False when the picture may no longer change: its new version is dropped then. Fails when that can't be read. */
  async replaceItemImage(item: UploadQueueItem, picture: Blob, name: string): Promise<boolean> {
    const { files, journal } = this.#work;
    if (!isReplaceable(item)) return false;
    await files.readLighting(item).catch(() => {});
    const blob = await journal.keepFile(item.keptId, picture);
    if (!isReplaceable(item) || !this.holds(item)) return false;
    const { draftId, replacedDraftId } = item.now;
    batch(() => {
      item.setThumbnail(undefined);
      item.setPreview(undefined);
      item.setProgress(0);
      item.change({
        source: { name, size: picture.size, blob, isKept: blob !== picture },
        draftId: undefined,
        // The former version stays with the service until it has this one.
        replacedDraftId: draftId ?? replacedDraftId,
        draftsBefore: undefined,
        lightingOnDraft: false,
        stage: 'staging',
        restageOnRetry: false,
        errorMessage: '',
        errorCode: '',
        ...this.newKey(),
      });
    });
    this.#work.run();
    return true;
  }

  /** The picture's own file, from the phone or the service. */
  readFile(item: UploadQueueItem): Promise<Blob> {
    return this.#work.files.readFile(item);
  }

  /** Makes its small copy, unless there is one; it stands in the item then. Nothing when the phone can't draw it. */
  thumbnailOf(item: UploadQueueItem): Promise<Blob | undefined> {
    return this.#work.files.thumbnailOf(item).catch(() => undefined);
  }

  /** The same for the large copy; only the pictures that were shown last keep theirs. */
  loadItemPreview(item: UploadQueueItem): Promise<Blob | undefined> {
    return this.#work.files.previewOf(item).catch(() => undefined);
  }

  /** The families that still have to be chosen from; with none missing, it is published. */
  requestSubmit(item: UploadQueueItem): string[] {
    const missing = this.missingRequiredTags(item);
    if (missing.length > 0) return missing;
    const { stage } = item.now;
    item.change({ submitRequested: true, ...(stage === 'ready' && { stage: 'uploading' }) });
    if (stage === 'ready') item.setProgress(0);
    if (stage === 'failed') this.retryItem(item);
    this.#work.run();
    return [];
  }

  /** How many were left out because required tags are missing. */
  requestSubmitAll(): number {
    const open = this.items.peek().filter(({ now }) => isSubmittableItem(now));
    return open.filter((item) => this.requestSubmit(item).length > 0).length;
  }

  retryItem(item: UploadQueueItem): void {
    const { draftId, restageOnRetry, stage, submitRequested } = item.now;
    if (stage !== 'failed' || isRefusedItem(item.now)) return;
    const restages = restageOnRetry || (!draftId && !submitRequested);
    item.setProgress(0);
    item.change({ errorMessage: '', errorCode: '', stage: restages ? 'staging' : 'uploading' });
    this.#work.run();
  }

  /** The user has done what the refusal asked for. */
  retryGateFailures(): void {
    this.clearGateError();
    for (const item of this.items.peek()) if (item.now.errorCode === 'gate') this.retryItem(item);
  }
}
