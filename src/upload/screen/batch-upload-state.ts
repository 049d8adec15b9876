import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import type { ApiError } from '../../net/api-error.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { bindPhone } from '../gates/bind-phone.tsx';
import { ItemActions } from '../item/item-actions.ts';
import { skippedText } from '../queue/stage-item.ts';
import { gateCode } from '../queue/upload-failures.ts';
import { isFinishedItem, isOpenItem, isSubmittableItem, type UploadQueueItem } from '../queue/upload-item.ts';
import { uploadQueueOf } from '../queue/upload-queue-of.ts';
import { uploadSettingsOf } from '../upload-settings-cache.ts';
import { PageSetup } from './page-setup.ts';
import { PictureAdding } from './picture-adding.ts';
import { SelectedItem } from './selected-item.ts';
import { askAboutOriginals, confirmSecondWork, showMissingTagsDialog } from './upload-dialogs.tsx';

/** What the page shows. `waiting`: nothing, as the picker or a question lies over it, or is about to open. */
export type UploadMode =
  'waiting' | 'loading' | 'error' | 'phoneGate' | 'preparing' | 'complete' | 'list' | 'empty';

/** The page on which pictures are picked, described and published. The queue itself outlives it. */
export class BatchUploadState extends ScreenState {
  readonly app: AppScope;
  readonly queue;
  readonly selected: SelectedItem;
  readonly setup: PageSetup;
  readonly adding: PictureAdding;
  readonly actions: ItemActions;
  /** On until it is clear whether the page begins with the picker, a question or neither. */
  readonly #isOpening = signal(false);
  readonly #notice = signal('');
  /** Says how many pictures were skipped by "全部上传". */
  readonly notice: ReadonlySignal<string> = this.#notice;
  #hasStarted = false;
  #isHandlingGate = false;

  constructor(app: AppScope, leave: () => void) {
    super();
    this.app = app;
    this.queue = uploadQueueOf(app);
    this.selected = new SelectedItem(this.queue.items);
    this.setup = this.include(new PageSetup(app));
    this.adding = this.include(new PictureAdding(app, this.setup, this.selected, leave));
    this.actions = this.include(new ItemActions(app, this.queue));
  }

