import { batch, type ReadonlySignal, signal } from '@preact/signals';
import { ApiError } from '../net/api-error.ts';

/** A save tells its news this short a while before it leads back, and the list loads them at once. */
const justMs = 1000;

/** What a screen does with an error that has its own way on; true when it was taken care of. */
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

  /** Whoever subscribes hands over the undo on the next line. */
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

  /** Whether the error text is about this field: who doesn't see where it stands hears so at the field. */
  isFaulty(field: unknown): boolean {
    return this.#faultyField.value === field;
  }

  /**
   * Runs an action of the user unless one is running. An ApiError becomes the error text, or goes to
   * `recover` first; anything else leaves a general text and goes on to the caller. `field` is the one that
   * refused input is about, where there is no doubt.
   * True when the action ended well and the screen is still shown.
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
      // What stops because the screen has closed is no fault.
      if (!this.isShown && error === this.closed.reason) return false;
      if (!(error instanceof ApiError)) {
        this.showError('操作失败，请稍后重试');
        throw error;
      }
      // The end of a session concerns the whole app, also after the screen has closed.
      const isHandled = (this.isShown || error.isSessionEnded) && (await recover?.(error));
      if (!isHandled && this.isShown) this.showError(error.message, error.status === 400 ? field : undefined);
      else if (!isHandled) this.failedBehind(error);
      return false;
    } finally {
      this.#busy.value = false;
    }
  }

  /** An action has failed whose screen the user has left, maybe in the belief that it was done. */
  protected failedBehind(_error: ApiError): void {}

  /**
   * Runs a load of which only the newest counts: starting it again under the same name aborts the one
   * before. Gives nothing when it was overtaken or the screen has closed; other failures are thrown.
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

  /** The same for what the screen can do without: a failed request gives nothing either. */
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
   * Whether such a load has only just begun, and after the user had left (`leftAt`, by `performance.now()`): it serves
   * the return too. What another phone did meanwhile is missing in an earlier one.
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
