/**
 * What a save tells to the screens that stay drawn behind: each loads again or takes the news over, and all
 * agree.
 */
export class News<T = void> {
  readonly #listeners = new Map<(news: T) => void, unknown>();

  /** Whoever takes care of its own screen names itself in `by` and is left out. */
  tell(news: T, by?: object): void {
    for (const [listener, owner] of [...this.#listeners]) if (!by || owner !== by) listener(news);
  }

  /** Hears all until the returned undo is called. `owner` is what its own news name. */
  listen(listener: (news: T) => void, owner?: object): () => void {
    this.#listeners.set(listener, owner);
    return () => void this.#listeners.delete(listener);
  }
}
