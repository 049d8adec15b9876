let moment = 0;

/** When something was asked: to be noted before each request whose reply speaks of works or people. */
export const presentMoment = (): number => ++moment;

/** What the user changes of one work or person. An answer must not undo what came after its question. */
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
