import { type ReadonlySignal, type Signal, signal } from '@preact/signals';

/** How a picker stands: which families show, what was typed to find tags, and the one open form. */
export class TagPickerState {
  readonly #isExpanded = signal(false);
  /** The folded families show too. */
  readonly isExpanded: ReadonlySignal<boolean> = this.#isExpanded;
  readonly #formParent = signal<number | undefined>(undefined);
  /** The tag below which a new one is being added. */
  readonly formParent: ReadonlySignal<number | undefined> = this.#formParent;
  readonly #filters = new Map<number, Signal<string>>();

  toggleFold(): void {
    this.#isExpanded.value = !this.#isExpanded.peek();
  }

  openForm(parentId: number): void {
    this.#formParent.value = parentId;
  }

  /** The form may stand below another tag by now: then it stays open. */
  closeForm(parentId: number): void {
    if (this.#formParent.peek() === parentId) this.#formParent.value = undefined;
  }

  /** The text that filters the children of that tag. */
  filterOf(parentId: number): Signal<string> {
    const filter = this.#filters.get(parentId) ?? signal('');
    this.#filters.set(parentId, filter);
    return filter;
  }
}
