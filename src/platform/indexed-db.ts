export const done = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

/** Resolves once the transaction is written: a full disk may fail only that, after all requests have succeeded. */
export const finished = ({ transaction }: IDBObjectStore): Promise<void> =>
  new Promise((resolve, reject) => {
    transaction.oncomplete = () => resolve();
    transaction.onabort = () => reject(transaction.error);
  });

/**
 * The browser closes a database itself when its data are cleared or the disk fails. What was under way then
 * may never be answered.
 */
export const unlessClosed = <T>(database: IDBDatabase, action: Promise<T>): Promise<T> =>
  new Promise((resolve, reject) => {
    const closed = () => reject(new Error('The browser has closed the storage.'));
    database.addEventListener('close', closed);
    action.then(resolve, reject).finally(() => database.removeEventListener('close', closed));
  });

/** Drops the results: the actions that wait for these would keep them in memory. */
const settled = async (...turns: Promise<unknown>[]): Promise<void> => {
  await Promise.allSettled(turns);
};

/** A database whose actions take effect in the order of their calls: what takes longer could be overtaken otherwise. */
export class OrderedDatabase<Opened extends { readonly database: IDBDatabase }> {
  readonly #open: () => Promise<Opened>;
  #lastChange = Promise.resolve();
  #last = Promise.resolve();
  #opened: Promise<Opened> | undefined;

  constructor(open: () => Promise<Opened>) {
    this.#open = open;
  }

  inTurn<T>(action: (opened: Opened) => Promise<T>): Promise<T> {
    const turn = this.#runAfter(this.#last, action);
    this.#last = settled(turn);
    this.#lastChange = this.#last;
    return turn;
  }

  /** For actions that only read: several run at once. */
  reading<T>(action: (opened: Opened) => Promise<T>): Promise<T> {
    const turn = this.#runAfter(this.#lastChange, action);
    this.#last = settled(this.#last, turn);
    return turn;
  }

  #runAfter<T>(last: Promise<void>, action: (opened: Opened) => Promise<T>): Promise<T> {
    return last.then(() => this.#run(action).catch(() => this.#run(action)));
  }

  /** After a failure the next try opens the database anew: the browser may have closed it. */
  async #run<T>(action: (opened: Opened) => Promise<T>): Promise<T> {
    this.#opened ??= this.#open();
    const mine = this.#opened;
    try {
      const opened = await mine;
      return await unlessClosed(opened.database, action(opened));
    } catch (error) {
      void mine.then(({ database }) => database.close()).catch(() => {});
      if (this.#opened === mine) this.#opened = undefined;
      throw error;
    }
  }
}
