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

/** Taken at the start: a stopped clock would stop the saving too. */
const { setTimeout: startTimer } = globalThis;

/** What a writing has not brought to its end. */
const unfinished = '.new';

/** The names that stored files get, wherever they stand. */
const fileNames = /[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}\.[a-z\d]+/g;

/** Nothing of what was asked for has been kept, and it may be asked for again. */
export const notSaved = () =>
  new Refusal(503, 'not_saved', '服务暂时无法保存，可能是磁盘已满。这次没有保存，请稍后再试。');

export const isDiskFull = (error: unknown): boolean =>
  error instanceof Error && 'code' in error && (error.code === 'ENOSPC' || error.code === 'EDQUOT');

/** Removes what no data name. What can't go now goes at a later start: no save fails for it. */
function discard(path: string): void {
  try {
    rmSync(path, { force: true });
  } catch {
    // Another program may hold it, or the disk takes nothing more.
  }
}

/**
 * The service's data: one JSON file that survives restarts, and the uploaded files beside it.
 * A section is a live object: change it in place, the file follows after the request.
 *
 * A store that could not write is lost: it holds what nobody has been promised, and whoever waits for it hears so.
 * A new one goes on from what was written last.
 */
export class Store {
  /** Where files lie until their request has been answered. */
  readonly incoming: string;
  readonly #folder: string;
  readonly #file: string;
  readonly #files: string;
  readonly #log: (line: string) => void;
  readonly #sections: Record<string, object>;
  /** What stands in the file. */
  #saved: Buffer = Buffer.alloc(0);
  /** What stood there before: the next writing takes its place in memory. */
  #outdated: Buffer | undefined;
  #state: 'open' | 'closed' | 'lost' = 'open';
  /** The writing that has yet to begin, for all who have changed something since the last one began. */
  #next: Promise<void> | undefined;
  #isAwaited = false;
  /** Ends when the next writing may begin. */
  #rest: Promise<unknown> = Promise.resolve();
  /** Files that the written data don't name yet, and those that they may still name. */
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

  /** For the first store of a run: fails where nothing can be written, and clears away what a former run has left. */
  prepareFolder(): void {
    for (const folder of [this.#folder, this.#files]) accessSync(folder, modes.W_OK);
    rmSync(this.incoming, { recursive: true, force: true });
    const dataFile = basename(this.#file);
    const others = readdirSync(this.#folder).filter(
      (name) => name.startsWith('service') && name !== dataFile,
    );
    const isUnfinished = (name: string) => name.startsWith(dataFile) && name.endsWith(unfinished);
    for (const name of others.filter(isUnfinished)) rmSync(join(this.#folder, name), { force: true });
    // Data that were set aside, by the service or by hand, still name their files. So may those that are not there.
    if (this.#saved.length > 0 && others.every(isUnfinished)) this.#dropUnnamed();
  }

  /** A killed run leaves files whose data it never wrote, and files that it had yet to remove. */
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
      // told below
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
   * Ends once all that has changed so far is on the disk; fails when it is lost. The old file stays until the new one is
   * whole. Turning all data into text takes a while in which nobody is answered: many changes share one writing,
   * and at least half of the time is left to requests.
   */
  save(): Promise<void> {
    this.#isAwaited = true;
    return this.#begin();
  }

  /** For what has come about without a request: what can't be written now stays for later. */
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
    // The text is made by now. While the disk takes it, others are answered.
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
      // In this order a power cut at any moment leaves data whose files are all there.
      await this.#flushFiles(fresh);
      if (!bytes.equals(this.#saved)) {
        await writeFile(file, bytes, { flush: true });
        await rename(file, this.#file);
        // From here on the data stand in the file: whoever was told otherwise would enter them twice.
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

  /** Saves for the last time: the next one to open the folder finds what stands there now. */
  async close(): Promise<void> {
    // One that is lost has said so, and a closed one has nothing more to save.
    await this.save().catch(() => {});
    this.#state = 'closed';
  }

  /** Takes over a file that came with a request and gives its new name; the ending tells its type. */
  keepFile({ path }: StoredFile, ending: string): string {
    return this.#keep(ending.replace(/[^a-z0-9]/g, '') || 'bin', (kept) => renameSync(path, kept));
  }

  /** Keeps what the service has made itself. */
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

  /** It goes once nothing that is written names it any more. */
  removeFile(name: string): void {
    if (this.findFile(name)) this.#removed.add(name);
  }
}
