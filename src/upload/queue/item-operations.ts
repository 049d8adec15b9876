import { batch } from '@preact/signals';
import type { TagSelection } from '../../artwork/tags/tag-selection.ts';
import { ApiError, fateOf } from '../../net/api-error.ts';
import * as itemTags from './item-tags.ts';
import { QueueState } from './queue-state.ts';
import { storeLighting } from './stage-item.ts';
import { applyAskedSuggestion } from './tag-suggestion.ts';
import {
  type AutoTagSuggestion,
  type IncomingImage,
  isRefusedItem,
  isSubmittableItem,
  type LightingDiagram,
  type UploadItemFields,
  type UploadQueueItem,
  withoutDraft,
} from './upload-item.ts';
import type { UploadWork } from './upload-work.ts';

export const isReplaceable = ({ now: { stage, submitRequested } }: UploadQueueItem) =>
  !submitRequested && (stage === 'ready' || stage === 'failed');

/** The service has it no longer. */
const isGone = (error: unknown) => error instanceof ApiError && error.status === 404;

/** What the user does with single pictures of the queue. */
export abstract class ItemOperations extends QueueState {
  protected abstract readonly work: UploadWork;

  /** Each decision of the user about a picture goes through here, so that it is kept. */
  editItem(item: UploadQueueItem, fields: Partial<UploadItemFields>): void {
    item.change(fields);
    this.scheduleDraftSync(item);
  }

