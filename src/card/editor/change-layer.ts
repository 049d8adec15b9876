import { type ReadonlySignal, signal } from '@preact/signals';
import { type Changes, layOver, noChanges } from './card-changes.ts';

/** A part of the card that is saved by itself: header, texts of the shared link, or a block by its id. */
export type CardPart = 'header' | 'share' | number;

/** Changes to the card in one state, such as waiting or being sent. Views that call `of` follow them. */
export class ChangeLayer {
  readonly #parts = signal<ReadonlyMap<CardPart, Changes>>(new Map());
  readonly parts: ReadonlySignal<ReadonlyMap<CardPart, Changes>> = this.#parts;

  of(part: CardPart): Changes {
    return this.#parts.value.get(part) ?? noChanges;
  }

  peek(part: CardPart): Changes {
    return this.#parts.peek().get(part) ?? noChanges;
  }

  set(part: CardPart, changes: Changes): void {
    const next = new Map(this.#parts.peek());
    if (changes.size > 0) next.set(part, changes);
    else next.delete(part);
    this.#parts.value = next;
  }

  /** Removes the changes of a part, and returns them. */
  take(part: CardPart): Changes {
    const changes = this.peek(part);
    this.set(part, noChanges);
    return changes;
  }

  /** Where both have a value, `newer` wins. */
  add(part: CardPart, newer: Changes): void {
    this.set(part, layOver(this.peek(part), newer));
  }

  /** Where both have a value, the present one wins. */
  addBelow(part: CardPart, older: Changes): void {
    this.set(part, layOver(older, this.peek(part)));
  }

  clear(): void {
    this.#parts.value = new Map();
  }
}
