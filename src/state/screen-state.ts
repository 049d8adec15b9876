import { batch, type ReadonlySignal, signal } from '@preact/signals';
import { ApiError } from '../net/api-error.ts';

/** After a save the list loads at once, and the user returns to it within this time: it need not load again. */
const justMs = 1000;

/** Offers what an error asks for, such as signing in or an update. True when its message need not be shown. */
export type ErrorRecovery = (error: ApiError) => boolean | Promise<boolean>;

/**
 * The base of every screen's state: the busy flag with its error text, 'is the screen still shown'
 * after a wait, 'only the newest load counts', and the undoing of subscriptions on close.
 */
export class ScreenState {
  readonly #busy = signal(false);
  readonly busy: ReadonlySignal<boolean> = this.#busy;
  readonly #errorText = signal('');
  /** Empty when there is nothing to say. */
  readonly errorText: ReadonlySignal<string> = this.#errorText;
  readonly #faultyField = signal<unknown>(undefined);
  readonly #undo: (() => void)[] = [];
  readonly #parts: ScreenState[] = [];
  readonly #loads = new Map<string, AbortController>();
  readonly #begunAt = new Map<string, number>();
  readonly #closing = new AbortController();

  get isShown(): boolean {
    return !this.#closing.signal.aborted;
  }

  /** Aborts when the screen closes: hand it to whatever should stop then. */
  get closed(): AbortSignal {
    return this.#closing.signal;
  }

  /**
   * Something was typed or chosen here that only a button saves, and no draft keeps. A form says so: leaving it, or
   * opening something else in it, asks first.
   */
  get isUnsaved(): boolean {
    return false;
  }

  /** The form that is unsaved: this one, or one on this page. */
  get unsavedForm(): ScreenState | undefined {
    if (this.isUnsaved) return this;
    return this.#parts.find(({ unsavedForm }) => unsavedForm)?.unsavedForm;
  }

  /** A part of the page with a state of its own, which closes with it. */
  protected include<Part extends ScreenState>(part: Part): Part {
    this.#parts.push(part);
    this.register(() => part.close());
    return part;
  }

  /** Runs `undo` when the screen closes: call it right after each subscription. */
  protected register(undo: () => void): void {
    if (this.isShown) this.#undo.push(undo);
    else undo();
  }

  /** `field` is the one that the message is about: its signal, or its name in the form. */
  showError(message: string, field?: unknown): void {
    batch(() => {
      this.#errorText.value = message;
      this.#faultyField.value = field;
    });
  }

  /** Whether the error text is about this field: screen readers say so at the field. */
  isFaulty(field: unknown): boolean {
    return this.#faultyField.value === field;
  }

  /**
   * Runs an action of the user unless one is running. An `ApiError` goes to `recover`, and else becomes the error
   * text; any other error shows a general text and is thrown. When the service refuses the input, the error is
   * about `field`. True when the action succeeded and the screen is still shown.
   */
  protected async run(
    action: () => Promise<void>,
    recover?: ErrorRecovery,
    field?: unknown,
  ): Promise<boolean> {
    if (this.#busy.value || !this.isShown) return false;
    this.#busy.value = true;
    this.showError('');
    try {
      await action();
      return this.isShown;
    } catch (error) {
      // An action that was aborted because the screen closed has not failed.
      if (!this.isShown && error === this.closed.reason) return false;
      if (!(error instanceof ApiError)) {
        this.showError('操作失败，请稍后重试');
        throw error;
      }
      const isHandled = this.isShown && (await recover?.(error));
      if (!isHandled && this.isShown) this.showError(error.message, error.status === 400 ? field : undefined);
      else if (!isHandled) this.failedBehind(error);
      return false;
    } finally {
      this.#busy.value = false;
    }
  }

  /** An action has failed after the user left the screen, perhaps believing that it was done. */
  protected failedBehind(_error: ApiError): void {}

  /**
   * Runs a load of which only the newest counts: starting it again under the same name aborts the one
   * before. `undefined` when it was aborted or the screen has closed; other failures are thrown.
   */
  protected async newest<T>(name: string, load: (signal: AbortSignal) => Promise<T>): Promise<T | undefined> {
    this.#loads.get(name)?.abort();
    const mine = new AbortController();
    this.#loads.set(name, mine);
    this.#begunAt.set(name, performance.now());
    const isCurrent = () => this.isShown && !mine.signal.aborted;
    try {
      const result = await load(mine.signal);
      return isCurrent() ? result : undefined;
    } catch (error) {
      if (isCurrent()) throw error;
      return undefined;
    } finally {
      if (this.#loads.get(name) === mine) this.#loads.delete(name);
    }
  }

  /** The same for data that the screen can do without: `undefined` also when the request failed. */
  protected async newestIfAny<T>(
    name: string,
    load: (signal: AbortSignal) => Promise<T>,
  ): Promise<T | undefined> {
    try {
      return await this.newest(name, load);
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
      return undefined;
    }
  }

  protected isUnderWay(name: string): boolean {
    return this.#loads.has(name);
  }

  /**
   * Whether this load began a moment ago, and after the user left the screen (`leftAt`, by `performance.now()`): then
   * their return needs no other one. An earlier load may lack what another phone has changed since.
   */
  protected hasJustBegun(name: string, leftAt: number): boolean {
    const begunAt = this.#begunAt.get(name) ?? Number.NEGATIVE_INFINITY;
    return begunAt > leftAt && performance.now() - begunAt < justMs;
  }

  close(): void {
    if (!this.isShown) return;
    this.#closing.abort();
    for (const load of this.#loads.values()) load.abort();
    for (const undo of this.#undo.splice(0).reverse()) undo();
  }
}
