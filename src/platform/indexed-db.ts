export const done = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

/** A full disk may show only now. */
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
    database.onclose = () => reject(new Error('The browser has closed the storage.'));
    action.then(resolve, reject);
  });

/** A database whose actions run one after the other: what takes longer could be overtaken otherwise. */
export class OrderedDatabase<Opened extends { readonly database: IDBDatabase }> {
  readonly #open: () => Promise<Opened>;
  #last: Promise<unknown> = Promise.resolve();
  #opened: Promise<Opened> | undefined;

  constructor(open: () => Promise<Opened>) {
    this.#open = open;
  }

  inTurn<T>(action: (opened: Opened) => Promise<T>): Promise<T> {
    const turn = this.#last.then(() => this.#run(action).catch(() => this.#run(action)));
    this.#last = turn.catch(() => {});
    return turn;
  }

  /** After a failure the next try opens the database anew: the browser may have closed it. */
  async #run<T>(action: (opened: Opened) => Promise<T>): Promise<T> {
    this.#opened ??= this.#open();
    try {
      const opened = await this.#opened;
      return await unlessClosed(opened.database, action(opened));
    } catch (error) {
      void this.#opened.then(({ database }) => database.close()).catch(() => {});
      this.#opened = undefined;
      throw error;
    }
  }
}
