import { connectionFailed } from './api-error.ts';

interface Awaited {
  readonly coming: Promise<boolean>;
  readonly end: (hasCome: boolean) => void;
}

/**
 * A screen may ask before it can be shown, while the app still finds out who is there and what the service allows.
 * What comes of it waits for the screen's turn.
 */
export class Turn {
  #awaited: Awaited | undefined;

  /** Whether it comes. Not where another screen shows instead. */
  get coming(): Promise<boolean> {
    return this.#awaited?.coming ?? Promise.resolve(true);
  }

  /** From now on everybody waits. Gives what ends this wait and no later one. */
  hold(): (hasCome: boolean) => void {
    let resolve!: (hasCome: boolean) => void;
    const coming = new Promise<boolean>((done) => {
      resolve = done;
    });
    const end = (hasCome: boolean) => {
      if (this.#awaited?.coming === coming) this.#awaited = undefined;
      resolve(hasCome);
    };
    this.#awaited = { coming, end };
    return end;
  }

  /** Without a screen that waits for it, nothing happens. */
  end(hasCome: boolean): void {
    this.#awaited?.end(hasCome);
  }

  /**
   * An answer or a failure in its turn. Where that never comes, the answer counts as lost at once: whoever shares
   * it would take it for the next screen's.
   */
  async keep<T>(answer: Promise<T>): Promise<T> {
    if (!this.#awaited) return answer;
    const { coming } = this.#awaited;
    answer.catch(() => {});
    if (!(await coming)) throw connectionFailed();
    return answer;
  }
}
