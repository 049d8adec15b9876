import { batch, computed, type ReadonlySignal, type Signal, signal } from '@preact/signals';
import { ApiError } from '../net/api-error.ts';
import { showSnackMessage } from '../ui/layers/messages.tsx';
import { type ErrorRecovery, ScreenState } from './screen-state.ts';

/** Shown when a load fails by anything but an `ApiError`. */
export const generalFailure = '加载失败，请稍后重试。';

const retryMs = 10_000;

/** A page that shows one reply of the service, and keeps showing it when a later load fails. */
export abstract class PageState<Reply> extends ScreenState {
  readonly #reply: Signal<Reply | undefined>;
  /** `undefined` until the first load has succeeded. */
  readonly reply: ReadonlySignal<Reply | undefined>;
  readonly #loadError = signal('');
  /** Why there is nothing new to show; empty while loading. */
  readonly loadError: ReadonlySignal<string> = this.#loadError;
  readonly #isGone = signal(false);
  /** For the "重试" button; `undefined` hides it, because the record was deleted. */
  readonly retry = computed(() => (this.#isGone.value ? undefined : () => void this.load()));
  protected readonly recover: ErrorRecovery;
  /** Shown when a load fails by anything but an `ApiError`. */
  protected readonly failureText: string = generalFailure;
  #retry: ReturnType<typeof setTimeout> | undefined;

  /** `known` is a reply that another page has loaded: it is shown until the first load succeeds. */
  constructor(recover: ErrorRecovery = () => false, known?: Reply) {
    super();
    this.recover = recover;
    this.#reply = signal(known);
    this.reply = this.#reply;
    this.register(() => clearTimeout(this.#retry));
  }

  protected abstract fetch(signal: AbortSignal): Promise<Reply>;

  /** Brings the page's own values in line with a new reply. */
  protected accept(_reply: Reply): void {}

  async load(): Promise<void> {
    const error = await this.#load();
    if (!error) return;
    // Without a reply the page shows the error in its own place.
    if (!(await this.recover(error)) && this.isShown && this.#reply.peek()) this.tellFailure(error.message);
  }

  /** Shows a reply that the user's action has changed. A load from before it would undo that, and starts again. */
  protected replace(reply: Reply): void {
    this.#reply.value = reply;
    if (this.isUnderWay('page')) void this.follow();
  }

  /** A new load has failed, and the page keeps showing the last reply. */
  protected tellFailure(message: string): void {
    showSnackMessage(message);
  }

  /**
   * Loads again after a change elsewhere. The page may be behind another one: a failure shows no message, and is
   * retried.
   */
  protected async follow(): Promise<void> {
    const error = await this.#load({ isQuiet: true });
    // A guest may have to sign in by now.
    if (error?.isSessionEnded) await this.recover(error);
    if (error?.mayPass && this.isShown) this.#retry = setTimeout(() => void this.follow(), retryMs);
  }

  /** The user is back: the page may have been changed elsewhere meanwhile, as on another phone. */
  comeBack(leftAt = performance.now()): Promise<void> | undefined {
    const isFirstUnderWay = this.#reply.peek() === undefined && this.#loadError.peek() === '';
    return isFirstUnderWay || this.hasJustBegun('page', leftAt) ? undefined : this.follow();
  }

  /** Returns the error of a failed load. After a quiet one, `loadError` is set only when there is nothing to show. */
  async #load({ isQuiet = false } = {}): Promise<ApiError | undefined> {
    clearTimeout(this.#retry);
    this.#loadError.value = '';
    try {
      const reply = await this.newest('page', (signal) => this.fetch(signal));
      if (reply === undefined) return undefined;
      batch(() => {
        this.#reply.value = reply;
        this.accept(reply);
      });
      return undefined;
    } catch (error) {
      // The record was deleted: the page must not go on showing it.
      this.#isGone.value = error instanceof ApiError && error.isGone;
      if (this.#isGone.peek()) this.#reply.value = undefined;
      if (!isQuiet || this.#reply.peek() === undefined)
        this.#loadError.value = error instanceof ApiError ? error.message : this.failureText;
      if (!(error instanceof ApiError)) throw error;
      return error;
    }
  }
}
