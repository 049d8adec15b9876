import type { WriterFunctions } from './file-writer.ts';
import { WorkerCalls } from './worker-calls.ts';

export interface CachedFile {
  readonly name: string;
  readonly size: number;
  /** Milliseconds since 1970. */
  readonly modified: number;
}

/** A folder for what can be fetched again. Any operation may fail; the phone may empty it. */
export interface CacheFolder {
  read(name: string): Promise<Uint8Array<ArrayBuffer> | undefined>;
  write(name: string, bytes: Uint8Array<ArrayBuffer> | Blob): Promise<void>;
  list(): Promise<CachedFile[]>;
  delete(name: string): Promise<void>;
  clear(): Promise<void>;
}

const writer = new WorkerCalls<WriterFunctions>(
  () => new Worker(new URL('./file-writer.ts', import.meta.url), { type: 'module' }),
);

/** A folder in the browser's own file system. */
export class BrowserCacheFolder implements CacheFolder {
  readonly #name: string;

  constructor(name: string) {
    this.#name = name;
  }

  async #open(): Promise<FileSystemDirectoryHandle> {
    const root = await navigator.storage.getDirectory();
    return root.getDirectoryHandle(this.#name, { create: true });
  }

  async read(name: string): Promise<Uint8Array<ArrayBuffer> | undefined> {
    const folder = await this.#open();
    const handle = await folder.getFileHandle(name).catch(() => undefined);
    return handle && new Uint8Array(await (await handle.getFile()).arrayBuffer());
  }

  async write(name: string, bytes: Uint8Array<ArrayBuffer> | Blob): Promise<void> {
    const handle = await (await this.#open()).getFileHandle(name, { create: true });
    // Before Safari 26 only workers may write.
    if (!('createWritable' in handle)) return writer.call('writeFile', [this.#name, name, bytes]);
    const file = await handle.createWritable();
    await file.write(bytes);
    await file.close();
  }

  async list(): Promise<CachedFile[]> {
    const handles: FileSystemFileHandle[] = [];
    for await (const handle of (await this.#open()).values()) {
      if (handle.kind === 'file') handles.push(handle as FileSystemFileHandle);
    }
    // All at once: one after the other takes seven times as long.
    const files = await Promise.all(handles.map((handle) => handle.getFile()));
    return files.map(({ name, size, lastModified }) => ({ name, size, modified: lastModified }));
  }

  async delete(name: string): Promise<void> {
    await (await this.#open()).removeEntry(name);
  }

  async clear(): Promise<void> {
    // Without a folder this would fail.
    await this.#open();
    const root = await navigator.storage.getDirectory();
    await root.removeEntry(this.#name, { recursive: true });
  }
}
