import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../../app-scope.ts';
import { ApiError } from '../../../net/api-error.ts';
import { newRequestKey } from '../../../state/request-key.ts';
import { type ErrorRecovery, ScreenState } from '../../../state/screen-state.ts';
import { type JsonObject, textOrEmpty } from '../../../values/json.ts';
import type { PublishApi } from '../publish-api.ts';
import { CaptionHistory } from './caption-history.ts';
import { type CaptionRequest, captionRequest, type PostPictures } from './caption-request.ts';
import { type CaptionEngine, CaptionSettings } from './caption-settings.ts';
import { captionCopyText } from './caption-text.ts';
import { FocusChoice } from './focus-choice.ts';
import { PostTexts } from './post-texts.ts';

export type CaptionsApp = Pick<AppScope, 'deps' | 'session' | 'refreshBillingAccount'>;

const keyOf = ({ works, ...pictures }: PostPictures) =>
  JSON.stringify([works.map(({ imageId }) => imageId), pictures]);

/** The third step of the publishing assistant: what the texts shall be like, and those there are. */
export class Captions extends ScreenState {
  readonly #app: CaptionsApp;
  readonly #api: PublishApi;
  readonly #recover: ErrorRecovery;
  readonly settings = new CaptionSettings();
  readonly focus: FocusChoice;
  readonly history: CaptionHistory;
  readonly #texts = signal<PostTexts | undefined>(undefined);
  /** Nothing before the step was first reached. */
  readonly texts: ReadonlySignal<PostTexts | undefined> = this.#texts;
  readonly #estimate = signal<JsonObject | undefined>(undefined);
  /** The AI reads the tags of works: without one there is nothing for it. */
  readonly canUseAi = computed(
    () =>
      this.settings.choices.value.kind === 'caption' &&
      this.#estimate.value !== undefined &&
      this.texts.value !== undefined &&
      this.texts.value.pictures.works.length > 0,
  );
  /** What the user has chosen stays chosen: nobody pays who wanted it free. */
  readonly engine = computed((): CaptionEngine => {
    const { choices, staysFree } = this.settings;
    return this.canUseAi.value && !staysFree.value ? (choices.value.engine ?? 'ai') : 'template';
  });
  readonly #isPriceOpen = signal(false);
  /** The service has not said yet what the AI costs: until then nothing is called free. */
  readonly isPriceOpen: ReadonlySignal<boolean> = this.#isPriceOpen;
  readonly aiNotice = computed(() => {
    const { maximum, available } = this.#estimate.value ?? {};
    if (maximum === undefined || maximum === null) return 'AI 会结合 Tag 和作品缩略图生成，会扣积分。';
    const cost = `每次最多扣 ${textOrEmpty(maximum)} 积分，按实际用量结算`;
    return `AI 会结合 Tag 和所选作品的缩略图生成。${cost}；当前可用 ${textOrEmpty(available)} 积分。`;
  });
  readonly #isSeen = signal(true);
  /** Keys of requests without an answer, by content: they may have been paid, and go out under the same key again. */
  readonly #unanswered = new Map<string, string>();

  constructor(app: CaptionsApp, api: PublishApi, recover: ErrorRecovery) {
    super();
    this.#app = app;
    this.#api = api;
    this.#recover = recover;
    const session = app.session.peek();
    this.focus = new FocusChoice(api, () => app.session.peek() === session);
    this.history = new CaptionHistory(api, recover);
    this.register(() => {
      this.focus.close();
      this.history.close();
      this.#texts.peek()?.close();
    });
  }

  /** The user comes to the texts, or goes to another step or screen. */
  setSeen(isSeen: boolean): void {
    this.#isSeen.value = isSeen;
  }

  enter(pictures: PostPictures): void {
    const former = this.#texts.peek();
    // What is being written for the same pictures may have been paid already.
    if (!former?.busy.peek() || keyOf(former.pictures) !== keyOf(pictures)) {
      former?.close();
      this.#texts.value = new PostTexts(pictures, {
        api: this.#api,
        settings: this.settings,
        history: this.history,
        request: (of) => this.#request(of),
        send: (request) => this.#send(request),
        recover: this.#recover,
        isSeen: this.#isSeen,
      });
    }
    if (pictures.works.length === 0) this.settings.choose({ kind: 'caption' });
    this.settings.stayFree(false);
    void this.#loadEstimate();
    void this.focus.load();
    const texts = this.#texts.peek()!;
    // What is being written waits for a check of its own, which another one would overtake.
    if (!texts.busy.peek()) void texts.checkTags();
  }

  /** What the service has not answered yet: without its estimate the AI is not offered. */
  loadMissing(): void {
    if (!this.#estimate.peek()) void this.#loadEstimate();
    void this.focus.load();
  }

  /** The next post has pictures and words of its own: nothing that is still being written stands under it. */
  startAnew(): void {
    this.#texts.peek()?.close();
    this.#texts.value = undefined;
    this.settings.startAnew();
  }

  async #loadEstimate(): Promise<void> {
    // Who has read that it is free goes on reading it.
    this.#isPriceOpen.value = !this.#estimate.peek() && !this.settings.staysFree.peek();
    try {
      const estimate = await this.newest('estimate', (signal) => this.#api.fetchAiEstimate(signal));
      if (!estimate) return;
      batch(() => {
        this.#estimate.value = estimate;
        this.#isPriceOpen.value = false;
      });
    } catch (error) {
      batch(() => {
        this.#estimate.value = undefined;
        this.#isPriceOpen.value = false;
        this.settings.stayFree(true);
      });
      if (!(error instanceof ApiError)) throw error;
    }
  }

  #request(pictures: PostPictures): CaptionRequest {
    const { config, levels, presetCode } = this.focus;
    const focus = config.peek() && { levels: levels.peek(), preset: presetCode.peek() };
    return captionRequest(this.settings, pictures, this.engine.peek() === 'ai', focus);
  }

  async #send(request: CaptionRequest): Promise<JsonObject> {
    const content = JSON.stringify(request);
    const key = this.#unanswered.get(content) ?? newRequestKey(this.#app.deps.random);
    this.#unanswered.set(content, key);
    try {
      const reply = await this.#api.generate(request, key);
      this.#unanswered.delete(content);
      return reply;
    } catch (error) {
      if (!(error instanceof ApiError && error.mayPass)) this.#unanswered.delete(content);
      throw error;
    } finally {
      this.history.outdate();
      if (request.isAi) {
        // Without an answer the estimate would fail too, and turn the user's next tap into a free text.
        if (!this.#unanswered.has(content)) void this.#loadEstimate();
        void this.#app.refreshBillingAccount();
      }
    }
  }

  /** The newest text of the kind that is chosen; empty for none. */
  copyText(): string {
    const texts = this.#texts.peek();
    if (this.settings.choices.peek().kind === 'video') return textOrEmpty(texts?.video.peek()?.text);
    const caption = texts?.caption.peek();
    return caption ? captionCopyText(caption) : '';
  }
}
