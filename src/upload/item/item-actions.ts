/*
 * Carries out what the user does to a single picture of the upload batch: cutting, splitting,
 * lighting, place, AI mark and new tags. Most actions open a page or sheet, wait for the answer
 * and then hand the change to the queue, which holds the pictures. As the screen may close during
 * any such wait, `isShown` is checked again before the result is used. Guarded actions share the
 * `busy` state of `ScreenState`, and the cutting ones also mark their picture in `#cutItem`.
 * Creating a tag or place is noted in `#wishes` until it settles, so that others can ask whether a
 * picture still waits for something.
 */
import { type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { confirmAiLabelRemoval } from '../../artwork/edit/confirm-ai-label-removal.ts';
import type { ImagePlace } from '../../artwork/places/image-place.ts';
import { showPlacePickerSheet } from '../../artwork/places/place-picker-sheet.tsx';
import { readOutsidePlace } from '../../artwork/places/places-api.ts';
import { submitNewPlace } from '../../artwork/places/submit-new-place.ts';
import {
  createTagWithSimilarCheck,
  type TagCreateResult,
  tagNotCreated,
} from '../../artwork/tags/create-tag.ts';
import { lightenPicture } from '../../images/pixels/lighten-picture.ts';
import type { PixelRect } from '../../images/pixels/pixel-rect.ts';
import { isLong } from '../../images/pixels/size-limit.ts';
import { ApiError } from '../../net/api-error.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { createCollageCutter } from '../collage/collage-cutter.ts';
import { showCollageSplitPage } from '../collage/collage-split-page.tsx';
import { showCropPage } from '../crop/crop-page.tsx';
import { pickLightingDiagram } from '../lighting/pick-lighting-diagram.tsx';
import { cutPicture, findBlackBorder, sizeOfPicture } from '../pictures/cut-picture.ts';
import { type PoseAnalysis, poseAnalysisOf } from '../pose/pose-analysis.ts';
import { isRefusedItem, type UploadQueueItem } from '../queue/upload-item.ts';
import type { UploadQueue } from '../queue/upload-queue.ts';
import type { UploadToolSwitches } from '../upload-config.ts';
import type { PlaceSuggestion } from '../upload-draft.ts';
import { OriginalArchive } from './original-archive.ts';
import { Retagging } from './retagging.ts';

type ActionsApp = Pick<AppScope, 'api' | 'deps' | 'handleApiErrorWithRecovery' | 'openRoute'>;

/** The user's actions on pictures of the batch, of which only one runs at a time. */
export class ItemActions extends ScreenState {
  readonly #app: ActionsApp;
  readonly #queue: UploadQueue;
  readonly retagging: Retagging;
  readonly originalArchive: OriginalArchive;
  readonly pose: PoseAnalysis;
  /**
   * One field is enough for all cuts, because they go through the guard that runs one action at a
   * time.
   */
  #cutItem: UploadQueueItem | undefined;
  /**
   * Holds an object per creation, not the picture itself. Two creations for one picture thus count
   * separately, and the first to end does not hide the other.
   */
  readonly #wishes = new Set<{ readonly item: UploadQueueItem }>();
  readonly #isHintOpen = signal(false);
  /** Whether the explanation of public camera settings is open. */
  readonly isHintOpen: ReadonlySignal<boolean> = this.#isHintOpen;

  constructor(app: ActionsApp, queue: UploadQueue) {
    super();
    this.#app = app;
    this.#queue = queue;
    this.retagging = new Retagging(app, queue);
    this.originalArchive = new OriginalArchive(queue);
    // Pose analysis is not included like the two above, so `isItemEditable` asks it separately.
    this.pose = poseAnalysisOf(queue);
    this.include(this.retagging);
    this.include(this.originalArchive);
  }

  /** A picture that is being uploaded or published can't be edited. */
  isItemEditable(item: UploadQueueItem): boolean {
    // A failed picture counts as waiting, so it can be changed before another try. `busy` blocks
    // the whole batch while an action runs; a pose analysis blocks only the picture it is about.
    const { now } = item;
    const isWaiting = now.stage === 'ready' || now.stage === 'failed';
    const isFree = !this.busy.value && !this.pose.isAbout(item);
    return isWaiting && !now.submitRequested && !isRefusedItem(now) && isFree;
  }

  toggleHint(): void {
    this.#isHintOpen.value = !this.#isHintOpen.peek();
  }

  /** Runs one action at a time, and shows its failure as a message. */
  async #runGuardedItemAction(failureText: string, action: () => Promise<void>): Promise<void> {
    // Errors end here and don't reach the caller. The service's own message comes before
    // `failureText`, and after the screen has closed nothing is shown.
    await this.run(async () => {
      try {
        await action();
      } catch (error) {
        if (this.isShown) showSnackMessage(error instanceof ApiError ? error.message : failureText);
      }
    });
  }

  /** If it were published now, the work would show the uncut picture. */
  isBeingCut(item: UploadQueueItem): boolean {
    return this.#cutItem === item;
  }

  async #runCut(item: UploadQueueItem, failureText: string, action: () => Promise<void>): Promise<void> {
    // The mark is set inside the guard, when the action really starts, and `finally` removes it
    // after a failure too. Otherwise `isBeingCut` would stay true for this picture after its cut
    // had failed.
    await this.#runGuardedItemAction(failureText, async () => {
      this.#cutItem = item;
      await action().finally(() => {
        this.#cutItem = undefined;
      });
    });
  }

  async trimItemBlackBorder(item: UploadQueueItem): Promise<void> {
    await this.#runCut(item, '去除黑边失败', async () => {
      const file = await this.#readItemBytes(item);
      // Without a file the search is skipped. The failed reading has already been reported, so the
      // next line just returns.
      const rest = file && (await findBlackBorder(file));
      if (!file || !this.isShown) return;
      if (!rest) showSnackMessage('没有检测到可去除的黑边。');
      else if (await this.#cut(item, file, rest)) showSnackMessage('黑边已去除。');
    });
  }

  /**
   * Reports a failed reading with its own text, not with the action's `failureText`. For callers
   * `undefined` means that the user has been told and the action should stop quietly.
   */
  async #readItemBytes(item: UploadQueueItem): Promise<Blob | undefined> {
    try {
      return await this.#queue.readFile(item);
    } catch (error) {
      showSnackMessage(error instanceof ApiError ? error.message : '这张图读取失败，请重新选择。');
      return undefined;
    }
  }

  /** Replaces the picture by a part of it, unless that file is too large for the service. */
  async #cut(item: UploadQueueItem, blob: Blob, part: PixelRect): Promise<boolean> {
    // `cutPicture` gives nothing if the part breaks the service's limits; the picture then stays
    // as it was. The result is true only if the queue took the new file and the screen is still
    // open, so callers can use it to decide on a success message.
    const cut = await cutPicture({ name: item.now.source.name, blob }, part, this.#queue.batch.rules.peek());
    if (cut) return (await this.#queue.replaceItemImage(item, cut.blob, cut.name)) && this.isShown;
    showSnackMessage(this.#queue.batch.rules.peek().tooLargeText);
    return false;
  }

  async cropItemImage(item: UploadQueueItem): Promise<void> {
    await this.#runCut(item, '裁剪失败', async () => {
      const file = await this.#readItemBytes(item);
      if (!file || !this.isShown) return;
      const rect = await showCropPage({
        title: '裁剪',
        hint: '拖动裁切框移动区域，拖动四角调整范围。',
        // The rectangle is cut from `file` later on, so the page gets that file's size even when
        // it displays a preview. If no lighter picture can be had, the file itself is displayed.
        load: async () => {
          const size = await sizeOfPicture(file);
          // Long pictures are enlarged a lot here: the usual preview would be blurred.
          const picture = isLong(size)
            ? lightenPicture(file, this.closed)
            : this.#queue.loadItemPreview(item);
          return { picture: (await picture) ?? file, size };
        },
      });
      if (rect && this.isShown) await this.#cut(item, file, rect);
    });
  }

  /** "分解组图": the pictures of a collage take its place. */
  async splitItem(item: UploadQueueItem): Promise<void> {
    await this.#runCut(item, '组图分解失败', async () => {
      const file = await this.#readItemBytes(item);
      if (!file || !this.isShown) return;
      const config = this.#queue.batch.rules.peek();
      const pictures = await showCollageSplitPage({
        name: item.now.source.name,
        limits: config,
        cutter: createCollageCutter(file),
        // The collage leaves its place to the first piece, so a split needs room for one less than
        // its pieces. With room for 3, four pieces fit (4 - 1 = 3), while five are refused with
        // the text for a full batch.
        refusalOf: (count) => (count - 1 > this.#queue.batch.room ? config.fullBatchText : ''),
      });
      if (!pictures || !this.isShown) return;
      const added = await this.#queue.replaceWithPieces(item, pictures);
      if (!this.isShown) return;
      // An empty result is a failure that came without an error, so it needs the same text here.
      showSnackMessage(added.length > 0 ? `已分解并加入批量导入队列：${added.length} 张` : '组图分解失败');
    });
  }

  async addItemLighting(item: UploadQueueItem, tools: UploadToolSwitches): Promise<void> {
    await this.#runGuardedItemAction('灯位图保存失败', async () => {
      const diagram = await pickLightingDiagram(this.#app, this.#queue.lighting.diagrams.peek(), tools);
      // Closing the picker without a diagram leaves the picture's lighting as it is.
      if (diagram && this.isShown) await this.#queue.lighting.setItemLighting(item, diagram);
    });
  }

  /** "AI 动作分析", which costs credits. */
  analysePose(item: UploadQueueItem, tools: UploadToolSwitches): Promise<void> {
    // Started outside the guard above. The screen's `closed` signal goes along, so the analysis
    // can notice that the user has left.
    return this.pose.run(this.#app, item, tools.poseTask, this.closed);
  }

  async removeLighting(item: UploadQueueItem): Promise<void> {
    await this.#runGuardedItemAction('灯位图删除失败', () => this.#queue.lighting.clearItemLighting(item));
  }

  async pickItemPlace(item: UploadQueueItem): Promise<void> {
    // The picker starts from the present place's city only if both code and name are known; half a
    // city counts as none.
    const { cityCode: code = '', cityName: name = '' } = item.now.place ?? {};
    const place = await showPlacePickerSheet(code && name ? { code, name } : undefined);
    // `undefined` means that the sheet was closed and changes nothing, whereas `null` is an
    // answer: it removes the place.
    if (place !== undefined && this.isShown) this.#setPlace(item, place ?? undefined);
  }

  async choosePlaceSuggestion(item: UploadQueueItem, suggestion: PlaceSuggestion): Promise<void> {
    // A known place can be set at once. A new one has to be entered in the place library first,
    // since a picture refers to its place by id.
    if (!suggestion.isNew) return this.#setPlace(item, suggestion);
    await this.run(async () => {
      const { cityCode, cityName, raw } = suggestion;
      const place = await this.#awaitFor(
        item,
        submitNewPlace(this.#app.api, readOutsidePlace(raw), this.closed),
      );
      // Without an id from the library there is nothing to refer to, and the picture keeps its
      // present place.
      if (place?.placeId === undefined || !this.isShown) return;
      // City code and name are taken as a pair from one source. If the library returns code 330100
      // without a name, both come from the suggestion.
      this.#setPlace(item, place.cityCode && place.cityName ? place : { ...place, cityCode, cityName });
    });
  }

  clearItemPlace(item: UploadQueueItem): void {
    this.#setPlace(item, undefined);
  }

  #setPlace(item: UploadQueueItem, place: ImagePlace | undefined): void {
    // Every change of place made in this class passes through here. A place without an id counts
    // as no place. Removing one is marked as done by hand as well, so that an automatic place
    // doesn't return when the picture is stored again.
    const chosen = place?.placeId === undefined ? undefined : place;
    this.#queue.editItem(item, { place: chosen, placeAutoSet: false, placeSetByHand: true });
  }

  /** By law AI pictures keep their label: the user has to confirm its removal. */
  async setItemAiArtwork(item: UploadQueueItem, isAiArtwork: boolean): Promise<void> {
    // Asks only when the mark really goes from on to off and the label was detected in the file. A
    // mark without a detected label goes without a question.
    const removesLabel = !isAiArtwork && item.now.isAiArtwork && item.now.aiLabelDetected;
    if (removesLabel && (!(await confirmAiLabelRemoval()) || !this.isShown)) return;
    this.#queue.editItem(item, { isAiArtwork, aiFlagSetByHand: true });
  }

  async addTagFromEditor(item: UploadQueueItem, parentId: number, name: string): Promise<TagCreateResult> {
    const tree = this.#queue.batch.tagTree.peek();
    const policy = this.#queue.batch.config.peek()?.tagAddPolicy;
    // Both come with the batch's data. Until they are loaded no tag can be created, and the caller
    // gets the ordinary "not created" result.
    if (!tree || !policy) return tagNotCreated;
    const making = createTagWithSimilarCheck({
      app: this.#app,
      policy,
      tree,
      parentId,
      name,
      returnTo: '/upload',
      closed: this.closed,
      // The new tree is set first, so that the tag is part of it when the picture gets it. The
      // check before toggling matters because a toggle would take away a tag that the picture
      // already has.
      onCreated: (newTree, tagId) => {
        this.#queue.batch.setTagTree(newTree);
        if (!item.tags.ids.peek().has(tagId)) this.#queue.tags.toggleItemTag(item, tagId);
      },
    });
    return this.#awaitFor(item, making);
  }

  /** A new tag or place for this picture is still being created. */
  isAwaiting(item: UploadQueueItem): boolean {
    return [...this.#wishes].some((wish) => wish.item === item);
  }

  #awaitFor<T>(item: UploadQueueItem, making: Promise<T>): Promise<T> {
    // A fresh object per call gives `delete` something unique to remove. The result or error of
    // `making` passes through unchanged.
    const wish = { item };
    this.#wishes.add(wish);
    return making.finally(() => this.#wishes.delete(wish));
  }
}
