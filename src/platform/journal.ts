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
  /** Also from another window that has it; without this there is nothing to open then. */
  readonly takesOver: boolean;
  /** Another window has taken over, or another account: whatever goes on in this one has to stop. */
  onLost(): void;
}

/**
 * What an account has under way and must not lose, files included: the phone keeps it until it is deleted. One
 * window at a time has it.
 */
export interface Journal {
  open(account: string, options: JournalOptions): Promise<OpenJournal | undefined>;
  isEmpty(account: string): Promise<boolean>;
  /** Somebody signs in: what others have left goes. */
  keepOnly(account: string): Promise<void>;
}

export interface OpenJournal {
  /** Files are not loaded by this. */
  readAll(): Promise<ReadonlyMap<string, unknown>>;
  read(key: string): Promise<unknown>;
  /**
   * Resolves once it outlives the app; with `outlivesPhone` also an empty battery, which takes longer. Fails with a
   * `JournalError` where the reason is known.
   */
  write(key: string, value: unknown, options?: { readonly outlivesPhone?: boolean }): Promise<void>;
  delete(keys: readonly string[]): Promise<void>;
  /** Deletes these and writes the others in their place: either all of it happens, or nothing. */
  replace(keys: readonly string[], entries: ReadonlyMap<string, unknown>): Promise<void>;
  /** Another window may have it. */
  close(): void;
}
