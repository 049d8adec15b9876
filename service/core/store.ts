import { constants } from 'node:buffer';
import { randomUUID } from 'node:crypto';
import {
  accessSync,
  existsSync,
  mkdirSync,
  constants as modes,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { rename, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { Refusal, type StoredFile } from './area.ts';
import { flushFile, flushFolder } from './flush.ts';
import { jsonBytes } from './json-bytes.ts';

/** The real timer, taken at the start: tests with fake timers would stop the saving too. */
const { setTimeout: startTimer } = globalThis;

/** The ending of a data file that is still being written. */
const unfinished = '.new';

/** Finds the names of stored files in any text. */
const fileNames = /[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}\.[a-z\d]+/g;

/** The reply when saving has failed: nothing of the request was kept, and it can be sent again. */
export const notSaved = () =>
  new Refusal(503, 'not_saved', '服务暂时无法保存，可能是磁盘已满。这次没有保存，请稍后再试。');

export const isDiskFull = (error: unknown): boolean =>
  error instanceof Error && 'code' in error && (error.code === 'ENOSPC' || error.code === 'EDQUOT');

/** Deletes a file that is no longer needed. If that fails, a later start tries again. */
function discard(path: string): void {
  try {
    rmSync(path, { force: true });
  } catch {
    // Another program may have it open, or the disk may be full.
  }
}

/**
 * The service's data: one JSON file that survives restarts, and the uploaded files beside it.
 * A section is a live object: change it in place, the file follows after the request.
 *
 * After a failed write the store is lost: it has changes in memory that are not on the disk. Their requests
 * fail, and a new store takes over with the data that were written last.
 */
export class Store {
  /** The folder for uploaded files until their request is answered. */
  readonly incoming: string;
  readonly #folder: string;
  readonly #file: string;
  readonly #files: string;
  readonly #log: (line: string) => void;
  readonly #sections: Record<string, object>;
  /** The present content of the data file. */
  #saved: Buffer = Buffer.alloc(0);
  /** The content before that. The next write reuses its memory. */
  #outdated: Buffer | undefined;
  #state: 'open' | 'closed' | 'lost' = 'open';
  /** The next write, which has not begun yet. All changes since the last one began share it. */
  #next: Promise<void> | undefined;
  #isAwaited = false;
  /** Resolves when the next write may begin. */
  #rest: Promise<unknown> = Promise.resolve();
  /** Stored files that the data on the disk don't name yet, and deleted files that they may still name. */
  #fresh: string[] = [];
  #removed = new Set<string>();

  constructor(folder: string, log: (line: string) => void) {
    this.#folder = folder;
    this.#file = join(folder, 'service.json');
    this.#files = join(folder, 'files');
    mkdirSync(this.#files, { recursive: true });
    this.incoming = join(folder, 'incoming');
    this.#log = log;
    this.#sections = this.#load();
  }

  /** For the first store of a run: fails if the folder is read-only, deletes leftovers of earlier runs. */
  prepareFolder(): void {
    for (const folder of [this.#folder, this.#files]) accessSync(folder, modes.W_OK);
    rmSync(this.incoming, { recursive: true, force: true });
    const dataFile = basename(this.#file);
    const others = readdirSync(this.#folder).filter(
      (name) => name.startsWith('service') && name !== dataFile,
    );
    const isUnfinished = (name: string) => name.startsWith(dataFile) && name.endsWith(unfinished);
    for (const name of others.filter(isUnfinished)) rmSync(join(this.#folder, name), { force: true });
    // Copies of the data file, made by the service or by hand, still name stored files: with one, or without
    // any data, none is deleted.
    if (this.#saved.length > 0 && others.every(isUnfinished)) this.#dropUnnamed();
  }

  /** Deletes stored files that the data don't name: a killed run leaves some. */
  #dropUnnamed(): void {
    const stored = readdirSync(this.#files).join('\n').match(fileNames);
    if (!stored) return;
    const named = new Set([...this.#fresh, ...(this.#saved.toString('latin1').match(fileNames) ?? [])]);
    this.#drop(stored.filter((name) => !named.has(name)));
  }

  #load(): Record<string, object> {
    if (!existsSync(this.#file)) return {};
    this.#saved = readFileSync(this.#file);
    try {
      const data: unknown = JSON.parse(this.#saved.toString());
      if (typeof data === 'object' && data !== null && !Array.isArray(data)) return { ...data };
    } catch {
      // logged below
    }
    const kept = `${this.#file}.damaged-${Date.now()}`;
    renameSync(this.#file, kept);
    this.#log(`The data file could not be read. It is kept as ${kept}; the service starts with sample data.`);
    return {};
  }

  /** The section of that name, made on first use. */
  section<T extends object>(name: string, create: () => T): T {
    this.#sections[name] ??= create();
    return this.#sections[name] as T;
  }

  /** The section of that name, if an earlier run has left one. */
  found<T extends object>(name: string): T | undefined {
    return this.#sections[name] as T | undefined;
  }

  get isLost(): boolean {
    return this.#state === 'lost';
  }

  /**
   * Resolves once all changes so far are on the disk; fails when the store is lost. The old file stays until
   * the new one is complete. While the data are turned into text no request is answered. So many changes
   * share one write, and a pause as long as that follows.
   */
  save(): Promise<void> {
    this.#isAwaited = true;
    return this.#begin();
  }

  /** For changes that no request waits for. If writing fails, the next write includes them. */
  saveSoon(): void {
    this.#begin().catch(() => {});
  }

  #begin(): Promise<void> {
    this.#next ??= this.#rest.then(() => this.#write());
    return this.#next;
  }

  async #write(): Promise<void> {
    this.#next = undefined;
    if (this.#state !== 'open') throw notSaved();
    const began = performance.now();
    const writing = this.#writeChanges();
    // By now the text is made. While it goes to the disk, requests are answered again.
    const textMs = performance.now() - began;
    const pause = () => new Promise((resolve) => startTimer(resolve, textMs));
    this.#rest = writing.then(pause, () => {});
    await writing;
  }

  async #writeChanges(): Promise<void> {
    const isAwaited = this.#isAwaited;
    this.#isAwaited = false;
    const fresh = [...this.#fresh];
    const removed = [...this.#removed];
    const file = `${this.#file}${unfinished}`;
    try {
      const bytes = this.#bytes();
      // Files first: after a power cut at any moment, all files that the data name are there.
      await this.#flushFiles(fresh);
      if (!bytes.equals(this.#saved)) {
        await writeFile(file, bytes, { flush: true });
        await rename(file, this.#file);
        // The data are in place now, so a failure here is no failed save: the user would enter everything
        // twice.
        await flushFolder(this.#folder).catch(() => {});
      }
      this.#outdated = this.#saved;
      this.#saved = bytes;
    } catch (error) {
      discard(file);
      if (!isAwaited) return;
      this.#lose(error);
      throw notSaved();
    }
    this.#fresh.splice(0, fresh.length);
    this.#drop(removed);
  }

  async #flushFiles(names: readonly string[]): Promise<void> {
    for (const name of names) await flushFile(join(this.#files, name));
    if (names.length > 0) await flushFolder(this.#files);
  }

  #bytes(): Buffer {
    const room = this.#outdated;
    this.#outdated = undefined;
    const bytes = jsonBytes(this.#sections, room);
    if (bytes.length > constants.MAX_STRING_LENGTH) throw new Error('More than can be read again.');
    return bytes;
  }

  #drop(names: readonly string[]): void {
    for (const name of names) {
      this.#removed.delete(name);
      discard(join(this.#files, name));
    }
  }

  #lose(error: unknown): void {
    this.#log(`The data could not be saved, and go on as they were before: ${error}`);
    this.#state = 'lost';
    this.#drop(this.#fresh);
  }

  /** Saves for the last time. After that another store may open the folder. */
  async close(): Promise<void> {
    // Fails for a lost store, which was logged, and for a closed one, which has nothing to save.
    await this.save().catch(() => {});
    this.#state = 'closed';
  }

  /** Keeps an uploaded file and gives its new name, with this ending. */
  keepFile({ path }: StoredFile, ending: string): string {
    return this.#keep(ending.replace(/[^a-z0-9]/g, '') || 'bin', (kept) => renameSync(path, kept));
  }

  /** The same for a file that the service has made itself. */
  keepBytes(bytes: Uint8Array, ending: string): string {
    return this.#keep(ending, (kept) => writeFileSync(kept, bytes));
  }

  #keep(ending: string, write: (path: string) => void): string {
    if (this.#state !== 'open') throw notSaved();
    const name = `${randomUUID()}.${ending}`;
    try {
      write(join(this.#files, name));
    } catch (error) {
      discard(join(this.#files, name));
      throw error;
    }
    this.#fresh.push(name);
    return name;
  }

  findFile(name: string): StoredFile | undefined {
    if (!/^[\w-]+\.[a-z0-9]+$/.test(name) || this.#removed.has(name)) return undefined;
    const path = join(this.#files, name);
    const found = statSync(path, { throwIfNoEntry: false });
    return found && { path, size: found.size };
  }

  /** Deletes a stored file, once the data on the disk no longer name it. */
  removeFile(name: string): void {
    if (this.findFile(name)) this.#removed.add(name);
  }
}
