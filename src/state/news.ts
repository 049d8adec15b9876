/**
 * Tells the screens that stay open behind another one what was saved there: each loads again, or takes the change
 * over.
 */
export class News<T = void> {
  readonly #listeners = new Map<(news: T) => void, unknown>();

  /** Leaves out the listener whose owner is `by`: that screen shows the change already. */
  tell(news: T, by?: object): void {
    for (const [listener, owner] of [...this.#listeners]) if (!by || owner !== by) listener(news);
  }

  /** Returns the undo. `owner` is what this screen passes as `by` with its own news. */
  listen(listener: (news: T) => void, owner?: object): () => void {
    this.#listeners.set(listener, owner);
    return () => void this.#listeners.delete(listener);
  }
}
