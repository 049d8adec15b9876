import type { ReadonlySignal } from '@preact/signals';

/** A choice that outlives its page, and ends with the session in which it was made. */
export class SessionMemory<T> {
  readonly #initial: T;
  #kept: { readonly session: number; readonly value: T } | undefined;

  constructor(initial: T) {
    this.#initial = initial;
  }

  read(session: ReadonlySignal<number>): T {
    return this.#kept?.session === session.peek() ? this.#kept.value : this.#initial;
  }

  write(session: ReadonlySignal<number>, value: T): void {
    this.#kept = { session: session.peek(), value };
  }
}
