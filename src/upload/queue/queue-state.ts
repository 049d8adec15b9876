import { batch, computed, effect, type ReadonlySignal, signal } from '@preact/signals';
import type { ApiError } from '../../net/api-error.ts';
import { newRequestKey } from '../../state/request-key.ts';
import type { TagTree } from '../../state/tag-catalogue.ts';
import type { UploadApi } from '../upload-api.ts';
import { UploadConfig } from '../upload-config.ts';
import { gateCode, isGate } from './upload-failures.ts';
import { isItemInFlight, type UploadItemFields, type UploadQueueItem } from './upload-item.ts';

/** What the queue and its steps share, and pages show of it. */
export class QueueState {
  readonly api: UploadApi;
  readonly #random: () => number;
  readonly #items = signal<readonly UploadQueueItem[]>([]);
  /** In the order in which they are shown. */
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
  #focusedItem: UploadQueueItem | undefined;
  #idCounter = 0;

  constructor(api: UploadApi, random: () => number) {
    this.api = api;
    this.#random = random;
  }

  /** How new pictures are to be treated. `toolsOn`: the service keeps what is decided about its drafts. */
  prepare(config: UploadConfig, tagTree: TagTree, toolsOn = false): void {
    batch(() => {
      this.#config.value = config;
      this.#tagTree.value = tagTree;
      this.#toolsOn.value = toolsOn;
    });
  }

  /** Known from before the page has asked: the first picker keeps to its limit. */
  takeKnownConfig(config: UploadConfig | undefined): void {
    if (!this.#config.peek()) this.#config.value = config;
  }

  /** Limits and defaults are the account's own. */
  forgetSetup(): void {
    batch(() => {
      this.#config.value = undefined;
      this.#tagTree.value = undefined;
      this.#toolsOn.value = false;
    });
  }

  /** The tags after a new one has joined them. */
  setTagTree(tagTree: TagTree): void {
    this.#tagTree.value = tagTree;
  }

  /** How many more pictures may come in. */
  get room(): number {
    const most = this.#config.peek()?.maxDraftsPerUser ?? 0;
    return most > 0 ? most - this.notDoneCount.peek() : Number.POSITIVE_INFINITY;
  }

  get focusedItem(): UploadQueueItem | undefined {
    return this.#focusedItem;
  }

  /** The one that is shown: the service is asked for its tags first. */
  focusItem(item: UploadQueueItem | undefined): void {
    this.#focusedItem = item;
  }

  holds(item: UploadQueueItem): boolean {
    return this.#items.peek().includes(item);
  }

  orderOf(item: UploadQueueItem): number {
    return this.#items.value.indexOf(item);
  }

  protected setItems(items: readonly UploadQueueItem[]): void {
    this.#items.value = items;
  }

  /** The service could not store it after all, and it had left the queue already. */
  bringBack(item: UploadQueueItem): void {
    if (!this.holds(item)) this.setItems([...this.#items.peek(), item]);
  }

  nextItemId(): string {
    return `u${++this.#idCounter}`;
  }

  /** Under each key the service publishes at most one work. */
  newKey(): Pick<UploadItemFields, 'idempotencyKey' | 'sendAttempts' | 'sent'> {
    return { idempotencyKey: newRequestKey(this.#random), sendAttempts: 0, sent: [] };
  }

  missingRequiredTags(item: UploadQueueItem): string[] {
    const tree = this.#tagTree.value;
    const config = this.#config.value ?? new UploadConfig();
    return tree ? item.tags.missingRequiredRoots(tree, (name) => config.requiredModeOf(name)) : [];
  }

  failItem(item: UploadQueueItem, error: ApiError, restageOnRetry: boolean): void {
    const errorCode = isGate(error) ? gateCode : error.code;
    batch(() => {
      item.change({ stage: 'failed', restageOnRetry, errorMessage: error.message, errorCode });
      if (errorCode === gateCode) this.#gateError.value = error;
    });
  }

  /** The service has ended the session: everything waits until the user has signed in again. */
  tellEnd(reason: ApiError | undefined): void {
    if (reason) this.#gateError.value = reason;
  }

  clearGateError(): void {
    this.#gateError.value = undefined;
  }

  /** Empty once it has been said. */
  say(notice: string): void {
    this.#notice.value = notice;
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

  /** Until none of these waits for the service to have its file, or has left the queue. */
  waitWhileStaging(items: readonly UploadQueueItem[]): Promise<void> {
    return this.waitUntil(() =>
      items.every((item) => item.now.stage !== 'staging' || !this.items.value.includes(item)),
    );
  }

  protected clear(): void {
    batch(() => {
      this.#items.value = [];
      this.#gateError.value = undefined;
      this.#notice.value = '';
      this.#focusedItem = undefined;
      this.#idCounter += 1000;
    });
  }
}
