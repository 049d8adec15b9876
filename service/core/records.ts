import { badRequest, notFound } from './area.ts';
import { wholeOf } from './read-fields.ts';

/** Gives the records of one owner their ids, which are unique across all kinds. */
export class RecordBook {
  /** How many records there may be of each kind. */
  readonly most: number;
  readonly #data: { lastId: number };
  readonly #now: () => Date;

  constructor(data: { lastId: number }, now: () => Date, most = Infinity) {
    this.#data = data;
    this.#now = now;
    this.most = most;
  }

  newId(): number {
    return ++this.#data.lastId;
  }

  /** Whether a record has ever had this id. */
  wasGiven(id: number): boolean {
    return id > 0 && id <= this.#data.lastId;
  }

  /** The `updated_at` for a change: always later than the last one, even within the same millisecond. */
  stamp(last = ''): string {
    const after = last === '' ? 0 : Date.parse(last) + 1;
    return new Date(Math.max(this.#now().getTime(), after)).toISOString();
  }
}

/** Each kind has its own key for the id. `updated_at` is the version of records that several phones change. */
type Identified<Key extends string> = { readonly [key in Key]: number } & { updated_at?: string };

/** The records of one kind, in a list of the store. Ids may be given as numbers or as texts. */
export class Records<Key extends string, T extends Identified<Key>> {
  readonly all: T[];
  readonly #key: Key;
  readonly #book: RecordBook;
  readonly #missing: string;

  /** `missing` is the message for a record that does not exist. */
  constructor(book: RecordBook, all: T[], key: Key, missing: string) {
    this.#book = book;
    this.all = all;
    this.#key = key;
    this.#missing = missing;
  }

  add(fields: Omit<T, Key>): T {
    const { most } = this.#book;
    if (this.all.length >= most) throw badRequest(`最多保存 ${most} 条，请先删除一些。`);
    const record = { [this.#key]: this.#book.newId(), ...fields } as unknown as T;
    this.all.push(record);
    return record;
  }

  find(id: unknown): T | undefined {
    const wanted = wholeOf(id);
    return this.all.find((one) => one[this.#key] === wanted);
  }

  get(id: unknown): T {
    const record = this.find(id);
    if (!record) throw notFound(this.#missing);
    return record;
  }

  /** Changes some fields; a new version only when something differs. */
  change(record: T, fields: Partial<T>): void {
    const before = JSON.stringify(record);
    Object.assign(record, fields);
    if (record.updated_at !== undefined && JSON.stringify(record) !== before) {
      record.updated_at = this.#book.stamp(record.updated_at);
    }
  }

  /** Deletes a record. No error if it was deleted before, as a request can arrive twice. */
  remove(id: unknown): void {
    const record = this.find(id);
    if (record) this.all.splice(this.all.indexOf(record), 1);
    else if (!this.#book.wasGiven(wholeOf(id) ?? 0)) throw notFound(this.#missing);
  }
}
