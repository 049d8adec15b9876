import { signal } from '@preact/signals';
import type { ComponentChildren } from 'preact';

export type LayerKind = 'page' | 'sheet' | 'dialog' | 'menu';

/** Answers a press of back: true when it did something, so that the layer stays. */
export type BackHandler = () => boolean;

export interface LayerOptions {
  readonly testId?: string;
  readonly label?: string;
  /** Off: neither back nor a tap beside closes it. */
  readonly dismissible?: boolean;
}

export interface Layer extends LayerOptions {
  readonly id: number;
  readonly kind: LayerKind;
  readonly content: () => ComponentChildren;
  /** Closed, and still on its way out of the picture. */
  readonly leaving: boolean;
  readonly dismiss: () => void;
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

  /** From the bottom to the top, those that are leaving included. */
  get layers(): readonly Layer[] {
    return this.#layers.value;
  }

  get top(): Layer | undefined {
    return this.#layers.value.findLast((layer) => !layer.leaving);
  }

  open<T>(
    kind: LayerKind,
    render: (close: (result?: T) => void) => ComponentChildren,
    options: LayerOptions = {},
  ): Promise<T | undefined> {
    const id = this.#nextId++;
    return new Promise((resolve) => {
      const close = (result?: T) => {
        if (!this.#layers.value.some((layer) => layer.id === id && !layer.leaving)) return;
        this.#layers.value = this.#layers.value.map((layer) =>
          layer.id === id ? { ...layer, leaving: true } : layer,
        );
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
        backHandlers: [],
      };
      this.#layers.value = [...this.#layers.value, layer];
    });
  }

  /** Back acts on the top layer alone; false when there is none. */
  back(): boolean {
    const top = this.top;
    if (!top) return false;
    if (top.backHandlers.toReversed().some((handler) => handler())) return true;
    if (top.dismissible !== false) top.dismiss();
    return true;
  }

  /** Down to the screen under all layers. */
  closeAll(): void {
    for (const layer of this.#layers.value.toReversed()) if (!layer.leaving) layer.dismiss();
  }

  #remove(id: number): void {
    this.#layers.value = this.#layers.value.filter((layer) => layer.id !== id);
  }
}

/** The app's one stack. */
export const layers = new LayerStack();
