import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { StoredFile } from './area.ts';

/**
 * The service's data: one JSON file that survives restarts, and the uploaded files beside it.
 * A section is a live object: change it in place, the file follows after the request.
 */
export class Store {
  /** Where files lie until their request has been answered. */
  readonly incoming: string;
  readonly #file: string;
  readonly #files: string;
  readonly #sections: Record<string, object>;
  #saved = '';
  #isClosed = false;

  constructor(folder: string, log: (line: string) => void) {
    this.#file = join(folder, 'service.json');
    this.#files = join(folder, 'files');
    mkdirSync(this.#files, { recursive: true });
    this.incoming = join(folder, 'incoming');
    rmSync(this.incoming, { recursive: true, force: true });
    this.#sections = this.#load(log);
  }

  #load(log: (line: string) => void): Record<string, object> {
    if (!existsSync(this.#file)) return {};
    this.#saved = readFileSync(this.#file, 'utf8');
    try {
      const data: unknown = JSON.parse(this.#saved);
      if (typeof data === 'object' && data !== null && !Array.isArray(data)) return { ...data };
    } catch {
      // told below
    }
    const kept = `${this.#file}.damaged-${Date.now()}`;
    renameSync(this.#file, kept);
    log(`The data file could not be read. It is kept as ${kept}; the service starts with sample data.`);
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

  /** Writes what has changed; the old file stays until the new one is whole. */
  save(): void {
    if (this.#isClosed) return;
    const text = JSON.stringify(this.#sections);
    if (text === this.#saved) return;
    const fresh = `${this.#file}.new`;
    writeFileSync(fresh, text);
    renameSync(fresh, this.#file);
    this.#saved = text;
  }

  /** Saves for the last time: the next one to open the folder finds what stands there now. */
  close(): void {
    this.save();
    this.#isClosed = true;
  }

  /** Takes over a file that came with a request and gives its new name; the ending tells its type. */
  keepFile({ path }: StoredFile, ending: string): string {
    const name = `${randomUUID()}.${ending.replace(/[^a-z0-9]/g, '') || 'bin'}`;
    renameSync(path, join(this.#files, name));
    return name;
  }

  /** Keeps what the service has made itself. */
  keepBytes(bytes: Uint8Array, ending: string): string {
    const name = `${randomUUID()}.${ending}`;
    writeFileSync(join(this.#files, name), bytes);
    return name;
  }

  findFile(name: string): StoredFile | undefined {
    if (!/^[\w-]+\.[a-z0-9]+$/.test(name)) return undefined;
    const path = join(this.#files, name);
    const found = statSync(path, { throwIfNoEntry: false });
    return found && { path, size: found.size };
  }

  /** What a closed store has saved may still name the file. */
  removeFile(name: string): void {
    const file = this.findFile(name);
    if (file && !this.#isClosed) rmSync(file.path, { force: true });
  }
}
