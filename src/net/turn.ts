import { connectionFailed } from './api-error.ts';

/**
 * A screen may ask before it can be shown, while the app still finds out who is there and what the service allows.
 * What comes of it waits for the screen's turn.
 */
export class Turn {
  #awaited: Promise<boolean> | undefined;

  /** Whether it comes. Not where another screen shows instead. */
  get coming(): Promise<boolean> {
    return this.#awaited ?? Promise.resolve(true);
  }

  /** From now on everybody waits, until the caller says how it has ended. */
  hold(): (hasCome: boolean) => void {
    let end!: (hasCome: boolean) => void;
    const awaited = new Promise<boolean>((resolve) => {
      end = resolve;
    });
    this.#awaited = awaited;
    return (hasCome) => {
      end(hasCome);
      if (this.#awaited === awaited) this.#awaited = undefined;
    };
  }

  /** An answer or a failure in its turn. Where that never comes, the answer counts as lost. */
  async keep<T>(answer: Promise<T>): Promise<T> {
    const awaited = this.#awaited;
    if (!awaited) return answer;
    await Promise.allSettled([answer]);
    if (!(await awaited)) throw connectionFailed();
    return answer;
  }
}
