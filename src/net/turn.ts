import { connectionFailed } from './api-error.ts';

interface Awaited {
  readonly coming: Promise<boolean>;
  readonly end: (hasCome: boolean) => void;
}

/**
 * When the app starts, a screen sends its first requests while the session and the start-up configuration are still
 * being checked. Their results wait until it is clear that this screen will be shown.
 */
export class Turn {
  #awaited: Awaited | undefined;

  /** Whether the screen will be shown; false when another one is shown instead. */
  get coming(): Promise<boolean> {
    return this.#awaited?.coming ?? Promise.resolve(true);
  }

  /** From now on all results wait. Returns a function that ends this wait, and no later one. */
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

  /** Ends the present wait, if there is one. */
  end(hasCome: boolean): void {
    this.#awaited?.end(hasCome);
  }

  /**
   * Holds a reply or a failure back until the screen is shown. If it never is, the request fails at once as without a
   * network: the next screen might otherwise share it.
   */
  async keep<T>(answer: Promise<T>): Promise<T> {
    if (!this.#awaited) return answer;
    const { coming } = this.#awaited;
    answer.catch(() => {});
    if (!(await coming)) throw connectionFailed();
    return answer;
  }
}
