import { type ReadonlySignal, signal } from '@preact/signals';

/** Counts the marks of a picture that can be undone and redone. The marks themselves are in its recipe. */
export class UndoHistory {
  readonly capacity: number;
  readonly #undo = signal(0);
  readonly undo: ReadonlySignal<number> = this.#undo;
  readonly #redo = signal(0);
  readonly redo: ReadonlySignal<number> = this.#redo;

  constructor(capacity: number) {
    this.capacity = Math.max(0, Math.trunc(capacity));
  }

  push(): void {
    this.#undo.value = Math.min(this.capacity, this.#undo.peek() + 1);
    this.#redo.value = 0;
  }

  /** A negative direction undoes, others redo; false when there is nothing to do. */
  step(direction: number): boolean {
    const [from, to] = direction < 0 ? [this.#undo, this.#redo] : [this.#redo, this.#undo];
    if (from.peek() === 0) return false;
    from.value--;
    to.value++;
    return true;
  }

  drop(count: number): void {
    this.#undo.value = Math.max(0, this.#undo.peek() - count);
    this.#redo.value = 0;
  }
}
