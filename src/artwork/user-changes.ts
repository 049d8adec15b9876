let moment = 0;

/**
 * Numbers requests and changes in their order. Take one before each request whose reply holds works or users.
 */
export const presentMoment = (): number => ++moment;

/**
 * The user's changes of one work or person. A reply to a request from before the last one must not undo it.
 */
export class UserChanges {
  #running = 0;
  #changedAt = 0;

  isOlder(askedAt: number): boolean {
    return this.#running > 0 || askedAt < this.#changedAt;
  }

  async run<T>(change: () => Promise<T>): Promise<T> {
    this.#running++;
    try {
      return await change();
    } finally {
      this.#running--;
      this.note();
    }
  }

  /** Something has just been changed. */
  note(): void {
    this.#changedAt = ++moment;
  }
}
