import { batch, computed, effect, type ReadonlySignal, signal } from '@preact/signals';
import { newRequestKey } from '../../state/request-key.ts';
import type { TagTree } from '../../state/tag-catalogue.ts';
import { UploadConfig } from '../upload-config.ts';
import {
  isFinishedItem,
  isItemInFlight,
  type UploadItemFields,
  type UploadQueueItem,
} from './upload-item.ts';

/** The pictures in the queue, how many fit into it, and how new ones are treated. */
export class Batch {
  readonly #random: () => number;
  readonly #items = signal<readonly UploadQueueItem[]>([]);
  /** In the order in which they are shown. */
  readonly items: ReadonlySignal<readonly UploadQueueItem[]> = this.#items;
  readonly #config = signal<UploadConfig | undefined>(undefined);
  readonly config: ReadonlySignal<UploadConfig | undefined> = this.#config;
  /** `config`, or the defaults as long as the service has not sent it. */
  readonly rules = computed(() => this.config.value ?? new UploadConfig());
  readonly #tagTree = signal<TagTree | undefined>(undefined);
  readonly tagTree: ReadonlySignal<TagTree | undefined> = this.#tagTree;
  readonly #toolsOn = signal(false);
  readonly toolsOn: ReadonlySignal<boolean> = this.#toolsOn;
  readonly notDoneCount = computed(() => this.items.value.filter(({ now }) => now.stage !== 'done').length);
  readonly hasActiveItems = computed(() => this.items.value.some(({ now }) => isItemInFlight(now)));
  #focusedItem: UploadQueueItem | undefined;
  #idCounter = 0;

  constructor(random: () => number) {
    this.#random = random;
  }

  /** Takes the account's settings for new pictures. `toolsOn`: the service stores choices in drafts. */
  prepare(config: UploadConfig, tagTree: TagTree, toolsOn = false): void {
    batch(() => {
      this.#config.value = config;
      this.#tagTree.value = tagTree;
      this.#toolsOn.value = toolsOn;
      // The account's setting, which nobody chooses for a single photo.
      const trainingOptOut = config.trainingOptOutDefault;
      for (const item of this.#items.peek())
        if (!isFinishedItem(item.now) && item.now.trainingOptOut !== trainingOptOut)
          item.change({ trainingOptOut });
    });
  }

  /** The config of an earlier visit, so that the first picker knows how many photos fit in. */
  takeKnownConfig(config: UploadConfig | undefined): void {
    if (!this.#config.peek()) this.#config.value = config;
  }

  /** For a sign-in or sign-out: limits and defaults belong to the account. */
  forgetSetup(): void {
    batch(() => {
      this.#config.value = undefined;
      this.#tagTree.value = undefined;
      this.#toolsOn.value = false;
    });
  }

  /** Replaces the catalogue after tags were added, here or on another phone. */
  setTagTree(tagTree: TagTree): void {
    this.#tagTree.value = tagTree;
  }

  /** How many more pictures fit into the queue. */
  get room(): number {
    const most = this.#config.peek()?.maxDraftsPerUser ?? 0;
    return most > 0 ? most - this.notDoneCount.peek() : Number.POSITIVE_INFINITY;
  }

  get focusedItem(): UploadQueueItem | undefined {
    return this.#focusedItem;
  }

  /** Sets the picture on screen: its tags are requested first. */
  focusItem(item: UploadQueueItem | undefined): void {
    this.#focusedItem = item;
  }

  holds(item: UploadQueueItem): boolean {
    return this.#items.peek().includes(item);
  }

  orderOf(item: UploadQueueItem): number {
    return this.#items.value.indexOf(item);
  }

  /** At the end, or in the place of another one. */
  insert(added: readonly UploadQueueItem[], replaced?: UploadQueueItem): void {
    const items = this.#items.peek();
    const place = replaced ? items.indexOf(replaced) : items.length;
    this.#items.value = [...items.slice(0, place), ...added, ...items.slice(replaced ? place + 1 : place)];
  }

  remove(removed: readonly UploadQueueItem[]): void {
    this.#items.value = this.#items.peek().filter((item) => !removed.includes(item));
  }

  /** Shows a removed picture again: the service could not store it, or it turns out to be published. */
  bringBack(item: UploadQueueItem): void {
    if (!this.holds(item)) this.insert([item]);
  }

  clear(): void {
    this.#items.value = [];
    this.#focusedItem = undefined;
    this.#idCounter += 1000;
  }

  nextItemId(): string {
    return `u${++this.#idCounter}`;
  }

  /** Under each key the service publishes at most one work. */
  newKey(): Pick<UploadItemFields, 'idempotencyKey' | 'sendAttempts' | 'sent'> {
    return { idempotencyKey: newRequestKey(this.#random), sendAttempts: 0, sent: [] };
  }

  areAnyStaging(items: readonly UploadQueueItem[]): boolean {
    return items.some((item) => item.now.stage === 'staging' && this.items.value.includes(item));
  }

  /** Resolves when each of these is uploaded, has failed, or has left the queue. */
  waitWhileStaging(items: readonly UploadQueueItem[]): Promise<void> {
    return waitUntil(() => !this.areAnyStaging(items));
  }
}

/** Runs `test` again whenever a signal that it reads changes. */
export function waitUntil(test: () => boolean): Promise<void> {
  return new Promise((resolve) => {
    const stop = effect(() => {
      if (!test()) return;
      resolve();
      queueMicrotask(() => stop());
    });
  });
}
