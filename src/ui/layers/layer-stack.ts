import { signal } from '@preact/signals';
import type { ComponentChildren } from 'preact';

export type LayerKind = 'page' | 'sheet' | 'dialog' | 'menu';

/** Answers a press of back: true when it did something, so that the layer stays. */
export type BackHandler = () => boolean;

export interface LayerOptions {
  readonly testId?: string;
  /** How the layer is called; without it its title says so. */
  readonly label?: string;
  /** False: only its own buttons close it. 'back': back does too, a tap beside or a swipe does not. */
  readonly dismissible?: boolean | 'back';
  /** For a page that is the first thing to show: there is nothing yet to move over. */
  readonly atOnce?: boolean;
  /** Closes it, as once what a dialog asks is settled. */
  readonly until?: AbortSignal;
}

export interface Layer extends LayerOptions {
  readonly id: number;
  readonly kind: LayerKind;
  readonly content: () => ComponentChildren;
  /** Closed, and still on its way out of the picture. */
  readonly leaving: boolean;
  readonly dismiss: () => void;
  /** Aborts when it closes, once those who closed it have done what they do at once. */
  readonly closed: AbortSignal;
  readonly backHandlers: BackHandler[];
}

const leavingMs = 200;

/**
 * Pushed pages, sheets, dialogs and menus are one stack. Each opens with a call that resolves to its
 * result; being dismissed resolves to nothing, which is never a yes.
 */
export class LayerStack {
  readonly #layers = signal<readonly Layer[]>([]);
  #nextId = 1;
  /**
   * Runs before anything closes, here or on the screen below: every way off that one leads past the stack too.
   * A field that is removed never tells the word that its keyboard still composes.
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
      };
      this.#layers.value = [...this.#layers.peek(), layer];
      options.until?.addEventListener('abort', () => close(), { once: true });
    });
  }

  /** Whether the top layer has another answer to back than to close, as a question about what would be lost. */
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

  /** Down to the screen under all layers. */
  closeAll(): void {
    this.closeAbove(undefined);
  }

  /** Down to that layer; to the screen under all layers when it has gone. */
  closeAbove(id: number | undefined): void {
    this.endTyping();
    for (const layer of this.#layers.peek().toReversed()) {
      if (layer.leaving) continue;
      if (layer.id === id) return;
      layer.dismiss();
    }
  }

  #remove(id: number): void {
    this.#layers.value = this.#layers.peek().filter((layer) => layer.id !== id);
  }
}

const topOf = (layers: readonly Layer[]) => layers.findLast((layer) => !layer.leaving);

/** The app's one stack. */
export const layers = new LayerStack();
