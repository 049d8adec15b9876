/*
 * Keeps the state of a three-step publishing page: one picture choice, one optional editor
 * session, one exporter and the captions. The fetched configuration arrives in `accept`, which
 * loads the list of works and creates the session if the editor feature is on; without a session,
 * step 2 opens another path and only works are saved. Steps change through `#enter`, which brings
 * the session's pictures in line with the choice first. Both ways of saving end in `#save`, which
 * notes what was exported, so that `loss` can tell what leaving would cost. `endPost` swaps
 * session and exporter for new ones before it closes the old.
 */
import { batch, computed, effect, type ReadonlySignal, type Signal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import type { AppDependencies } from '../../platform/dependencies.ts';
import { PageState } from '../../state/page-state.ts';
import { showConfirmDialog } from '../../ui/layers/dialogs.tsx';
import { copyTextWithSnack, showSnackMessage } from '../../ui/layers/messages.tsx';
import { asJsonMap, type JsonObject, jsonIntOrNull } from '../../values/json.ts';
import { ImageExport } from '../export/image-export.ts';
import { startPictureWork } from '../pixels/picture-work.ts';
import { readEditorConfig } from '../session/editor-config.ts';
import { EditorSession } from '../session/editor-session.ts';
import { PictureSources } from '../session/picture-sources.ts';
import { Captions, type CaptionsApp } from './captions/captions.ts';
import { PictureChoice } from './choice/picture-choice.ts';
import { PublishApi } from './publish-api.ts';

type AssistantApp = CaptionsApp &
  Pick<AppScope, 'api' | 'handleApiErrorWithRecovery' | 'isNativeFeatureOn' | 'openPath'>;

/** 选图, 修图, 文案. */
export type AssistantStep = 1 | 2 | 3;

/**
 * `saveAllImages` asks this while a collage shows a whole picture of which only a slice is masked.
 * Any answer but true leaves everything unsaved.
 */
const confirmBareCollage = (): Promise<boolean> =>
  showConfirmDialog({
    title: '拼图里有没遮住的地方',
    message: '拼图用的是整张图，切开后在切片上打的码，拼图里没有。要遮住，先移除拼图，再重新生成。',
    confirmLabel: '仍然保存',
    cancelLabel: '先不保存',
    confirmTestId: 'pcp-save-bare',
  });

const confirmDropPost = (): Promise<boolean> =>
  showConfirmDialog({
    message: '这组图还没有全部存到相册。要放弃吗？',
    confirmLabel: '放弃',
    cancelLabel: '留下',
    danger: true,
    confirmTestId: 'pc-drop-post',
  });

/** The publishing assistant: choosing pictures, editing them, and writing the texts. */
export class PublishAssistantState extends PageState<JsonObject> {
  readonly #app: AssistantApp;
  readonly #api: PublishApi;
  /** The publishing configuration. */
  readonly config = this.reply;
  /**
   * Each limit falls back by itself: until the configuration arrives, or when a value can't be
   * read as an integer, 9 and 100 apply.
   */
  readonly limits = computed(() => {
    const { max_images, note_max } = asJsonMap(this.config.value?.limits);
    return { maxImages: jsonIntOrNull(max_images) ?? 9, noteMax: jsonIntOrNull(note_max) ?? 100 };
  });
  readonly choice: PictureChoice;
  readonly captions: Captions;
  /**
   * A signal, since `endPost` puts a new exporter here. Take the exporter from the signal for each
   * use instead of keeping it.
   */
  readonly #exporter: Signal<ImageExport>;
  readonly exporter: ReadonlySignal<ImageExport>;
  readonly #session = signal<EditorSession | undefined>(undefined);
  /** `undefined` when the editor is switched off. */
  readonly session: ReadonlySignal<EditorSession | undefined> = this.#session;
  readonly #step = signal<AssistantStep>(1);
  readonly step: ReadonlySignal<AssistantStep> = this.#step;
  /**
   * The furthest step reached so far. It is only ever raised, so going back to step 1 leaves the
   * later steps open as long as there are pictures.
   */
  readonly #maxStep = signal<AssistantStep>(1);
  /** Edited pictures stay even when nothing is selected any more. */
  readonly hasPictures = computed(
    () => this.choice.count.value > 0 || this.session.value?.hasEdits.value === true,
  );

  /** Everything that makes up the post, for comparing: equal for the same pictures, order and texts. */
  readonly #post = computed((): readonly unknown[] => {
    // A flat list, so that `loss` can compare it place by place with `===`. Recipes and collage
    // settings thus count as unchanged only while they are the same objects. Without a session the
    // last two entries are undefined.
    const { images, collage, isChanging } = this.session.value ?? {};
    return [
      ...this.choice.sources.value,
      ...(images?.value.flatMap(({ id, recipe }) => [id, recipe.value]) ?? []),
      ...this.captions.settings.words.value,
      collage?.isUnmade.value && collage.settings.value,
      isChanging?.value,
    ];
  });
  /** `#post` at the last complete export. */
  readonly #savedPost = signal<readonly unknown[]>([]);

  /** What would be lost by leaving, as the end of a sentence; empty when that is nothing. */
  readonly loss = computed(() => {
    // A single chosen picture doesn't count as a loss, but two do. With two pictures and own
    // words, nothing saved and an export running, the result is "选图、填写的文字就没有了，图片就不再继续保存了。".
    const session = this.session.value;
    const isEdited = session?.hasEdits.value || session?.isChanging.value || session?.collage.isUnmade.value;
    const parts = [
      this.choice.count.value > 1 && '选图',
      isEdited && '修图',
      this.captions.settings.hasOwnWords.value && '填写的文字',
    ].filter((part) => part);
    const saved = this.#savedPost.value;
    const isSaved = this.#post.value.every((part, place) => part === saved[place]);
    const losses = [
      parts.length > 0 && !isSaved && `${parts.join('、')}就没有了`,
      this.exporter.value.busy.value && '图片就不再继续保存了',
    ].filter((text) => text);
    return losses.length > 0 ? `${losses.join('，')}。` : '';
  });

  constructor(app: AssistantApp) {
    const recover: AssistantApp['handleApiErrorWithRecovery'] = (error) =>
      app.handleApiErrorWithRecovery(error, { returnTo: '/mini-apps' });
    super(recover);
    this.#app = app;
    this.#api = new PublishApi(app.api);
    this.#exporter = signal(new ImageExport(app.deps));
    this.exporter = this.#exporter;
    this.captions = this.include(new Captions(app, this.#api, recover));
    // Passed on as a signal, because the configuration comes only after the constructor has run.
    const maxImages = computed(() => this.limits.value.maxImages);
    this.choice = this.include(new PictureChoice({ api: this.#api, phone: app.deps, maxImages, recover }));
    // Looks the two up when it runs, not now: by then `endPost` may have replaced them, and the
    // session doesn't exist yet.
    this.register(() => {
      this.#exporter.peek().close();
      this.#session.peek()?.close();
    });
    // Has to come last: its effects run at once and read `loss`, which needs `choice`, `captions`
    // and `exporter`.
    this.#guardWork(app.deps);
  }

  /** The post exists only in this page: keeps the screen on while saving, and asks before the page closes. */
  #guardWork({ unfinishedWork }: Pick<AppDependencies, 'unfinishedWork'>): void {
    // Stopping an effect doesn't take back its last call, so both requests are withdrawn here.
    this.register(() => {
      unfinishedWork.keepAwake(this, false);
      unfinishedWork.askBeforeLeaving(this, '');
    });
    this.register(effect(() => unfinishedWork.keepAwake(this, this.exporter.value.busy.value)));
    // An empty `loss` stays empty instead of getting the opening words, so there is nothing to
    // ask. Two chosen pictures give "现在更新，发布助手里的选图就没有了。".
    const ofUpdate = computed(() => this.loss.value && `现在更新，发布助手里的${this.loss.value}`);
    this.register(effect(() => unfinishedWork.askBeforeLeaving(this, ofUpdate.value)));
  }

  protected fetch(signal: AbortSignal): Promise<JsonObject> {
    return this.#api.fetchPublishConfig(signal);
  }

  protected override accept({ edit }: JsonObject): void {
    void this.choice.list.load(undefined);
    // If a configuration is accepted again, the present session stays, and with it the user's
    // edits.
    if (!this.#session.peek() && this.#app.isNativeFeatureOn('publish_edit'))
      this.#session.value = this.#newSession(edit);
  }

  #newSession(edit: unknown): EditorSession {
    return new EditorSession({
      config: readEditorConfig(edit),
      fetchWorkDetail: (workId) => this.#api.fetchWorkDetail(workId),
      fetchBytes: (link) => this.#api.fetchBytes(link),
      // Deselect them too, so that no text is written for them.
      onGone: (sourceKeys) => this.choice.drop(sourceKeys),
    });
  }

  readonly hasUnsavedWork = (): boolean => this.loss.peek() !== '';

  /** Ends this post. The pictures chosen next begin a new one. */
  async endPost(): Promise<void> {
    // Both are fetched before the dialog, so that the ones checked here are also the ones closed
    // at the end.
    const [session, exporter] = [this.#session.peek(), this.#exporter.peek()];
    // Only edited pictures that this exporter hasn't saved lead to the question; unedited ones can
    // be chosen again. Without a session only a running export does.
    const isMissing = session?.images
      .peek()
      .some((image) => image.edited.peek() && !exporter.hasSaved(image));
    if ((isMissing || exporter.busy.peek()) && !(await confirmDropPost())) return;
    // In one batch, so that no effect sees the emptied choice together with the old session or
    // exporter.
    batch(() => {
      this.choice.clear();
      this.captions.startAnew();
      this.#exporter.value = new ImageExport(this.#app.deps, exporter);
      if (session) this.#session.value = this.#newSession(this.config.peek()?.edit);
    });
    // Closed only after the signals hold the new ones, so that nothing drawn from the signals uses
    // a closed session.
    exporter.close();
    session?.close();
  }

  /**
   * Uses `.value`, so a component that calls this is drawn again when the answer may change. While
   * the session is changing, every step is barred, even the first. Without a session, step 2 needs
   * a chosen work, since the other path takes only work ids. Otherwise a step must have been
   * reached before: at first only `continueFromPick` leads onwards.
   */
  canGoTo(step: AssistantStep): boolean {
    if (this.session.value?.isChanging.value) return false;
    if (step === 1) return true;
    if (step === 2 && !this.session.value) return this.choice.chosenWorks.value.length > 0;
    return this.#maxStep.value >= step && this.hasPictures.value;
  }

  goToStep(step: AssistantStep): void {
    if (!this.canGoTo(step)) return;
    if (step === 3) void this.enterCaptionStep();
    else if (step === 2 && !this.#session.peek()) {
      // Works with the ids 12 and 7 give `?ids=12,7`, in the order of `chosenWorks`. Pictures from
      // the device aren't passed on.
      const ids = this.choice.chosenWorks.peek().map(({ imageId }) => imageId);
      this.#app.openPath(`/mini-apps/publish/edit?ids=${ids.join(',')}`);
    } else this.#enter(step);
  }

  /** Continues with the chosen pictures: to the editor, or without it to the texts. */
  continueFromPick(): void {
    // Doesn't ask `canGoTo`, as this is how a step is reached for the first time.
    if (this.choice.count.peek() === 0) return;
    if (this.#session.peek()) this.#enter(2);
    else void this.enterCaptionStep();
  }

  async enterCaptionStep(): Promise<void> {
    const session = this.#session.peek();
    if (!this.hasPictures.peek() || session?.isChanging.peek()) return;
    const settling = session?.settle();
    // `settle` may have to be waited for. If it fails, or the page is no longer shown afterwards,
    // the step stays as it is.
    if (settling && !((await settling) && this.isShown)) return;
    // Must come before `captions.enter`: it updates the session's pictures, whose number and edit
    // summary are handed over below.
    this.#enter(3);
    const { chosenWorks, devicePicks, count } = this.choice;
    // The session's count comes first, as slices and collages change it: three chosen pictures,
    // one of them cut in two, make 4. With no session, or an empty one, the number chosen counts.
    this.captions.enter({
      works: chosenWorks.peek(),
      deviceKeys: devicePicks.peek().map(({ source }) => source.key),
      publishCount: session?.images.peek().length || count.peek(),
      edit: session?.editSummary,
    });
  }

  #enter(step: AssistantStep): void {
    const session = this.#session.peek();
    // The error names pictures by their number, which may change now.
    const exporter = this.#exporter.peek();
    if (step !== this.#step.peek() && exporter.errorText.peek())
      exporter.showError('上次有图片没有保存。再点保存只补没保存的。');
    // Going back to step 1 leaves the session's pictures alone; they are matched with the choice
    // on the way forward. The histories are cleared on each call, so undo never reaches back past
    // a change of step.
    batch(() => {
      if (step > 1) session?.syncPickedImages(this.choice.entries());
      session?.clearHistories();
      this.#step.value = step;
      if (step > this.#maxStep.peek()) this.#maxStep.value = step;
    });
  }

  async copyGeneratedText(): Promise<void> {
    const text = this.captions.copyText();
    if (text) await copyTextWithSnack(this.#app.deps.clipboard, text);
    else showSnackMessage('先生成文案，再复制');
  }

  async saveAllImages(): Promise<void> {
    const session = this.#session.peek();
    if (!session || (session.hasBareCollage && !(await confirmBareCollage()))) return;
    // A work may have been deleted meanwhile. None is added here, as it would be saved unseen and unmasked.
    session.dropUnpickedImages(this.choice.entries());
    await this.#save((exporter) => exporter.saveAllImages(session));
  }

  async saveWorkImages(): Promise<void> {
    const works = this.choice.chosenWorks.peek().map(({ imageId, imageUrl }) => ({
      workId: imageId,
      imageUrl: imageUrl.peek(),
    }));
    const sources = this.choice.sources.peek();
    // Covers the reading of all files, and is ended below even if saving throws.
    const work = startPictureWork();
    const files = new PictureSources(this.#api, work, readEditorConfig(this.config.peek()?.edit).maxSide);
    // Relies on being asked only for ids from `works`; for another id `find` would give nothing to
    // open.
    const fetchFile = async (id: string) =>
      (await files.openSaved(sources.find(({ workId }) => workId === id)!)).file;
    await this.#save((exporter) => exporter.saveWorkImages(works, fetchFile)).finally(() => work.end());
  }

  async #save(save: (exporter: ImageExport) => Promise<boolean>): Promise<void> {
    // The post is noted before the wait. A mark added during the export gives a new recipe, so it
    // still counts as unsaved afterwards.
    const [exporter, post] = [this.#exporter.peek(), this.#post.peek()];
    if (await save(exporter)) this.#savedPost.value = post;
    // The error shows only in the last step: tell users who have gone to another one.
    if (this.step.peek() < 3) showSnackMessage(exporter.errorText.peek());
  }
}
