import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import { SettingsApi } from '../../account/settings/settings-api.ts';
import type { UploadPreferences } from '../../account/settings/upload-preferences.ts';
import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import type { PickedImage } from '../../platform/dependencies.ts';
import { generalFailure } from '../../state/page-state.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { loadTagTree } from '../../state/tag-catalogue.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { bindPhone } from '../gates/bind-phone.tsx';
import { pickGalleryImages } from '../gates/pick-gallery-images.ts';
import { showUploadSettingsPrompt } from '../gates/upload-settings-prompt.ts';
import { ItemActions } from '../item/item-actions.ts';
import {
  isFinishedItem,
  isOpenItem,
  isRefusedItem,
  isSubmittableItem,
  type UploadQueueItem,
} from '../queue/upload-item.ts';
import { uploadQueueOf } from '../queue/upload-queue-of.ts';
import { offerSimilarityCheck } from '../similarity/similarity-check-dialog.tsx';
import { UploadToolSwitches } from '../upload-config.ts';
import {
  fetchPhoneGate,
  fetchUploadConfig,
  needsSettingsPrompt,
  type UploadPhoneGate,
  uploadSettingsOf,
} from '../upload-settings-cache.ts';
import { pickVideoFrames, showAddSheet } from '../video/pick-video-frames.tsx';
import { DraftResuming } from './draft-resuming.ts';
import { PreparingBatch } from './preparing-batch.ts';
import { SelectedItem } from './selected-item.ts';
import { showMissingTagsDialog, showStagingFailure } from './upload-dialogs.tsx';
import { showUploadResumeDialog } from './upload-resume-dialog.tsx';

/** What the page shows. `waiting`: something lies over it, or is about to. */
export type UploadMode =
  'waiting' | 'loading' | 'error' | 'phoneGate' | 'preparing' | 'complete' | 'list' | 'empty';

/** The page on which pictures are picked, described and published. The queue itself outlives it. */
export class BatchUploadState extends ScreenState {
  readonly app: AppScope;
  readonly queue;
  readonly #settings;
  readonly #leave: () => void;
  readonly selected: SelectedItem;
  readonly preparing: PreparingBatch;
  readonly drafts: DraftResuming;
  readonly actions: ItemActions;
  readonly #phoneGate = signal<UploadPhoneGate | undefined>(undefined);
  readonly phoneGate: ReadonlySignal<UploadPhoneGate | undefined> = this.#phoneGate;
  readonly #isLoading = signal(true);
  readonly #loadError = signal('');
  readonly loadError: ReadonlySignal<string> = this.#loadError;
  /** The picker, a question or the way out lies over an empty page. */
  readonly #isWaiting = signal(false);
  readonly #notice = signal('');
  /** About the pictures that could not be published. */
  readonly notice: ReadonlySignal<string> = this.#notice;
  readonly tools: ReadonlySignal<UploadToolSwitches>;
  #preferences: UploadPreferences | undefined;
  #setupLoad: Promise<void> = Promise.resolve();
  #isSetUp = false;
  #wasAskedForSettings = false;
  #hasStarted = false;
  #wereDraftsOffered = false;
  #wantsDrafts = false;
  #isHandlingGate = false;
  /** The browser would open a second picker behind the first. */
  #isPicking = false;
  /** Picked while the page could not take them yet. */
  #waitingFiles: readonly PickedImage[] = [];

