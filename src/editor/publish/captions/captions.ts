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

/** The third step of the publishing assistant: the settings for the texts, and the texts. */
export class Captions extends ScreenState {
  readonly #app: CaptionsApp;
  readonly #api: PublishApi;
  readonly #recover: ErrorRecovery;
  readonly settings = new CaptionSettings();
  readonly focus: FocusChoice;
  readonly history: CaptionHistory;
  readonly #texts = signal<PostTexts | undefined>(undefined);
  /** `undefined` until the user first comes to this step. */
  readonly texts: ReadonlySignal<PostTexts | undefined> = this.#texts;
  readonly #estimate = signal<JsonObject | undefined>(undefined);
  /** The AI needs the tags of at least one work. */
  readonly canUseAi = computed(
    () =>
      this.settings.choices.value.kind === 'caption' &&
      this.#estimate.value !== undefined &&
      this.texts.value !== undefined &&
      this.texts.value.pictures.works.length > 0,
  );
  /** The user's choice is kept: a text that was chosen as free never costs credits. */
  readonly engine = computed((): CaptionEngine => {
    const { choices, staysFree } = this.settings;
    return this.canUseAi.value && !staysFree.value ? (choices.value.engine ?? 'ai') : 'template';
  });
  readonly #isPriceOpen = signal(false);
  /** The AI's price is still loading: until then no text is called free. */
  readonly isPriceOpen: ReadonlySignal<boolean> = this.#isPriceOpen;
  readonly aiNotice = computed(() => {
    const { maximum, available } = this.#estimate.value ?? {};
    if (maximum === undefined || maximum === null) return 'AI 会结合 Tag 和作品缩略图生成，会扣积分。';
    const cost = `每次最多扣 ${textOrEmpty(maximum)} 积分，按实际用量结算`;
    return `AI 会结合 Tag 和所选作品的缩略图生成。${cost}；当前可用 ${textOrEmpty(available)} 积分。`;
  });
  readonly #isSeen = signal(true);
  /**
   * Keys of requests without a reply, by content. These may have been paid for: a repeated one gets the same
   * key.
   */
  readonly #unanswered = new Map<string, string>();

  constructor(app: CaptionsApp, api: PublishApi, recover: ErrorRecovery) {
    super();
    this.#app = app;
    this.#api = api;
    this.#recover = recover;
    const session = app.session.peek();
    this.focus = this.include(new FocusChoice(api, () => app.session.peek() === session));
    this.history = this.include(new CaptionHistory(api, recover));
    this.register(() => this.#texts.peek()?.close());
  }

  /** Whether the user is at the texts, or at another step or screen. */
  setSeen(isSeen: boolean): void {
    this.#isSeen.value = isSeen;
  }

  enter(pictures: PostPictures): void {
    const former = this.#texts.peek();
    // Keep a text that is still being written for the same pictures: it may have been paid for.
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
    // A text that is being written has its own check, which a second one would cancel.
    if (!texts.busy.peek()) void texts.checkTags();
  }

  /** Loads what is still missing. Without the price the AI isn't offered. */
  loadMissing(): void {
    if (!this.#estimate.peek()) void this.#loadEstimate();
    void this.focus.load();
  }

  /** For the next post. Texts that are still being written for the last one don't appear any more. */
  startAnew(): void {
    this.#texts.peek()?.close();
    this.#texts.value = undefined;
    this.settings.startAnew();
  }

  async #loadEstimate(): Promise<void> {
    // If the page has said that texts are free, it goes on saying so.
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
        // After a lost reply the price would fail to load too, and the next tap would give a free text.
        if (!this.#unanswered.has(content)) void this.#loadEstimate();
        void this.#app.refreshBillingAccount();
      }
    }
  }

  /** The newest text of the chosen kind; empty if there is none. */
  copyText(): string {
    const texts = this.#texts.peek();
    if (this.settings.choices.peek().kind === 'video') return textOrEmpty(texts?.video.peek()?.text);
    const caption = texts?.caption.peek();
    return caption ? captionCopyText(caption) : '';
  }
}
