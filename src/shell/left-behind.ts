import type { SecureStorage } from '../platform/secure-storage.ts';

/**
 * Something on this phone that the next user must not get, such as the web pages' cookies. It is noted before a session
 * ends; from then on nobody uses it until it is cleared, also after a restart.
 */
export class LeftBehind {
  readonly #storage: SecureStorage;
  readonly #key: string;
  readonly #mayReturnMs: number;
  #isThere: Promise<boolean> | undefined;
  #lastClearing: Promise<boolean> = Promise.resolve(true);

  /** `mayReturnMs`: if the phone ends the app within this time after a clearing, that may be undone. */
  constructor(storage: SecureStorage, name: string, mayReturnMs = 0) {
    this.#storage = storage;
    this.#key = `left_behind_${name}`;
    this.#mayReturnMs = mayReturnMs;
  }

  /** The storage keeps the order of its calls: a session that is deleted after this call can't outlast the note. */
  note(): void {
    this.#isThere = Promise.resolve(true);
    void this.#storage.write(this.#key, '1').catch(() => {});
  }

  isThere(): Promise<boolean> {
    // What can't be read may be there.
    this.#isThere ??= this.#storage.read(this.#key).then(
      (noted) => noted !== undefined,
      () => true,
    );
    return this.#isThere;
  }

  /** True once nothing is left. One at a time: a late `remove` would take what the next user already has. */
  clear(remove: () => Promise<void>): Promise<boolean> {
    this.#lastClearing = this.#lastClearing.then(() => this.#clear(remove));
    return this.#lastClearing;
  }

  async #clear(remove: () => Promise<void>): Promise<boolean> {
    const noted = this.isThere();
    if (!(await noted)) return true;
    try {
      await remove();
      // Somebody may have signed out meanwhile, and left more.
      if (this.#isThere !== noted) return false;
      const cleared = Promise.resolve(false);
      this.#isThere = cleared;
      setTimeout(() => {
        if (this.#isThere === cleared) void this.#storage.delete(this.#key).catch(() => {});
      }, this.#mayReturnMs);
      return true;
    } catch {
      // tried again before the next use
      return false;
    }
  }
}