  constructor(app: AppScope, leave: () => void) {
    super();
    this.app = app;
    this.#leave = leave;
    this.queue = uploadQueueOf(app);
    this.#settings = uploadSettingsOf(app);
    this.selected = new SelectedItem(this.queue.items);
    this.preparing = new PreparingBatch(this.queue);
    this.drafts = new DraftResuming(this.queue, this.#settings);
    this.actions = new ItemActions(app, this.queue);
    this.register(() => this.actions.close());
    this.tools = computed(
      () =>
        new UploadToolSwitches(
          this.queue.config.value ?? this.#settings.setup.value.config,
          app.isNativeFeatureOn('upload_tools'),
        ),
    );
  }

  readonly mode: ReadonlySignal<UploadMode> = computed(() => {
    if (this.#isWaiting.value) return 'waiting';
    if (this.#isLoading.value) return 'loading';
    if (this.#loadError.value) return 'error';
    if (this.#phoneGate.value?.isRequired) return 'phoneGate';
    if (this.preparing.isRunning.value) return 'preparing';
    const items = this.queue.items.value;
    if (items.length === 0) return 'empty';
    return items.every(({ now }) => isFinishedItem(now)) ? 'complete' : 'list';
  });
  readonly doneCount = computed(
    () => this.queue.items.value.filter(({ now }) => now.stage === 'done').length,
  );
  readonly submittableCount = computed(
    () => this.queue.items.value.filter(({ now }) => isSubmittableItem(now)).length,
  );

  /** From before the page was opened. */
  get #knowsSetup(): boolean {
    return this.#settings.setup.peek().config !== undefined;
  }

  get #isGateClosed(): boolean {
    return this.#phoneGate.peek()?.isRequired === true;
  }

  get #isQueueEmpty(): boolean {
    return this.queue.items.peek().length === 0;
  }

  async load(): Promise<void> {
    const { phoneGate, preferences } = this.#settings.setup.peek();
    this.#phoneGate.value = phoneGate;
    this.#preferences = preferences;
    this.register(this.selected.item.subscribe((item) => this.queue.focusItem(item)));
    this.register(this.queue.gateError.subscribe((error) => error && void this.#handleGateError(error)));
    this.register(this.queue.notice.subscribe((notice) => notice && this.#tell(notice)));
    this.register(
      this.queue.isElsewhere.subscribe(
        (isElsewhere) => isElsewhere && showSnackMessage('上传已转到另一个窗口继续。'),
      ),
    );
    // Without a tap no picker opens: there is time then to find out what an earlier run has left.
    const mayPick = !this.tools.peek().videoEntryOn && this.app.deps.canOpenPicker();
    const mayStart = this.#isQueueEmpty && !this.#isGateClosed && mayPick;
    this.#isWaiting.value = mayStart;
    // What was left unfinished is offered before new photos: that takes the setup.
    const startsAtOnce = mayStart && (this.#knowsSetup || !(await this.queue.hasUnfinishedUploads()));
    if (!this.isShown) return;
    this.#isWaiting.value = startsAtOnce;
    this.#setupLoad = this.#loadSetup({ thenStarts: !startsAtOnce });
    if (!startsAtOnce) return;
    try {
      await this.#start();
    } finally {
      this.#isWaiting.value = false;
    }
  }

  #tell(notice: string): void {
    this.queue.say('');
    showSnackMessage(notice);
  }

  /** From what is known already, while the setup still loads. */
  async #start(): Promise<void> {
    await this.#askForSettings();
    if (!this.isShown || this.#hasStarted) return;
    this.#hasStarted = true;
    const { drafts } = this.#settings.setup.peek();
    if (drafts && !this.drafts.hasAny.peek()) await this.drafts.take(drafts);
    if (this.#canResume) await this.offerDrafts();
    else await this.pickImages({ leavesWithNothing: true });
  }

  async #loadSetup({ thenStarts = true } = {}): Promise<void> {
    this.#isSetUp = false;
    batch(() => {
      this.#isLoading.value = true;
      this.#loadError.value = '';
    });
    try {
      await this.#fetchSetup();
      this.#isSetUp = true;
      this.#isLoading.value = false;
      if (this.isShown) await this.#goOn(thenStarts);
    } catch (error) {
      if (!this.isShown) return;
      batch(() => {
        this.#isLoading.value = false;
        this.#loadError.value = error instanceof ApiError ? error.message : generalFailure;
      });
      if (!(error instanceof ApiError)) throw error;
      await this.app.handleApiErrorWithRecovery(error, { returnTo: '/upload' });
    }
  }

  async #fetchSetup(): Promise<void> {
    const { api } = this.queue;
    const settings = new SettingsApi(this.app.api);
    const [phoneGate, config, tagTree, preferences] = await Promise.all([
      fetchPhoneGate(api),
      fetchUploadConfig(api),
      loadTagTree(this.app.api),
      // Without them nothing is asked before an upload.
      this.#wasAskedForSettings ? this.#preferences : settings.fetchUploadSettings().catch(() => undefined),
    ]);
    // Somebody else may have signed in since.
    if (!this.isShown) return;
    if (!this.#wasAskedForSettings) this.#preferences = preferences;
    this.#settings.update({ phoneGate, config, preferences: this.#preferences });
    batch(() => {
      this.#phoneGate.value = phoneGate;
      const tools = new UploadToolSwitches(config, this.app.isNativeFeatureOn('upload_tools'));
      this.queue.prepare(config, tagTree, tools.isEnabled);
    });
    if (this.tools.peek().isOn('drafts_resume') && !phoneGate.isRequired)
      await this.drafts.redetect().catch(() => {});
  }

  /** With what had to wait for the setup. */
  async #goOn(starts: boolean): Promise<void> {
    const files = this.#waitingFiles;
    this.#waitingFiles = [];
    if (files.length > 0) return this.#accept(files);
    if (this.#wantsDrafts) return this.#resumeDrafts();
    if (!starts) return;
    if (!this.#isGateClosed) await this.#askForSettings();
    if (!this.isShown || this.#hasStarted || this.#isGateClosed || this.preparing.isRunning.peek()) return;
    const isPickerDue = this.#isQueueEmpty && !this.tools.peek().videoEntryOn;
    this.#hasStarted = this.#canResume || isPickerDue;
    if (this.#canResume) await this.offerDrafts();
    else if (isPickerDue) await this.pickImages({ leavesWithNothing: true });
  }

  retrySetup(): void {
    this.#setupLoad = this.#loadSetup();
  }

  async #askForSettings(): Promise<void> {
    const preferences = this.#preferences;
    if (this.#wasAskedForSettings || !preferences || !needsSettingsPrompt(preferences)) return;
    this.#wasAskedForSettings = true;
    const asked = { ...preferences, firstPromptNeeded: false, locationPromptNeeded: false };
    this.#settings.update({ preferences: asked });
    if (!(await showUploadSettingsPrompt(this.app, preferences, this.closed)) || !this.isShown) return;
    // Its own last step may be this question.
    if (!this.#isSetUp) await this.#setupLoad;
    if (!this.isShown) return;
    // What was chosen there is what new pictures start with.
    const config = await fetchUploadConfig(this.queue.api).catch(() => undefined);
    const tagTree = this.queue.tagTree.peek();
    if (config && tagTree) this.queue.prepare(config, tagTree, this.queue.toolsOn.peek());
  }

  get #limit(): number {
    return this.queue.config.peek()?.maxDraftsPerUser ?? 0;
  }

  /** How many more may come in. */
  get #room(): number {
    return this.#limit > 0 ? this.#limit - this.queue.notDoneCount.peek() : Number.POSITIVE_INFINITY;
  }

  async pickImages({ leavesWithNothing = false } = {}): Promise<void> {
    if (this.#room <= 0) return showSnackMessage(this.queue.config.peek()!.fullBatchText);
    // The browser opens a picker only in answer to a tap: without one, the page offers its button.
    if (!this.app.deps.canOpenPicker() || this.#isPicking) return;
    const before = this.#isWaiting.peek();
    this.#isWaiting.value = before || leavesWithNothing;
    try {
      this.#isPicking = true;
      const room = Number.isFinite(this.#room) ? this.#room : undefined;
      const files = await pickGalleryImages(this.app, room).finally(() => {
        this.#isPicking = false;
      });
      if (!files) return;
      // An empty page with its buttons would look as if nothing had been picked.
      if (files.length > 0) this.#isWaiting.value ||= this.#isQueueEmpty;
      // The phone may take its files back at any time.
      const kept = await this.queue.keepFiles(files);
      if (!this.isShown) return this.queue.dropFiles(kept);
      if (kept.length > 0) return await this.#accept(kept);
      // Meanwhile the service may have said that there is another way than photos.
      const isWanted =
        !this.#isQueueEmpty || this.preparing.isRunning.peek() || this.tools.peek().videoEntryOn;
      if (!leavesWithNothing || isWanted) return;
      this.#leave();
    } finally {
      this.#isWaiting.value = false;
    }
  }

  /** "＋": from the gallery or, where that is offered, out of a video. */
  async addMore(): Promise<void> {
    const source = this.tools.peek().videoEntryOn ? await showAddSheet() : 'gallery';
    if (!this.isShown) return;
    if (source === 'video') await this.pickVideoFrames();
    else if (source) await this.pickImages();
  }

  async pickVideoFrames(): Promise<void> {
    const config = this.queue.config.peek();
    if (!config || this.#isPicking) return;
    if (this.#room <= 0) return showSnackMessage(config.fullBatchText);
    this.#isPicking = true;
    const frames = await pickVideoFrames(this.app, this.tools.peek(), config).finally(() => {
      this.#isPicking = false;
    });
    if (!frames || !this.isShown) return;
    // Drafts may have come in meanwhile.
    const taken = frames.slice(0, Math.max(0, this.#room));
    if (taken.length === 0) return showSnackMessage(config.fullBatchText);
    const before = this.queue.items.peek().at(-1);
    this.#isWaiting.value = this.#isQueueEmpty;
    const added = await this.queue.addVideoFrames(taken).finally(() => {
      this.#isWaiting.value = false;
    });
    if (added.length === 0) {
      if (this.isShown) showSnackMessage('图片没有载入，请重新选择视频。');
      return;
    }
    this.selected.select(added[0]);
    showSnackMessage(
      taken.length < frames.length
        ? `一次最多上传 ${this.#limit} 张，已从视频载入前 ${taken.length} 张。`
        : `已从视频载入 ${taken.length} 张图片。`,
    );
    void this.#prepare(added, before);
  }

  async #accept(files: readonly PickedImage[]): Promise<void> {
    if (!this.#isSetUp) await this.#setupLoad;
    if (!this.isShown) return this.queue.dropFiles(files);
    if (this.#loadError.peek() || this.#isGateClosed) {
      this.queue.dropFiles(this.#waitingFiles);
      this.#waitingFiles = files;
      return;
    }
    await this.#askForSettings();
    if (this.isShown && this.#canResume && !this.#wereDraftsOffered && this.#isQueueEmpty)
      await this.offerDrafts({ whileAdding: true });
    if (this.isShown) this.#addPickedFiles(files);
    else this.queue.dropFiles(files);
  }

  #addPickedFiles(files: readonly PickedImage[]): void {
    const room = Math.max(0, this.#room);
    const taken = files.slice(0, room);
    this.queue.dropFiles(files.slice(room));
    if (taken.length < files.length) {
      const outcome = taken.length > 0 ? `已加入前 ${taken.length} 张` : '请先上传或移出一些';
      showSnackMessage(`一次最多上传 ${this.#limit} 张，${outcome}。`);
    }
    if (taken.length === 0) return;
    const before = this.queue.items.peek().at(-1);
    const added = this.queue.addPickedFiles(taken);
    this.selected.select(added[0]);
    void this.#prepare(added, before);
  }

  /** `before`: the last picture that was there already. */
  async #prepare(added: readonly UploadQueueItem[], before: UploadQueueItem | undefined): Promise<void> {
    const taken = this.#withoutRefused(added);
    if (taken.length === 0) return;
    this.preparing.add(taken);
    await this.queue.waitWhileStaging(taken);
    if (!this.isShown) return;
    // A damaged photo shows only now.
    const items = this.#withoutRefused(taken);
    const failed = items.filter(
      (item) => this.queue.holds(item) && item.now.stage === 'failed' && item.now.errorCode !== 'gate',
    );
    if (failed.length > 0) {
      // What the user has sent on meanwhile is no longer part of the addition.
      this.queue.removeItems(items.filter(({ now }) => !now.submitRequested));
      this.preparing.end();
      return showStagingFailure(failed[0]!.now);
    }
    await this.preparing.waitForThumbnails(items);
    if (!this.isShown) return;
    this.preparing.endUnlessStoring();
    if (before && this.queue.holds(before)) this.queue.carryOverSceneAndRoleTags(before);
    await offerSimilarityCheck(this.app, this.queue, this.tools.peek(), items);
  }

  /** Photos that can't be uploaded leave alone, with their message. Gives the others. */
  #withoutRefused(added: readonly UploadQueueItem[]): readonly UploadQueueItem[] {
    const refused = added.filter(({ now }) => isRefusedItem(now));
    if (refused.length > 0) showSnackMessage(refused[0]!.now.errorMessage || '有图片不能上传。');
    this.queue.removeItems(refused);
    return added.filter((item) => !refused.includes(item));
  }

  get #canResume(): boolean {
    return this.tools.peek().isOn('drafts_resume') && this.drafts.hasAny.peek();
  }

  /** Until the user has taken them up, thrown them away or closed the question. */
  async offerDrafts({ whileAdding = false } = {}): Promise<void> {
    this.#wereDraftsOffered = true;
    const wasEmpty = this.#isQueueEmpty;
    let wantsOthers = wasEmpty;
    let status = '';
    while (this.isShown && this.#canResume) {
      this.#isWaiting.value = wasEmpty;
      const choice = await showUploadResumeDialog(this.drafts, status);
      if (!this.isShown) return;
      if (choice === 'resume' && this.drafts.pending.peek().length > 0) {
        this.#isWaiting.value = false;
        return this.#resumeDrafts();
      }
      if (choice === 'resume') {
        await this.drafts.redetect().catch(() => {});
        const isUnreadable = this.drafts.hasAny.peek() && this.drafts.pending.peek().length === 0;
        status = isUnreadable ? '缓存图片仍然无法读取，请稍后重新检测。' : '';
      } else if (choice === 'discard') {
        status = await this.drafts.discard();
        wantsOthers = true;
      } else {
        this.#isWaiting.value = false;
        if (!whileAdding && wasEmpty && this.#isQueueEmpty && !this.preparing.isRunning.peek()) this.#leave();
        return;
      }
    }
    this.#isWaiting.value = false;
    if (this.isShown && !whileAdding && wantsOthers && !this.tools.peek().videoEntryOn)
      await this.pickImages({ leavesWithNothing: wasEmpty });
  }

  async #resumeDrafts(): Promise<void> {
    this.#wantsDrafts = true;
    if (!this.#isSetUp) await this.#setupLoad;
    // A failed setup is tried again with a tap, and brings them in then.
    if (!this.isShown || this.#loadError.peek() || !this.#wantsDrafts) return;
    this.#wantsDrafts = false;
    const added = this.drafts.resume();
    if (added.length > 0) this.selected.select(added[0]);
  }

  select(item: UploadQueueItem | undefined): void {
    this.#notice.value = '';
    this.selected.select(item);
  }

  /** A work that is published before its pose is known would never get what was paid for. */
  #waitsForPose(items: readonly UploadQueueItem[]): boolean {
    const isWaiting = items.some((item) => this.actions.pose.isAbout(item));
    if (isWaiting) showSnackMessage('动作分析还没有完成，请稍后再上传。');
    return isWaiting;
  }

  async submit(item: UploadQueueItem): Promise<void> {
    if (this.#waitsForPose([item])) return;
    const missing = this.queue.requestSubmit(item);
    if (missing.length > 0) return showMissingTagsDialog(missing);
    const items = this.queue.items.peek();
    const isOpen = ({ now }: UploadQueueItem) => isOpenItem(now);
    const place = items.indexOf(item);
    const next = items.slice(place + 1).find(isOpen) ?? items.slice(0, place).findLast(isOpen);
    this.select(next ?? item);
  }

  submitAll(): void {
    if (this.#waitsForPose(this.queue.items.peek())) return;
    const skipped = this.queue.requestSubmitAll();
    this.#notice.value = skipped > 0 ? `有 ${skipped} 张必选 Tag 没选完，先跳过了，选好后再上传。` : '';
  }

  /** After a batch: the next one, if the user wants. */
  continueAfterBatch(): void {
    this.queue.clearFinished();
    if (!this.tools.peek().videoEntryOn) void this.pickImages({ leavesWithNothing: true });
  }

  async #handleGateError(error: ApiError): Promise<void> {
    if (this.#isHandlingGate) return;
    this.#isHandlingGate = true;
    try {
      if (error.code !== 'phone_verification_required') {
        await this.app.handleApiErrorWithRecovery(error, { returnTo: '/upload' });
        this.queue.clearGateError();
      } else if (await this.bindPhone(error.message)) this.queue.retryGateFailures();
    } finally {
      this.#isHandlingGate = false;
    }
  }

  /** True unless the service still asks for a phone number. */
  async bindPhone(lead = ''): Promise<boolean> {
    if (!(await bindPhone(lead)) || !this.isShown) return false;
    const phoneGate = await fetchPhoneGate(this.queue.api).catch(() => undefined);
    // Unknown: the service refuses again if it must.
    const isOpen = !phoneGate?.isRequired;
    if (!this.isShown) return isOpen;
    this.#settings.update({ phoneGate });
    this.#phoneGate.value = phoneGate;
    const files = this.#waitingFiles;
    if (isOpen && files.length > 0) {
      this.#waitingFiles = [];
      void this.#accept(files);
    }
    return isOpen;
  }

  override close(): void {
    if (this.isShown) this.queue.dropFiles(this.#waitingFiles);
    super.close();
  }
}
