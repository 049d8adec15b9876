import { batch, computed, effect, type ReadonlySignal, signal } from '@preact/signals';
import type { ApiError } from '../../net/api-error.ts';
import type { PickedImage } from '../../platform/dependencies.ts';
import type { TagTree } from '../../state/tag-catalogue.ts';
import type { UploadApi } from '../upload-api.ts';
import { UploadConfig } from '../upload-config.ts';
import type { DraftEntry } from '../upload-draft.ts';
import { ItemPictures } from './item-pictures.ts';
import { ItemSteps } from './item-steps.ts';
import * as itemTags from './item-tags.ts';
import { newItem, newItemOfDraft, refusalOf } from './new-items.ts';
import {
  isFinishedItem,
  isItemInFlight,
  isRefusedItem,
  isSubmittableItem,
  type UploadItemFields,
  type UploadQueueItem,
} from './upload-item.ts';

const lanes = 4;
const gateCodes = [
  'phone_verification_required',
  'consent_required',
  'profile_required',
  'account_deletion_pending',
  'account_restricted',
  'membership_required',
  'captcha_required',
];
const keyCharacters = 'abcdefghijklmnopqrstuvwxyz0123456789';

/**
 * The pictures on their way to the service, in the order in which they are shown. It goes on while its page is
 * closed: up to four files are stored as drafts at a time, and one work after the other is published.
 */
export class UploadQueue {
  readonly api: UploadApi;
  readonly #random: () => number;
  readonly #steps: ItemSteps;
  readonly pictures = new ItemPictures(this);
  readonly #items = signal<readonly UploadQueueItem[]>([]);
  readonly items: ReadonlySignal<readonly UploadQueueItem[]> = this.#items;
  readonly #config = signal<UploadConfig | undefined>(undefined);
  readonly config: ReadonlySignal<UploadConfig | undefined> = this.#config;
  readonly #tagTree = signal<TagTree | undefined>(undefined);
  readonly tagTree: ReadonlySignal<TagTree | undefined> = this.#tagTree;
  readonly #toolsOn = signal(false);
  readonly toolsOn: ReadonlySignal<boolean> = this.#toolsOn;
  readonly #gateError = signal<ApiError | undefined>(undefined);
  /** The last refusal that asks something of the account first. Each new one is a new object. */
  readonly gateError: ReadonlySignal<ApiError | undefined> = this.#gateError;
  readonly #notice = signal('');
  /** To be said once. */
  readonly notice: ReadonlySignal<string> = this.#notice;
  readonly notDoneCount = computed(() => this.items.value.filter(({ now }) => now.stage !== 'done').length);
  readonly hasActiveItems = computed(() => this.items.value.some(({ now }) => isItemInFlight(now)));
  readonly #staging = new Set<UploadQueueItem>();
  #submitting: UploadQueueItem | undefined;
  #idCounter = 0;

  constructor(api: UploadApi, random: () => number) {
    this.api = api;
    this.#random = random;
    this.#steps = new ItemSteps(this);
  }

  /** How new pictures are to be treated. `toolsOn`: the service keeps what is decided about its drafts. */
  prepare(config: UploadConfig, tagTree: TagTree, toolsOn = false): void {
    batch(() => {
      this.#config.value = config;
      this.#tagTree.value = tagTree;
      this.#toolsOn.value = toolsOn;
    });
  }

  /** The tags after a new one has joined them. */
  setTagTree(tagTree: TagTree): void {
    this.#tagTree.value = tagTree;
  }

  holds(item: UploadQueueItem): boolean {
    return this.#items.peek().includes(item);
  }

  nextItemId(): string {
    return `u${++this.#idCounter}`;
  }

