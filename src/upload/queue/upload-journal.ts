import { computed, effect } from '@preact/signals';
import { type Journal, JournalError, type OpenJournal } from '../../platform/journal.ts';
import {
  type KeptWork,
  readKept,
  recordOf,
  type SentFile,
  type StoredRecord,
  strayKeys,
} from './kept-record.ts';
import type { UploadQueueItem } from './upload-item.ts';
import { type UploadSession, unreadableFile } from './upload-session.ts';

interface Opened {
  readonly store: OpenJournal;
  readonly former: KeptWork;
}

interface JournalOwner {
  readonly journal: Journal;
  /** The id of the account that is signed in. */
  account(): Promise<string>;
  onLost(): void;
}

/**
 * Keeps the queue's pictures on the phone, with their files and the user's choices, until they are published
 * or removed. Where the phone has no storage or no room for it, the queue works without.
 */
export class UploadJournal {
  readonly #owner: JournalOwner;
  readonly #session: UploadSession;
  #opened: Promise<Opened | undefined> = Promise.resolve(undefined);
  readonly #followed = new Map<UploadQueueItem, (() => void)[]>();
  /** Records that have changed since the last write, by their keys. */
  #changed = new Map<string, StoredRecord>();
  /** Keys to delete with the next write. */
  readonly #done = new Set<string>();
  #isWriting = false;

