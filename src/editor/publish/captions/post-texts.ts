import { batch, type ReadonlySignal, signal } from '@preact/signals';
import { ApiError } from '../../../net/api-error.ts';
import { type ErrorRecovery, ScreenState } from '../../../state/screen-state.ts';
import type { JsonObject } from '../../../values/json.ts';
import type { PublishApi } from '../publish-api.ts';
import type { CaptionHistory } from './caption-history.ts';
import type { CaptionRequest, PostPictures } from './caption-request.ts';
import type { CaptionSettings } from './caption-settings.ts';

/** Shows works whose tags differ. Resolves to `undefined` when the user cancels. */
export type AskAboutTags = (check: JsonObject) => Promise<'recheck' | 'skip' | undefined>;

interface TextsOptions {
  readonly api: Pick<PublishApi, 'publishAssistTags'>;
  readonly settings: CaptionSettings;
  readonly history: Pick<CaptionHistory, 'show'>;
  /** Builds a request with the present settings. */
  readonly request: (pictures: PostPictures) => CaptionRequest;
  readonly send: (request: CaptionRequest) => Promise<JsonObject>;
  readonly recover: ErrorRecovery;
  /** Whether the user is at the texts now. */
  readonly isSeen: ReadonlySignal<boolean>;
}

const whenTrue = (value: ReadonlySignal<boolean>) =>
  new Promise<void>((resolve) => {
    const stop = value.subscribe((isTrue) => {
      if (!isTrue) return;
      resolve();
      queueMicrotask(() => stop());
    });
  });

/** Shown after a lost reply: the text may have been written and paid for, and is then in the history. */
const maybeWritten = '文案也可能已经生成，可以先看看“历史”。';

const isInconsistent = (check: JsonObject | undefined) => check?.consistent === false;

/**
 * The texts for one set of pictures. Other pictures get another instance: late replies never appear there.
 */
export class PostTexts extends ScreenState {
  readonly pictures: PostPictures;
  readonly #options: TextsOptions;
  readonly #tagsCheck = signal<JsonObject | undefined>(undefined);
  /** The tags of the works, and whether they agree. */
  readonly tagsCheck: ReadonlySignal<JsonObject | undefined> = this.#tagsCheck;
  readonly #caption = signal<JsonObject | undefined>(undefined);
  readonly caption: ReadonlySignal<JsonObject | undefined> = this.#caption;
  readonly #video = signal<JsonObject | undefined>(undefined);
  readonly video: ReadonlySignal<JsonObject | undefined> = this.#video;

  constructor(pictures: PostPictures, options: TextsOptions) {
    super();
    this.pictures = pictures;
    this.#options = options;
  }

  /** If the check fails, the last result stays. */
  async checkTags(): Promise<void> {
    const ids = this.pictures.works.map(({ imageId }) => imageId);
    if (ids.length === 0) return;
    const { api } = this.#options;
    const check = await this.newestIfAny('tags', (signal) => api.publishAssistTags(ids, signal));
    if (check) this.#tagsCheck.value = check;
  }

  /** Busy from the tap on, so that a second tap can't cost credits again. The settings at the tap count. */
  async generate(ask: AskAboutTags): Promise<void> {
    const { request, settings } = this.#options;
    const wanted = request(this.pictures);
    const { works } = this.pictures;
    await this.run(async () => {
      if (works.length === 0 && settings.note.peek().trim() === '') {
        this.showError('设备图没有 Tag，先在“补充一句”里写一句话再生成。', settings.note);
        return;
      }
      if (works.length > 1 && !(await this.#agreeOnTags(ask))) return;
      await this.#send(wanted);
    }, this.#recover);
  }

  /** "继续生成剪辑与图生视频指令" */
  async continueWithVideo(): Promise<void> {
    const { request, settings } = this.#options;
    if (this.busy.peek()) return;
    settings.choose({ kind: 'video' });
    await this.run(() => this.#send(request(this.pictures)), this.#recover);
  }

  async #agreeOnTags(ask: AskAboutTags): Promise<boolean> {
    await this.checkTags();
    while (isInconsistent(this.#tagsCheck.peek())) {
      // On another step or screen nobody would know what the question is about: wait until the user is back.
      await whenTrue(this.#options.isSeen);
      if (!this.isShown) break;
      const answer = await ask(this.#tagsCheck.peek()!);
      if (answer !== 'recheck') return answer === 'skip' && this.isShown;
      await this.checkTags();
    }
    return this.isShown;
  }

  async #send(request: CaptionRequest): Promise<void> {
    const reply = await this.#options.send(request).catch((error: unknown) => {
      const isLost = error instanceof ApiError && error.fate === 'unknown' && request.isAi;
      throw isLost
        ? new ApiError(error.status, error.code, `${error.message}${maybeWritten}`, error.details)
        : error;
    });
    if (!this.isShown) return;
    batch(() => {
      this.#options.history.show(false);
      if (request.body.kind === 'video') this.#video.value = reply;
      else this.#caption.value = { ...reply, _ai: request.isAi };
    });
  }

  readonly #recover = async (error: ApiError): Promise<boolean> => {
    if (error.code === 'insufficient_credits') {
      this.showError('积分不足：可以先充值积分，或把“方式”换成免费拼装。');
      return true;
    }
    return error.status !== 400 && error.status !== 503 && (await this.#options.recover(error));
  };
}