  newIdempotencyKey(): string {
    const letter = () => keyCharacters[Math.floor(this.#random() * keyCharacters.length)];
    return `app-${Array.from({ length: 32 }, letter).join('')}`;
  }

  /**
   * Copies photos to where they stay readable. To be called straight after the picker has closed, before any
   * other wait: a phone may take them back. What it gives goes to `addPickedFiles`, or to `dropFiles`.
   */
  async keepFiles(files: readonly PickedImage[]): Promise<readonly PickedImage[]> {
    return files;
  }

  /** The copies of photos that will not be added. */
  dropFiles(_files: readonly PickedImage[]): void {}

  /** Photos that can't be uploaded come in too, as refused items. */
  addPickedFiles(files: readonly PickedImage[]): UploadQueueItem[] {
    return this.#append(
      files.map((source) => newItem(this, { source, ...refusalOf(source, this.config.peek()) })),
    );
  }

  /** Of the drafts that the service lists, those that can be taken up again. */
  async pendingDrafts(listed: readonly DraftEntry[]): Promise<readonly DraftEntry[]> {
    const held = new Set(this.#items.peek().map(({ now }) => now.draftId));
    return listed.filter(({ draftId }) => !held.has(draftId));
  }

  /** Takes up what `pendingDrafts` gave. */
  addFromDrafts(pending: readonly DraftEntry[]): UploadQueueItem[] {
    return this.#append(pending.map((draft) => newItemOfDraft(this, draft)));
  }

  #append(added: UploadQueueItem[]): UploadQueueItem[] {
    this.#items.value = [...this.#items.peek(), ...added];
    this.run();
    return added;
  }

  /** Not while it is being published. */
  removeItem(item: UploadQueueItem): void {
    const { stage } = item.now;
    if (stage !== 'uploading' && stage !== 'processing') this.removeItems([item]);
  }

  /** Whatever they are doing. */
  removeItems(items: readonly UploadQueueItem[]): void {
    this.#items.value = this.#items.peek().filter((item) => !items.includes(item));
    for (const { now } of items)
      if (now.draftId && !isFinishedItem(now)) this.api.deleteDraft(now.draftId).catch(() => {});
  }

  /** The accepted ones go; one whose storing still fails comes back. */
  clearFinished(): void {
    this.#items.value = this.#items.peek().filter(({ now }) => !isFinishedItem(now));
  }

  /** Each decision of the user about a picture goes through here, so that it is kept. */
  editItem(item: UploadQueueItem, fields: Partial<UploadItemFields>): void {
    item.change(fields);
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

  rotateItem(item: UploadQueueItem, delta: 90 | -90): void {
    const turned = (item.now.rotationDegrees + delta + 360) % 360;
    const rotationDegrees = turned > 180 ? turned - 360 : turned;
    this.editItem(item, { rotationDegrees, pose: undefined, handledGuesses: new Set() });
  }

  /** False when the picture may no longer change: its new version is dropped then. */
  async replaceItemImage(item: UploadQueueItem, picture: Blob, name: string): Promise<boolean> {
    const { draftId, stage, submitRequested } = item.now;
    if (submitRequested || (stage !== 'ready' && stage !== 'failed')) return false;
    item.setThumbnail(undefined);
    item.setPreview(undefined);
    item.setProgress(0);
    item.change({
      source: { name, size: picture.size, blob: picture },
      draftId: undefined,
      lightingOnDraft: false,
      stage: 'staging',
      restageOnRetry: false,
      errorMessage: '',
      errorCode: '',
      sendAttempts: 0,
      idempotencyKey: this.newIdempotencyKey(),
    });
    this.run();
    await this.waitWhileStaging([item]);
    if (draftId && item.now.draftId) this.api.deleteDraft(draftId).catch(() => {});
    return true;
  }

  /** The families that still have to be chosen from; with none missing, it is published. */
  requestSubmit(item: UploadQueueItem): string[] {
    const missing = this.missingRequiredTags(item);
    if (missing.length > 0) return missing;
    const { stage } = item.now;
    item.change({ submitRequested: true, ...(stage === 'ready' && { stage: 'uploading' }) });
    if (stage === 'ready') item.setProgress(0);
    if (stage === 'failed') this.retryItem(item);
    this.run();
    return [];
  }

  /** How many were left out because required tags are missing. */
  requestSubmitAll(): number {
    const open = this.#items.peek().filter(({ now }) => isSubmittableItem(now));
    return open.filter((item) => this.requestSubmit(item).length > 0).length;
  }

  missingRequiredTags(item: UploadQueueItem): string[] {
    const tree = this.#tagTree.value;
    const config = this.#config.value ?? new UploadConfig();
    return tree ? item.tags.missingRequiredRoots(tree, (name) => config.requiredModeOf(name)) : [];
  }

  retryItem(item: UploadQueueItem): void {
    const { draftId, restageOnRetry, stage, submitRequested } = item.now;
    if (stage !== 'failed' || isRefusedItem(item.now)) return;
    const restages = restageOnRetry || (!draftId && !submitRequested);
    item.setProgress(0);
    item.change({ errorMessage: '', errorCode: '', stage: restages ? 'staging' : 'uploading' });
    this.run();
  }

  /** The user has done what the refusal asked for. */
  retryGateFailures(): void {
    this.clearGateError();
    for (const item of this.#items.peek()) if (item.now.errorCode === 'gate') this.retryItem(item);
  }

  clearGateError(): void {
    this.#gateError.value = undefined;
  }

  failItem(item: UploadQueueItem, error: ApiError, restageOnRetry: boolean): void {
    const isGate = gateCodes.includes(error.code) || error.isSessionEnded;
    const errorCode = isGate ? 'gate' : error.code;
    item.change({ stage: 'failed', restageOnRetry, errorMessage: error.message, errorCode });
    if (isGate) this.#gateError.value = error;
  }

  /** Empty once it has been said. */
  say(notice: string): void {
    this.#notice.value = notice;
  }

  /** Until none of these waits for the service to have its file, or has left the queue. */
  waitWhileStaging(items: readonly UploadQueueItem[]): Promise<void> {
    return this.waitUntil(() =>
      items.every((item) => item.now.stage !== 'staging' || !this.items.value.includes(item)),
    );
  }

  /** `test` reads signals: it is asked again when one of them changes. */
  waitUntil(test: () => boolean): Promise<void> {
    return new Promise((resolve) => {
      const stop = effect(() => {
        if (!test()) return;
        resolve();
        queueMicrotask(() => stop());
      });
    });
  }

  /** Somebody signs in or out: nothing of the batch stays. */
  resetAll(): void {
    this.#items.value = [];
    this.#gateError.value = undefined;
    this.#notice.value = '';
    this.#idCounter += 1000;
  }

  /** Starts what can be started. Each step's end calls it again. */
  run(): void {
    for (const item of this.#items.peek()) {
      if (this.#staging.size >= lanes) break;
      if (item.now.stage !== 'staging' || this.#staging.has(item)) continue;
      this.#staging.add(item);
      void this.#steps.stageItem(item).finally(() => {
        this.#staging.delete(item);
        this.run();
      });
    }
    if (this.#submitting) return;
    const next = this.#items.peek().find(({ now }) => now.stage === 'uploading');
    if (!next) return;
    this.#submitting = next;
    void this.#steps.submitItem(next).finally(() => {
      this.#submitting = undefined;
      this.run();
    });
  }
}