  scheduleDraftSync(item: UploadQueueItem): void {
    this.work.saves.schedule(item);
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
  applyLocalModelTags(item: UploadQueueItem, suggestion: AutoTagSuggestion, before: TagSelection): void {
    batch(() => applyAskedSuggestion(item, suggestion, this.tagTree.peek(), before));
    this.scheduleDraftSync(item);
  }

  /** Of a draft that was taken up again only the service has it. */
  loadItemLighting(item: UploadQueueItem): void {
    this.work.files.readLighting(item).catch(() => {});
  }

  /** It goes to the service at once, or with the picture that is still on its way there. */
  async setItemLighting(item: UploadQueueItem, lighting: LightingDiagram): Promise<void> {
    const { lighting: former, lightingOnDraft, stage } = item.now;
    // A work that is published meanwhile takes it along.
    item.change({ lighting, lightingOnDraft: false });
    try {
      if (stage !== 'staging') await storeLighting(this.work, item, true);
    } catch (error) {
      // Publishing may have stored this very diagram meanwhile.
      if (item.now.lighting !== lighting || !item.now.lightingOnDraft) {
        // Without an answer nobody knows which of the two the service has: the former one goes there again.
        const isKnown = fateOf(error) !== 'unknown' || !former;
        if (item.now.lighting === lighting)
          item.change({ lighting: former, lightingOnDraft: isKnown && lightingOnDraft });
        throw error;
      }
    }
    this.addLightingDiagrams([{ lighting }]);
  }

  protected abstract addLightingDiagrams(images: readonly Pick<IncomingImage, 'lighting'>[]): void;

  /** How to bring somebody into the picture's pose; it stays with the picture. */
  async analyzePose(item: UploadQueueItem, blob: Blob): Promise<void> {
    const { scope } = this.work.session;
    const file = { name: item.now.source.name, blob };
    const pose = await this.api.analyzePose(file, [...item.tags.ids.peek()], scope);
    scope.signal.throwIfAborted();
    this.editItem(item, { pose });
  }

  /** The service forgets it too. */
  async clearItemLighting(item: UploadQueueItem): Promise<void> {
    const { draftId, lighting } = item.now;
    try {
      // One whose storing or removal got no answer may lie there too.
      if (draftId) await this.api.deleteDraftLighting(draftId, this.work.session.scope);
    } catch (error) {
      // Nobody knows whether it is still there: as long as the picture has it, it goes there again.
      if (fateOf(error) === 'unknown' && lighting) item.change({ lightingOnDraft: false });
      if (!isGone(error)) throw error;
    }
    item.change({ lighting: undefined, lightingOnDraft: false });
  }

  rotateItem(item: UploadQueueItem, delta: 90 | -90): void {
    const turned = (item.now.rotationDegrees + delta + 360) % 360;
    const rotationDegrees = turned > 180 ? turned - 360 : turned;
    this.editItem(item, { rotationDegrees, pose: undefined, handledGuesses: new Set() });
    void this.work.automaticTags.fetch(item);
  }

  /**
   * False when the picture may no longer change: its new version is dropped then. Fails when that can't be read, or
   * while the lighting diagram that lies with the former one is out of reach.
   */
  async replaceItemImage(item: UploadQueueItem, picture: Blob, name: string): Promise<boolean> {
    const { files, journal } = this.work;
    if (!isReplaceable(item)) return false;
    // It would go with the former version.
    await files.readLighting(item).catch((error: unknown) => {
      if (!isGone(error)) throw error;
    });
    const blob = await journal.keepFile(item.keptId, picture);
    if (!isReplaceable(item) || !this.holds(item)) return false;
    const { draftId, replacedDraftId } = item.now;
    this.work.unfinished.giveUpLost(item);
    batch(() => {
      item.setThumbnail(undefined);
      item.setPreview(undefined);
      item.setProgress(0);
      item.change({
        source: { name, size: picture.size, blob, isKept: blob !== picture },
        ...withoutDraft,
        // The former version stays with the service until it has this one.
        replacedDraftId: draftId ?? replacedDraftId,
        draftsBefore: undefined,
        stage: 'staging',
        restageOnRetry: false,
        errorMessage: '',
        errorCode: '',
        ...this.newKey(),
      });
    });
    this.work.run();
    return true;
  }

  /** The picture's own file, from the phone or the service. */
  readFile(item: UploadQueueItem): Promise<Blob> {
    return this.work.files.readFile(item);
  }

  /** Makes its small copy, unless there is one; it stands in the item then. Nothing when the phone can't draw it. */
  thumbnailOf(item: UploadQueueItem): Promise<Blob | undefined> {
    return this.work.files.thumbnailOf(item).catch(() => undefined);
  }

  /** The same for the large copy; only the pictures that were shown last keep theirs. */
  loadItemPreview(item: UploadQueueItem): Promise<Blob | undefined> {
    return this.work.files.previewOf(item).catch(() => undefined);
  }

  /** The families that still have to be chosen from; with none missing, it is published. */
  requestSubmit(item: UploadQueueItem): string[] {
    const missing = this.missingRequiredTags(item);
    if (missing.length > 0) return missing;
    const { stage } = item.now;
    item.change({ submitRequested: true, ...(stage === 'ready' && { stage: 'uploading' }) });
    if (stage === 'ready') item.setProgress(0);
    if (stage === 'failed') this.retryItem(item);
    this.work.run();
    return [];
  }

  /** How many were left out because required tags are missing. */
  requestSubmitAll(): number {
    const open = this.items.peek().filter(({ now }) => isSubmittableItem(now));
    return open.filter((item) => this.requestSubmit(item).length > 0).length;
  }

  /** Gives the families still to be chosen from, too: tags may have been taken away since it failed. */
  retryItem(item: UploadQueueItem): string[] {
    const { draftId, restageOnRetry, stage, submitRequested } = item.now;
    if (stage !== 'failed' || isRefusedItem(item.now)) return [];
    const restages = restageOnRetry || (!draftId && !submitRequested);
    const missing = restages ? [] : this.missingRequiredTags(item);
    if (missing.length > 0) return missing;
    item.setProgress(0);
    item.change({
      errorMessage: '',
      errorCode: '',
      stage: restages ? 'staging' : 'uploading',
      submitRequested: submitRequested || !restages,
    });
    this.work.run();
    return [];
  }

  /** The user has done what the refusal asked for. */
  retryGateFailures(): void {
    this.clearGateError();
    for (const item of this.items.peek()) if (item.now.errorCode === 'gate') this.retryItem(item);
  }
}
