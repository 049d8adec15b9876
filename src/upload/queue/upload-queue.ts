import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { ApiError } from '../../net/api-error.ts';
import type { PickedImage } from '../../platform/dependencies.ts';
import type { TagTree } from '../../state/tag-catalogue.ts';
import type { UploadApi } from '../upload-api.ts';
import { UploadConfig } from '../upload-config.ts';
import { ItemSteps } from './item-steps.ts';
import { isSubmittableItem, UploadQueueItem } from './upload-item.ts';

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
  readonly #items = signal<readonly UploadQueueItem[]>([]);
  readonly items: ReadonlySignal<readonly UploadQueueItem[]> = this.#items;
  readonly #config = signal<UploadConfig | undefined>(undefined);
  readonly config: ReadonlySignal<UploadConfig | undefined> = this.#config;
  readonly #tagTree = signal<TagTree | undefined>(undefined);
  readonly tagTree: ReadonlySignal<TagTree | undefined> = this.#tagTree;
  readonly #gateError = signal<ApiError | undefined>(undefined);
  /** The last refusal that asks something of the account first. */
  readonly gateError: ReadonlySignal<ApiError | undefined> = this.#gateError;
  readonly #notice = signal('');
  /** To be said once. */
  readonly notice: ReadonlySignal<string> = this.#notice;
  readonly notDoneCount = computed(() => this.items.value.filter(({ now }) => now.stage !== 'done').length);
  readonly #staging = new Set<UploadQueueItem>();
  #submitting: UploadQueueItem | undefined;
  #idCounter = 0;

  constructor(api: UploadApi, random: () => number) {
    this.api = api;
    this.#random = random;
    this.#steps = new ItemSteps(this);
  }

  /** How new pictures are to be treated. */
  prepare(config: UploadConfig, tagTree: TagTree): void {
    this.#config.value = config;
    this.#tagTree.value = tagTree;
  }

  holds(item: UploadQueueItem): boolean {
    return this.#items.peek().includes(item);
  }

  newIdempotencyKey(): string {
    const letter = () => keyCharacters[Math.floor(this.#random() * keyCharacters.length)];
    return `app-${Array.from({ length: 32 }, letter).join('')}`;
  }

  addPickedFiles(files: readonly PickedImage[]): UploadQueueItem[] {
    const config = this.#config.peek() ?? new UploadConfig();
    const added = files.map(
      (source) =>
        new UploadQueueItem(`u${++this.#idCounter}`, {
          source,
          idempotencyKey: this.newIdempotencyKey(),
          watermark: config.watermarkDefault,
          trainingOptOut: config.trainingOptOutDefault,
          shootingParamsPublic: config.shootingParamsPublicDefault,
        }),
    );
    this.#items.value = [...this.#items.peek(), ...added];
    this.run();
    return added;
  }

  removeItems(items: readonly UploadQueueItem[]): void {
    this.#items.value = this.#items.peek().filter((item) => !items.includes(item));
    for (const { now } of items)
      if (now.draftId && now.stage !== 'done') this.api.deleteDraft(now.draftId).catch(() => {});
  }

  /** The families that still have to be chosen from; with none missing, it is published. */
  requestSubmit(item: UploadQueueItem): string[] {
    const missing = this.missingRequiredTags(item);
    if (missing.length > 0 || !isSubmittableItem(item.now)) return missing;
    const isReady = item.now.stage === 'ready';
    item.change({ submitRequested: true, ...(isReady && { stage: 'uploading' }) });
    if (isReady) item.setProgress(0);
    this.run();
    return [];
  }

  missingRequiredTags(item: UploadQueueItem): string[] {
    const tree = this.#tagTree.value;
    const config = this.#config.value ?? new UploadConfig();
    return tree ? item.tags.missingRequiredRoots(tree, (name) => config.requiredModeOf(name)) : [];
  }

  failItem(item: UploadQueueItem, error: ApiError, restageOnRetry: boolean): void {
    const isGate = gateCodes.includes(error.code) || error.isSessionEnded;
    const errorCode = isGate ? 'gate' : error.code;
    item.change({ stage: 'failed', restageOnRetry, errorMessage: error.message, errorCode });
    if (isGate) this.#gateError.value = error;
  }

  say(notice: string): void {
    this.#notice.value = notice;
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