  readonly mode: ReadonlySignal<UploadMode> = computed(() => {
    if (this.#isOpening.value || this.adding.isWaiting.value) return 'waiting';
    if (this.setup.isLoading.value) return 'loading';
    if (this.setup.loadError.value) return 'error';
    if (this.setup.phoneGate.value?.isRequired) return 'phoneGate';
    if (this.adding.preparing.isRunning.value) return 'preparing';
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

  override close(): void {
    // Pictures that the service has accepted don't need the app any more.
    const isSending = this.queue.items
      .peek()
      .some(({ now }) => now.stage === 'staging' || now.stage === 'uploading');
    if (this.isShown && isSending) showSnackMessage('上传会继续，请先不要关闭 Tavlo');
    super.close();
  }

  async load(): Promise<void> {
    this.register(this.selected.item.subscribe((item) => this.queue.batch.focusItem(item)));
    this.register(
      this.queue.messages.gateError.subscribe((error) => error && void this.#handleGateError(error)),
    );
    this.register(this.queue.messages.notice.subscribe((notice) => notice && this.#tell(notice)));
    this.register(
      this.queue.messages.isElsewhere.subscribe(
        (isElsewhere) => isElsewhere && showSnackMessage('上传已转到另一个窗口继续。'),
      ),
    );
    // No picker opens without a tap: then there is time to find out what an earlier run has left.
    const mayStart = this.#isPickerDue && !this.setup.isGateClosed && this.app.deps.canOpenPicker();
    this.#isOpening.value = mayStart;
    // Unfinished uploads are offered before new photos, which needs the setup to be loaded.
    const isSetupKnown = uploadSettingsOf(this.app).setup.peek().config !== undefined;
    const startsAtOnce = mayStart && (isSetupKnown || !(await this.queue.left.hasUnfinishedUploads()));
    if (!this.isShown) return;
    this.#isOpening.value = startsAtOnce;
    this.#loadSetup(!startsAtOnce);
    if (startsAtOnce) await this.#start();
  }

  #tell(notice: string): void {
    this.queue.messages.say('');
    showSnackMessage(notice);
  }

  get #isPickerDue(): boolean {
    return this.queue.items.peek().length === 0 && !this.setup.tools.peek().videoEntryOn;
  }

  /** Begins with the cached setup, while the current one is loading. */
  async #start(): Promise<void> {
    try {
      await this.setup.askForSettings();
      if (!this.isShown || this.#hasStarted) return;
      this.#hasStarted = true;
      await this.setup.drafts.takeKnown();
    } finally {
      this.#isOpening.value = false;
    }
    await this.adding.begin();
  }

  #loadSetup(starts: boolean): void {
    this.setup.load(async () => {
      await this.#goOn(starts);
      await this.adding.compareRest();
    });
  }

  /** Runs when the setup is loaded. */
  async #goOn(starts: boolean): Promise<void> {
    if ((await this.adding.addWaiting()) || !starts) return;
    if (!this.setup.isGateClosed) await this.setup.askForSettings();
    if (!this.isShown || this.#hasStarted || this.setup.isGateClosed) return;
    if (this.adding.preparing.isRunning.peek()) return;
    this.#hasStarted = this.setup.canResume || this.#isPickerDue;
    if (this.#hasStarted) await this.adding.begin();
  }

  retrySetup(): void {
    this.#loadSetup(true);
  }

  select(item: UploadQueueItem | undefined): void {
    this.#notice.value = '';
    this.selected.select(item);
  }

  /** True while something that the user has asked for is still under way: the work would lack it. */
  #mustWait(items: readonly UploadQueueItem[]): boolean {
    const { actions } = this;
    const steps: [name: string, isOpen: (item: UploadQueueItem) => boolean][] = [
      ['图片处理', (item) => actions.isBeingCut(item)],
      ['动作分析', (item) => actions.pose.isAbout(item)],
      ['新 Tag 或新地点的添加', (item) => actions.isAwaiting(item)],
      ['无损原图的确认', (item) => actions.originalArchive.isAbout(item)],
    ];
    const open = steps.find(([, isOpen]) => items.some(isOpen));
    if (open) showSnackMessage(`${open[0]}还没有完成，请稍后再上传。`);
    return open !== undefined;
  }

  async submit(item: UploadQueueItem): Promise<void> {
    if (this.#mustWait([item])) return;
    const missing = this.queue.requestSubmit(item);
    if (missing.length > 0) return showMissingTagsDialog(missing);
    const items = this.queue.items.peek();
    const isOpen = ({ now }: UploadQueueItem) => isOpenItem(now);
    const place = items.indexOf(item);
    const next = items.slice(place + 1).find(isOpen) ?? items.slice(0, place).findLast(isOpen);
    this.select(next ?? item);
  }

  /** "重试": publishes a refused picture with the user's corrections. */
  async retry(item: UploadQueueItem): Promise<void> {
    if (this.#mustWait([item])) return;
    if (item.now.mayBePublished && !(await confirmSecondWork())) return;
    if (!this.isShown) return;
    const missing = this.queue.retryItem(item);
    if (missing.length > 0) await showMissingTagsDialog(missing);
  }

  submitAll(): void {
    if (this.#mustWait(this.queue.items.peek())) return;
    const skipped = this.queue.requestSubmitAll();
    this.#notice.value = skipped > 0 ? skippedText(skipped) : '';
  }

  /** After a finished batch: opens the picker for the next one. */
  continueAfterBatch(): void {
    this.queue.clearFinished();
    if (!this.setup.tools.peek().videoEntryOn) void this.adding.pickImages({ leavesWithNothing: true });
  }

  async #handleGateError(error: ApiError): Promise<void> {
    if (this.#isHandlingGate) return;
    this.#isHandlingGate = true;
    try {
      if (error.code === 'phone_verification_required') await this.bindPhone(error.message);
      else if (error.code === 'membership_required' && this.#wantsOriginals)
        await this.#offerWithoutOriginals(error.message);
      else await this.app.handleApiErrorWithRecovery(error, { returnTo: '/upload' });
    } finally {
      // The user is asked once for each refusal: the next one is a new error.
      this.queue.messages.clearGateError();
      this.#isHandlingGate = false;
    }
  }

  get #wantsOriginals(): boolean {
    return this.queue.items.peek().some(({ now }) => now.errorCode === gateCode && now.originalArchive);
  }

  /** The membership has ended since the user chose to keep untouched files. */
  async #offerWithoutOriginals(message: string): Promise<void> {
    const goesWithout = await askAboutOriginals(message);
    if (!this.isShown || goesWithout === undefined) return;
    if (goesWithout) this.queue.retryWithoutOriginals();
    else this.app.openRoute(this.queue.batch.rules.peek().originalArchiveVipPath);
  }

  /** True unless the service still asks for a phone number. */
  async bindPhone(lead = ''): Promise<boolean> {
    if (!(await bindPhone(lead)) || !this.isShown) return false;
    const isOpen = await this.setup.checkPhoneGate();
    if (isOpen) this.queue.retryGateFailures();
    if (isOpen && this.isShown) void this.adding.addWaiting();
    return isOpen;
  }
}