  constructor(session: UploadSession, owner: JournalOwner) {
    this.#session = session;
    this.#owner = owner;
    session.scope.signal.addEventListener('abort', () => void this.#close());
  }

  /** What an earlier run has left. `undefined` without a journal, or when another window keeps it. */
  async open({ takesOver }: { takesOver: boolean }): Promise<KeptWork | undefined> {
    return (await this.#open(takesOver))?.former;
  }

  #open(takesOver: boolean): Promise<Opened | undefined> {
    this.#opened = this.#opened.then((opened) => opened ?? this.#tryOpen(takesOver));
    return this.#opened;
  }

  async #tryOpen(takesOver: boolean): Promise<Opened | undefined> {
    const { journal, account, onLost } = this.#owner;
    const loseUnlessOver = () => {
      if (!this.#session.isOver) onLost();
    };
    let store: OpenJournal | undefined;
    try {
      const name = await account();
      if (this.#session.isOver) return undefined;
      store = await journal.open(name, { takesOver, onLost: loseUnlessOver });
      if (!store) return undefined;
      const entries = await store.readAll();
      await store.delete(strayKeys(entries));
      return { store, former: readKept(entries) };
    } catch {
      // Left open, it would look to the next try like the journal of another window.
      store?.close();
      return undefined;
    }
  }

  async #close(): Promise<void> {
    for (const stops of this.#followed.values()) for (const stop of stops) stop();
    this.#followed.clear();
    const changed = this.#takeChanges();
    const store = (await this.#opened)?.store;
    // The last changes before a sign-out are still written, for the next sign-in.
    if (changed.size > 0) await store?.replace([], changed).catch(() => {});
    store?.close();
  }

  /** Returns the journal's copy, or `file` itself without room for one. Fails when it can't be read. */
  async keepFile(id: string, file: Blob): Promise<Blob> {
    try {
      await this.#write(`file/${id}`, file);
      return ((await (await this.#opened)?.store.read(`file/${id}`)) as Blob | undefined) ?? file;
    } catch (error) {
      if (error instanceof JournalError && error.fault === 'unreadable') throw unreadableFile();
      return file;
    }
  }

  keepRecord(id: string, record: StoredRecord, options?: { outlivesPhone: boolean }): Promise<void> {
    return this.#write(`item/${id}`, record, options).catch(ignoreUnlessTaken);
  }

  /** Writes every change of the picture, or of its place in the queue, until `forget`. */
  follow(item: UploadQueueItem, orderOf: () => number): void {
    if (this.#followed.has(item) || this.#session.isOver) return;
    const stops: (() => void)[] = [];
    this.#followed.set(item, stops);
    const noteChange = () => {
      this.#changed.set(`item/${item.keptId}`, recordOf(item, orderOf()));
      void this.#writeChanges();
    };
    stops.push(effect(noteChange));
    const lighting = computed(() => item.fields.value.lighting);
    const key = `lighting/${item.keptId}`;
    let isKept = false;
    stops.push(
      effect(() => {
        if (lighting.value) void this.#write(key, lighting.value).catch(() => {});
        else if (isKept) void this.#delete([key]);
        isKept = lighting.value !== undefined;
      }),
    );
  }

  /**
   * Changes during a write go together into the next one: single writes could delay the last tap too long.
   */
  async #writeChanges(): Promise<void> {
    if (this.#isWriting) return;
    this.#isWriting = true;
    while (this.#changed.size + this.#done.size > 0 && !this.#session.isOver) {
      const [done, records] = [[...this.#done], this.#takeChanges()];
      this.#done.clear();
      await this.#change((store) => store.replace(done, records)).catch(() => {});
    }
    this.#isWriting = false;
  }

  #takeChanges(): ReadonlyMap<string, StoredRecord> {
    const changed = this.#changed;
    this.#changed = new Map();
    return changed;
  }

  /** Writes the record before a request that must not be repeated. Fails only if another window took over. */
  async saveForGood(item: UploadQueueItem, order: number): Promise<void> {
    if (!this.#followed.has(item)) return;
    this.#changed.delete(`item/${item.keptId}`);
    await this.keepRecord(item.keptId, recordOf(item, order), { outlivesPhone: true });
  }

  /**
   * The parts of a collage take its place, in one write: after a restart there is either the whole or every
   * part. Without these records the parts' files would be deleted then.
   */
  async replace(item: UploadQueueItem, order: number, parts: readonly UploadQueueItem[]): Promise<void> {
    this.#stopFollowing(item);
    const entries = parts.flatMap((part, index): [string, unknown][] => {
      const record = recordOf(part, order + index / parts.length);
      const { lighting } = part.now;
      const own: [string, unknown] = [`item/${part.keptId}`, record];
      return lighting ? [own, [`lighting/${part.keptId}`, lighting]] : [own];
    });
    await this.#change((store) => store.replace(keysOf(item.keptId), new Map(entries)));
  }

  #stopFollowing(item: UploadQueueItem): void {
    for (const stop of this.#followed.get(item) ?? []) stop();
    this.#followed.delete(item);
    this.#changed.delete(`item/${item.keptId}`);
  }

  /**
   * `draftIds` still have to be deleted at the service: unless noted, they would be offered after a restart.
   */
  forget(item: UploadQueueItem, draftIds: readonly string[] = []): void {
    this.#stopFollowing(item);
    const deletions = new Map(draftIds.map((id) => [`delete/${id}`, true]));
    void this.#change((store) => store.replace(keysOf(item.keptId), deletions)).catch(() => {});
  }

  forgetKept(id: string): void {
    void this.#delete(keysOf(id));
  }

  noteDeletion(draftId: string): Promise<void> {
    return this.#write(`delete/${draftId}`, true).catch(() => {});
  }

  deletionDone(draftId: string): void {
    void this.#delete([`delete/${draftId}`]);
  }

  /** Written before the request: after a restart the app has to know that there may be a draft. */
  noteSentFile(id: string, file: SentFile): Promise<void> {
    return this.#write(`sent/${id}`, file, { outlivesPhone: true }).catch(ignoreUnlessTaken);
  }

  /** Not before the last changes of its picture: one of them is the draft that came of it. */
  forgetSentFile(id: string): void {
    this.#done.add(`sent/${id}`);
    void this.#writeChanges();
  }

  #write(key: string, value: unknown, options?: { outlivesPhone: boolean }): Promise<void> {
    return this.#change((store) => store.write(key, value, options));
  }

  async #change(change: (store: OpenJournal) => Promise<void>): Promise<void> {
    const opened = await this.#open(true);
    if (this.#session.isOver) return;
    try {
      if (opened) await change(opened.store);
    } catch (error) {
      // A window that has slept hears only now that another one has taken over.
      if (isTaken(error) && !this.#session.isOver) this.#owner.onLost();
      throw error;
    }
  }

  async #delete(keys: readonly string[]): Promise<void> {
    await this.#change((store) => store.delete(keys)).catch(() => {});
  }
}

const keysOf = (id: string) => [`item/${id}`, `file/${id}`, `lighting/${id}`];

const isTaken = (error: unknown) => error instanceof JournalError && error.fault === 'taken';

function ignoreUnlessTaken(error: unknown): void {
  if (isTaken(error)) throw error;
}
