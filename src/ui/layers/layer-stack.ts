import { signal } from '@preact/signals';
import type { ComponentChildren } from 'preact';

export type LayerKind = 'page' | 'sheet' | 'dialog' | 'menu';

/** Answers a press of back: true when it did something, so that the layer stays. */
export type BackHandler = () => boolean;

/** Asks whether what was typed may be lost; `undefined` when nothing would be. */
export type UnsavedQuestion = () => Promise<boolean> | undefined;

export interface LayerOptions {
  readonly testId?: string;
  /** For screen readers; without it they read the layer's title. */
  readonly label?: string;
  /** False: only its own buttons close it. 'back': back does too, a tap beside or a swipe does not. */
  readonly dismissible?: boolean | 'back';
  /** Opens without an animation, for a page that is the first thing to be shown. */
  readonly atOnce?: boolean;
  /** Closes the layer when it aborts, as when a dialog's question is settled elsewhere. */
  readonly until?: AbortSignal;
}

export interface Layer extends LayerOptions {
  readonly id: number;
  readonly kind: LayerKind;
  readonly content: () => ComponentChildren;
  /** Closed, but its closing animation still runs. */
  readonly leaving: boolean;
  readonly dismiss: () => void;
  /** Aborts when the layer closes, just after the caller of `open` has got the result. */
  readonly closed: AbortSignal;
  readonly backHandlers: BackHandler[];
  readonly unsavedQuestions: UnsavedQuestion[];
}

const leavingMs = 200;

/**
 * Pushed pages, sheets, dialogs and menus are one stack. Each opens with a call that resolves to its
 * result, or to `undefined` when it was dismissed, which must never count as a yes.
 */
export class LayerStack {
  readonly #layers = signal<readonly Layer[]>([]);
  #nextId = 1;
  /**
   * Takes the focus from an input before anything closes, here or on the screen below. If the input were removed
   * first, the word that its keyboard is still composing would be lost.
   */
  endTyping: () => void = () => {};

  /** From the bottom to the top, those that are leaving included. */
  get layers(): readonly Layer[] {
    return this.#layers.value;
  }

  get top(): Layer | undefined {
    return topOf(this.#layers.value);
  }

  open<T>(
    kind: LayerKind,
    render: (close: (result?: T) => void) => ComponentChildren,
    options: LayerOptions = {},
  ): Promise<T | undefined> {
    const id = this.#nextId++;
    const closing = new AbortController();
    return new Promise((resolve) => {
      const close = (result?: T) => {
        const open = this.#layers.peek();
        if (!open.some((layer) => layer.id === id && !layer.leaving)) return;
        this.endTyping();
        this.#layers.value = open.map((layer) => (layer.id === id ? { ...layer, leaving: true } : layer));
        setTimeout(() => closing.abort());
        setTimeout(() => this.#remove(id), leavingMs);
        resolve(result);
      };
      const layer: Layer = {
        ...options,
        id,
        kind,
        content: () => render(close),
        leaving: false,
        dismiss: () => close(),
        closed: closing.signal,
        backHandlers: [],
        unsavedQuestions: [],
      };
      this.#layers.value = [...this.#layers.peek(), layer];
      options.until?.addEventListener('abort', () => close(), { once: true });
    });
  }

  /** Lets the top layer answer back itself, as by asking about unsaved input. False when it should just close. */
  answersBack(): boolean {
    this.endTyping();
    const handlers = topOf(this.#layers.peek())?.backHandlers ?? [];
    return handlers.toReversed().some((handler) => handler());
  }

  /** Back acts on the top layer alone; false when there is none. */
  back(): boolean {
    if (this.answersBack()) return true;
    const top = topOf(this.#layers.peek());
    if (!top) return false;
    if (top.dismissible !== false) top.dismiss();
    return true;
  }

  /** A tap beside the top layer, or a swipe that pushes it away: the same as back, where it allows that. */
  leave(): void {
    if ((topOf(this.#layers.peek())?.dismissible ?? true) === true) this.back();
  }

  closeAll(): void {
    this.closeAbove(undefined);
  }

  /** Closes all layers above this one, or all there are when it is gone. */
  closeAbove(id: number | undefined): void {
    this.endTyping();
    for (const layer of this.#layers.peek().toReversed()) {
      if (layer.leaving) continue;
      if (layer.id === id) return;
      layer.dismiss();
    }
  }

  /**
   * Closes the layers above this one, from the top down, and then goes on. Each with unsaved input asks first: whoever
   * stays there keeps it, and nothing else happens.
   */
  leaveAbove(id: number | undefined, goOn: () => void, { asksTop = true } = {}): void {
    this.endTyping();
    const top = topOf(this.#layers.peek());
    if (!top || top.id === id) {
      goOn();
      return;
    }
    const leave = () => {
      top.dismiss();
      this.leaveAbove(id, goOn);
    };
    const answer = asksTop ? askUnsaved(top) : undefined;
    if (answer) void answer.then((agrees) => agrees && leave());
    else leave();
  }

  #remove(id: number): void {
    this.#layers.value = this.#layers.peek().filter((layer) => layer.id !== id);
  }
}

const topOf = (layers: readonly Layer[]) => layers.findLast((layer) => !layer.leaving);

function askUnsaved({ unsavedQuestions }: Layer): Promise<boolean> | undefined {
  for (const ask of unsavedQuestions) {
    const answer = ask();
    if (answer) return answer;
  }
  return undefined;
}

/** The app's one stack. */
export const layers = new LayerStack();
