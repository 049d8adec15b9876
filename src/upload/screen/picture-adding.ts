import { type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import type { PickedImage } from '../../platform/dependencies.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { pickGalleryImages } from '../gates/pick-gallery-images.ts';
import { isOpenItem, type UploadQueueItem } from '../queue/upload-item.ts';
import { uploadQueueOf } from '../queue/upload-queue-of.ts';
import { offerSimilarityCheck } from '../similarity/similarity-check-dialog.tsx';
import { pickVideoFrames, showAddSheet } from '../video/pick-video-frames.tsx';
import type { PageSetup } from './page-setup.ts';
import { PreparingBatch } from './preparing-batch.ts';
import type { SelectedItem } from './selected-item.ts';
import { showUploadResumeDialog } from './upload-resume-dialog.tsx';

/** Adds pictures to the batch: from the gallery, from a video, or unfinished ones of an earlier visit. */
export class PictureAdding extends ScreenState {
  readonly #app: AppScope;
  readonly #queue;
  readonly #setup: PageSetup;
  readonly #selected: SelectedItem;
  readonly #leave: () => void;
  readonly preparing: PreparingBatch;
  readonly #isWaiting = signal(false);
  /** The page is empty and shows nothing, as the picker or a question lies over it, or it is closing. */
  readonly isWaiting: ReadonlySignal<boolean> = this.#isWaiting;
  #wereDraftsOffered = false;
  #wantsDrafts = false;
  /** Without it, a double tap would open two pickers. */
  #isPicking = false;
  /** They were added on an earlier visit to the page, which ended before they were compared. */
  readonly #uncompared: readonly UploadQueueItem[];
  /** Photos that were picked before the setup was loaded. */
  #waitingFiles: readonly PickedImage[] = [];

  constructor(app: AppScope, setup: PageSetup, selected: SelectedItem, leave: () => void) {
    super();
    this.#app = app;
    this.#queue = uploadQueueOf(app);
    this.#setup = setup;
    this.#selected = selected;
    this.#leave = leave;
    this.preparing = new PreparingBatch(this.#queue);
    this.#uncompared = this.#queue.items.peek().filter(({ now }) => now.awaitsComparing);
  }

  get #isQueueEmpty(): boolean {
    return this.#queue.items.peek().length === 0;
  }

  /** Offers unfinished uploads, or else opens the picker. */
  async begin(): Promise<void> {
    if (!this.isShown) return;
    if (this.#setup.canResume) await this.#offerDrafts();
    else await this.pickImages({ leavesWithNothing: true });
  }

  async pickImages({ leavesWithNothing = false } = {}): Promise<void> {
    const { room } = this.#queue.batch;
    if (room <= 0) return showSnackMessage(this.#queue.batch.config.peek()!.fullBatchText);
    // The browser opens a picker only right after a tap. Otherwise the page shows its button.
    if (!this.#app.deps.canOpenPicker() || this.#isPicking) return;
    this.#isWaiting.value ||= leavesWithNothing;
    void this.#setup.refresh();
    try {
      this.#isPicking = true;
      const largest = Number.isFinite(room) ? room : undefined;
      const files = await pickGalleryImages(this.#app, largest).finally(() => {
        this.#isPicking = false;
      });
      if (!files) return;
      // While the photos are copied, the buttons of an empty page would look as if nothing had been picked.
      if (files.length > 0) this.#isWaiting.value ||= this.#isQueueEmpty;
      // Copy the files at once, as the phone may withdraw them at any time.
      const kept = await this.#queue.keepFiles(files);
      if (!this.isShown) return this.#queue.dropFiles(kept);
      if (kept.length > 0) return await this.#accept(kept);
      // The loaded config may offer videos: then the page stays open for them.
      const isWanted =
        !this.#isQueueEmpty || this.preparing.isRunning.peek() || this.#setup.tools.peek().videoEntryOn;
      if (leavesWithNothing && !isWanted) this.#leave();
    } finally {
      this.#isWaiting.value = false;
    }
  }

  /** "＋": from the gallery or, where that is offered, out of a video. */
  async addMore(): Promise<void> {
    const source = this.#setup.tools.peek().videoEntryOn ? await showAddSheet() : 'gallery';
    if (!this.isShown) return;
    if (source === 'video') await this.pickVideoFrames();
    else if (source) await this.pickImages();
  }

  async pickVideoFrames(): Promise<void> {
    const config = this.#queue.batch.config.peek();
    if (!config || this.#isPicking) return;
    if (this.#queue.batch.room <= 0) return showSnackMessage(config.fullBatchText);
    this.#isPicking = true;
    void this.#setup.refresh();
    const frames = await pickVideoFrames(this.#app, this.#setup.tools.peek(), config).finally(() => {
      this.#isPicking = false;
    });
    if (!frames || !this.isShown) return;
    await this.#makeRoomFor(frames.length);
    if (!this.isShown) return;
    // Resumed drafts may have taken some of the room.
    const taken = frames.slice(0, this.#room);
    if (taken.length === 0) return showSnackMessage(config.fullBatchText);
    this.#isWaiting.value = this.#isQueueEmpty;
    const added = await this.#queue.addVideoFrames(taken).finally(() => {
      this.#isWaiting.value = false;
    });
    if (added.length === 0) {
      if (this.isShown) showSnackMessage('图片没有载入，请重新选择视频。');
      return;
    }
    showSnackMessage(
      taken.length < frames.length
        ? `一次最多上传 ${config.maxDraftsPerUser} 张，已从视频载入前 ${added.length} 张。`
        : `已从视频载入 ${added.length} 张图片。`,
    );
    void this.#prepare(added);
  }

  async #accept(files: readonly PickedImage[]): Promise<void> {
    await this.#setup.wait();
    if (!this.isShown) return this.#queue.dropFiles(files);
    if (this.#setup.loadError.peek() || this.#setup.isGateClosed) {
      this.#queue.dropFiles(this.#waitingFiles);
      this.#waitingFiles = files;
      return;
    }
    await this.#setup.askForSettings();
    if (this.isShown && this.#setup.canResume && !this.#wereDraftsOffered && this.#isQueueEmpty)
      await this.#offerDrafts({ whileAdding: true });
    await this.#makeRoomFor(files.length);
    if (this.isShown) this.#addPickedFiles(files);
    else this.#queue.dropFiles(files);
  }

  /** How many photos still fit in. Unfinished uploads at the service count as well. */
  get #room(): number {
    const { drafts } = this.#setup;
    const left = this.#setup.canResume ? drafts.pending.peek().length + drafts.unavailableCount.peek() : 0;
    return Math.max(0, this.#queue.batch.room - left);
  }

  /** If unfinished uploads take the room for the new photos, asks the user about them first. */
  async #makeRoomFor(count: number): Promise<void> {
    if (!this.isShown || !this.#setup.canResume || count <= this.#room) return;
    await this.#offerDrafts({ whileAdding: true, reason: this.#queue.batch.config.peek()?.fullBatchText });
  }

  #addPickedFiles(files: readonly PickedImage[]): void {
    const room = this.#room;
    const taken = files.slice(0, room);
    this.#queue.dropFiles(files.slice(room));
    if (taken.length < files.length) {
      const outcome = taken.length > 0 ? `已加入前 ${taken.length} 张` : '请先上传或移出一些';
      showSnackMessage(`一次最多上传 ${this.#queue.batch.config.peek()!.maxDraftsPerUser} 张，${outcome}。`);
    }
    if (taken.length === 0) return;
    void this.#prepare(this.#queue.addPickedFiles(taken));
  }

  async #prepare(added: readonly UploadQueueItem[]): Promise<void> {
    for (const item of added) item.change({ awaitsComparing: true });
    this.#selected.select(added[0]);
    await this.#compare(await this.preparing.prepare(added, this.closed));
  }

  async #compare(items: readonly UploadQueueItem[]): Promise<void> {
    await offerSimilarityCheck(this.#app, this.#queue, this.#setup.tools.peek(), items);
    if (this.isShown) for (const item of items) item.change({ awaitsComparing: false });
  }

  /** Compares the photos that an earlier visit has left before that was done. */
  async compareRest(): Promise<void> {
    await this.#queue.batch.waitWhileStaging(this.#uncompared);
    if (this.isShown) await this.#compare(this.#uncompared.filter(({ now }) => isOpenItem(now)));
  }

  /** Adds the photos or drafts that had to wait for the setup. False when there were none. */
  async addWaiting(): Promise<boolean> {
    const files = this.#waitingFiles;
    this.#waitingFiles = [];
    if (files.length > 0) await this.#accept(files);
    else if (this.#wantsDrafts) await this.#resumeDrafts();
    else return false;
    return true;
  }

  /** Asks about unfinished uploads until the user resumes them, discards them or closes the question. */
  async #offerDrafts({ whileAdding = false, reason = '' } = {}): Promise<void> {
    const { drafts } = this.#setup;
    this.#wereDraftsOffered = true;
    const wasEmpty = this.#isQueueEmpty;
    let wereDiscarded = false;
    let status = reason;
    while (this.isShown && this.#setup.canResume) {
      this.#isWaiting.value = wasEmpty;
      const choice = await showUploadResumeDialog(drafts, status);
      if (!this.isShown) return;
      if (choice === 'discard') {
        status = await drafts.discard();
        wereDiscarded = true;
      } else if (choice && drafts.pending.peek().length === 0) {
        await drafts.redetect().catch(() => {});
        const isUnreadable = drafts.hasAny.peek() && drafts.pending.peek().length === 0;
        status = isUnreadable ? '缓存图片仍然无法读取，请稍后重新检测。' : '';
      } else {
        this.#isWaiting.value = false;
        if (choice) return this.#resumeDrafts();
        if (!whileAdding && wasEmpty && this.#isQueueEmpty && !this.preparing.isRunning.peek()) this.#leave();
        return;
      }
    }
    this.#isWaiting.value = false;
    if (!this.isShown || whileAdding) return;
    if (!this.#setup.tools.peek().videoEntryOn) {
      if (wasEmpty || wereDiscarded) await this.pickImages({ leavesWithNothing: wasEmpty });
    } else if (wereDiscarded) await this.addMore();
  }

  async #resumeDrafts(): Promise<void> {
    this.#wantsDrafts = true;
    await this.#setup.wait();
    if (this.isShown && !this.#setup.loadError.peek()) await this.#setup.loadTagsOfDrafts();
    // If the setup has failed, `addWaiting` resumes the drafts after "重试".
    if (!this.isShown || this.#setup.loadError.peek() || !this.#wantsDrafts) return;
    this.#wantsDrafts = false;
    const added = this.#setup.drafts.resume();
    if (added.length > 0) this.#selected.select(added[0]);
  }

  override close(): void {
    if (this.isShown) this.#queue.dropFiles(this.#waitingFiles);
    super.close();
  }
}
