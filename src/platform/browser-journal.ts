/*
 * Keeps the entries of user accounts in one IndexedDB store that one window at a time may change.
 * `open` takes a browser lock, stores a random writer id and returns an object bound to the
 * account. Reads go ahead unchecked, but a change first compares the stored id with its own.
 * Accounts share lock and id, so a new opening ends the writing of any earlier one, whatever its
 * account.
 */
import { done, finished, OrderedDatabase } from './indexed-db.ts';
import { type Journal, JournalError, type JournalOptions, type OpenJournal } from './journal.ts';

const lockName = 'tavlo-journal';
/**
 * Holds the id of the window that may write. Each write checks it: a window that the phone had frozen may write before
 * it hears that it has lost the lock.
 */
const writerKey = 'writer';

const database = new OrderedDatabase(async () => {
  const request = indexedDB.open(lockName, 1);
  request.onupgradeneeded = () => request.result.createObjectStore('entries');
  return { database: await done(request) };
});

/** An unreadable file makes its whole transaction fail. */
const entriesOf = (
  { database }: { database: IDBDatabase },
  mode: IDBTransactionMode,
  durability?: IDBTransactionDurability,
) => database.transaction('entries', mode, { durability }).objectStore('entries');

/**
 * IndexedDB sorts arrays after strings, so `[account, []]` lies behind each `[account, key]` with
 * a string key. Account '70' stays outside the range of '7', because the first elements are
 * compared first.
 */
const rangeOf = (account: string) => IDBKeyRange.bound([account], [account, []]);

export class BrowserJournal implements Journal {
  async open(account: string, { takesOver, onLost }: JournalOptions): Promise<OpenJournal | undefined> {
    const release = await holdLock(takesOver, onLost);
    if (!release) return undefined;
    const writer = crypto.randomUUID();
    try {
      await database.inTurn(async (opened) => {
        const entries = entriesOf(opened, 'readwrite');
        entries.put(writer, writerKey);
        await finished(entries);
      });
    } catch (error) {
      // Otherwise this window would keep the lock without a journal that could release it.
      release();
      throw error;
    }
    return new BrowserOpenJournal(account, writer, release);
  }

  async isEmpty(account: string): Promise<boolean> {
    return (
      (await database.inTurn((opened) => done(entriesOf(opened, 'readonly').count(rangeOf(account))))) === 0
    );
  }

  /**
   * Removes what lies on either side of the account's range, in one transaction. The writer id is
   * a plain string and sorts before all arrays, so the first deletion covers it.
   */
  keepOnly(account: string): Promise<void> {
    return database.inTurn(async (opened) => {
      const entries = entriesOf(opened, 'readwrite');
      // This deletes `writerKey` too: a window in which the former user is still signed in can't write any more.
      entries.delete(IDBKeyRange.upperBound([account], true));
      entries.delete(IDBKeyRange.lowerBound([account, []], true));
      await finished(entries);
    });
  }
}

/** Resolves with the function that releases the lock, or with `undefined` when another window has it. */
function holdLock(takesOver: boolean, onLost: () => void): Promise<(() => void) | undefined> {
  return new Promise((resolve) => {
    // `steal` takes the lock from its holder at once; `ifAvailable` passes null to the callback
    // instead of queuing.
    const options = takesOver ? { steal: true } : { ifAvailable: true };
    let release: (() => void) | undefined;
    navigator.locks
      .request(lockName, options, (lock) => {
        // The arrow looks `release` up when it is called, because the lock may have been regained
        // by then with a new release function.
        resolve(lock ? () => release?.() : undefined);
        return new Promise<void>((done) => {
          release = done;
          if (!lock) done();
        });
      })
      .catch(async () => {
        // Safari also takes it from a page that it keeps in its memory while the user is at another address.
        release &&= await holdLock(false, onLost);
        if (!release) onLost();
      });
  });
}

class BrowserOpenJournal implements OpenJournal {
  readonly #account: string;
  readonly #writer: string;
  readonly close: () => void;

  constructor(account: string, writer: string, release: () => void) {
    this.#account = account;
    this.#writer = writer;
    this.close = release;
  }

  readAll(): Promise<ReadonlyMap<string, unknown>> {
    return database.inTurn(async (opened) => {
      const entries = entriesOf(opened, 'readonly');
      const range = rangeOf(this.#account);
      // Both requests use the same transaction and range and return in key order, so equal indexes
      // belong together.
      const [keys, values] = await Promise.all([
        done(entries.getAllKeys(range)),
        done<unknown[]>(entries.getAll(range)),
      ]);
      return new Map(keys.map((key, index) => [(key as string[])[1]!, values[index]]));
    });
  }

  read(key: string): Promise<unknown> {
    return database.inTurn((opened) =>
      done<unknown>(entriesOf(opened, 'readonly').get([this.#account, key])),
    );
  }

  write(key: string, value: unknown, { outlivesPhone = false } = {}): Promise<void> {
    const put = (entries: IDBObjectStore) => void entries.put(value, [this.#account, key]);
    return this.#change(put, outlivesPhone ? 'strict' : 'relaxed');
  }

  delete(keys: readonly string[]): Promise<void> {
    return this.replace(keys, new Map());
  }

  /**
   * Runs in one transaction, so either all of it takes effect or nothing. Deletions come first: a
   * key in both arguments ends with its new value.
   */
  replace(keys: readonly string[], added: ReadonlyMap<string, unknown>): Promise<void> {
    return this.#change((entries) => {
      for (const key of keys) entries.delete([this.#account, key]);
      for (const [key, value] of added) entries.put(value, [this.#account, key]);
    });
  }

  /**
   * The check and the change share a read-write transaction, so no other window can replace the
   * writer id in between. The change is made inside the success handler, while the transaction
   * still accepts requests.
   */
  #change(change: (entries: IDBObjectStore) => void, durability?: IDBTransactionDurability): Promise<void> {
    return database.inTurn(async (opened) => {
      const entries = entriesOf(opened, 'readwrite', durability);
      let isTaken = false;
      const writer: IDBRequest<unknown> = entries.get(writerKey);
      writer.onsuccess = () => {
        isTaken = writer.result !== this.#writer;
        if (isTaken) entries.transaction.abort();
        else change(entries);
      };
      await finished(entries).catch((error: DOMException | null) => {
        // Must come first: the transaction was aborted on purpose here, and the error says nothing
        // about the cause.
        if (isTaken) throw new JournalError('taken');
        if (error?.name === 'QuotaExceededError') throw new JournalError('full');
        if (error?.name === 'DataError' || error?.name === 'NotReadableError')
          throw new JournalError('unreadable');
        throw error;
      });
    });
  }
}
