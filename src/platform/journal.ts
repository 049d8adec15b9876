/** Why something was not kept: its file can't be read, the phone is full, or another window writes now. */
export type JournalFault = 'unreadable' | 'full' | 'taken';

export class JournalError extends Error {
  readonly fault: JournalFault;

  constructor(fault: JournalFault) {
    super(`The journal did not take it: ${fault}.`);
    this.fault = fault;
  }
}

export interface JournalOptions {
  /** Takes the journal from another window that has it open. Without this, `open` gives `undefined` then. */
  readonly takesOver: boolean;
  /** Another window or account has taken the journal: the work in this window has to stop. */
  onLost(): void;
}

/**
 * Stores the work that an account has under way and must not lose, such as uploads with their files. Only one window
 * at a time can have it open.
 */
export interface Journal {
  open(account: string, options: JournalOptions): Promise<OpenJournal | undefined>;
  isEmpty(account: string): Promise<boolean>;
  /** Deletes the entries of all other accounts, when somebody signs in. */
  keepOnly(account: string): Promise<void>;
}

export interface OpenJournal {
  /** Files come as `Blob`s, whose content is not read yet. */
  readAll(): Promise<ReadonlyMap<string, unknown>>;
  read(key: string): Promise<unknown>;
  /**
   * Resolves once the entry would survive the end of the app; with `outlivesPhone` also an empty battery, which takes
   * longer. Fails with a `JournalError` when the reason is known.
   */
  write(key: string, value: unknown, options?: { readonly outlivesPhone?: boolean }): Promise<void>;
  delete(keys: readonly string[]): Promise<void>;
  /** Deletes these and writes the others in their place: either all of it happens, or nothing. */
  replace(keys: readonly string[], entries: ReadonlyMap<string, unknown>): Promise<void>;
  /** Lets another window open the journal. */
  close(): void;
}
