import { constants } from 'node:buffer';
import { randomUUID } from 'node:crypto';
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { Refusal, type StoredFile } from './area.ts';
import { jsonBytes } from './json-bytes.ts';

/** Taken at the start: a stopped clock would stop the saving too. */
const { setTimeout: startTimer } = globalThis;

/** What a writing has not brought to its end. */
const unfinished = '.new';

/** Nothing of what was asked for has been kept, and it may be asked for again. */
export const notSaved = () =>
  new Refusal(503, 'not_saved', '服务暂时无法保存，可能是磁盘已满。这次没有保存，请稍后再试。');

export const isDiskFull = (error: unknown): boolean =>
  error instanceof Error && 'code' in error && (error.code === 'ENOSPC' || error.code === 'EDQUOT');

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
    this.#file = join(folder, 'service.json');
    this.#files = join(folder, 'files');
    mkdirSync(this.#files, { recursive: true });
    this.incoming = join(folder, 'incoming');
    this.#log = log;
    this.#sections = this.#load();
  }

  /** Clears away what a former run was in the middle of. */
  clearUnfinished(): void {
    rmSync(this.incoming, { recursive: true, force: true });
    const folder = dirname(this.#file);
    for (const name of readdirSync(folder)) {
      if (name.startsWith(basename(this.#file)) && name.endsWith(unfinished)) {
        rmSync(join(folder, name), { force: true });
      }
    }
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
   * Ends once all that has changed so far is written; fails when it is lost. The old file stays until the new one is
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
    if (this.#state === 'closed') return;
    if (this.#state === 'lost') throw notSaved();
    const began = performance.now();
    const writing = this.#writeChanges();
    const pause = () => new Promise((resolve) => startTimer(resolve, performance.now() - began));
    this.#rest = writing.then(pause, () => {});
    await writing;
  }

  async #writeChanges(): Promise<void> {
    const isAwaited = this.#isAwaited;
    this.#isAwaited = false;
    const fresh = this.#fresh.length;
    const removed = [...this.#removed];
    const file = this.#newFile();
    try {
      const bytes = this.#bytes();
      if (!bytes.equals(this.#saved)) {
        await writeFile(file, bytes);
        if (this.#state === 'open') renameSync(file, this.#file);
      }
      this.#outdated = this.#saved;
      this.#saved = bytes;
    } catch (error) {
      rmSync(file, { force: true });
      if (!isAwaited) return;
      this.#lose(error);
    }
    if (this.#state === 'open') {
      this.#fresh.splice(0, fresh);
      this.#drop(removed);
      return;
    }
    rmSync(file, { force: true });
    // A store that was closed meanwhile has written all of this and more.
    if (this.#state === 'lost') throw notSaved();
  }

  #bytes(): Buffer {
    const room = this.#outdated;
    this.#outdated = undefined;
    const bytes = jsonBytes(this.#sections, room);
    if (bytes.length > constants.MAX_STRING_LENGTH) throw new Error('More than can be read again.');
    return bytes;
  }

  /** Each writing has its own: one that comes to nothing may still go on while the next one begins. */
  #newFile(): string {
    return `${this.#file}.${randomUUID()}${unfinished}`;
  }

  #drop(names: readonly string[]): void {
    for (const name of names) {
      this.#removed.delete(name);
      rmSync(join(this.#files, name), { force: true });
    }
  }

  #lose(error: unknown): void {
    if (this.#state !== 'open') return;
    this.#log(`The data could not be saved, and go on as they were before: ${error}`);
    this.#state = 'lost';
    this.#drop(this.#fresh);
  }

  /** Saves for the last time, at once: the next one to open the folder finds what stands there now. */
  async close(): Promise<void> {
    if (this.#state === 'open') {
      const file = this.#newFile();
      try {
        writeFileSync(file, this.#bytes());
        renameSync(file, this.#file);
        this.#state = 'closed';
        this.#drop([...this.#removed]);
      } catch (error) {
        this.#lose(error);
        rmSync(file, { force: true });
      }
    }
    await this.#rest;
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
      rmSync(join(this.#files, name), { force: true });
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
