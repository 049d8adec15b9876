import { ApiError } from '../net/api-error.ts';
import type { CacheFolder } from '../platform/cache-folder.ts';
import { DownloadQueue, ImageLoadCancelled, type PictureBytes } from './download-queue.ts';
import { imageCacheKey, pictureAddress } from './image-cache-key.ts';
import { isReplaceable, joinTag, splitTag, type TaggedPicture } from './replaceable-pictures.ts';

export type FetchImage = (url: URL, signal: AbortSignal) => Promise<PictureBytes>;
/** `undefined` when the picture is still the one with that tag. */
export type FetchIfChanged = (
  url: URL,
  signal: AbortSignal,
  tag: string | undefined,
) => Promise<TaggedPicture | undefined>;

/** What a former user has left in the folder. While it is there, nothing is read. */
interface FormerPictures {
  isThere(): Promise<boolean>;
}

interface Held {
  readonly bytes: PictureBytes;
  /** The address under which views show the bytes, made when the first one asks. */
  address?: string;
}

interface Load {
  readonly bytes: Promise<PictureBytes>;
  /** A later view may be in more of a hurry than the one that began the load. */
  readonly wish: { isUrgent: boolean };
}

const sizeOf = (bytes: PictureBytes) => (bytes instanceof Blob ? bytes.size : bytes.length);
const fileOf = (bytes: PictureBytes) => (bytes instanceof Blob ? bytes : new Blob([bytes]));

const memoryLimit = 24 * 2 ** 20;
const diskLimit = 120 * 2 ** 20;
const diskAfterTrim = 96 * 2 ** 20;

/**
 * Keeps the bytes of pictures in memory and on disk, loads each address once at a time, and stops a load
 * when no view wants its picture any more.
 */
export class ImageLoader {
  readonly #fetch: FetchImage;
  readonly #folder: CacheFolder | undefined;
  readonly #fetchIfChanged: FetchIfChanged | undefined;
  readonly #former: FormerPictures | undefined;
  /** Ordered by use: the first is the one not used for the longest time. */
  readonly #memory = new Map<string, Held>();
  readonly #loading = new Map<string, Load>();
  readonly #views = new Map<string, number>();
  readonly #queue = new DownloadQueue();
  /** Pictures that no view needs any more, whose load was still reading the disk. */
  readonly #unwanted = new Set<string>();
  /** Changes to the folder follow each other: while one file is being written it cannot be emptied. */
  #diskChanges = Promise.resolve();
  #clearings = 0;
  /** While this is above 0, nothing is read from the folder: a picture that is being deleted must not come back. */
  #removals = 0;
  #memoryBytes = 0;
  /** Unknown until the folder has been looked through. */
  #diskBytes: number | undefined;

  constructor(
    fetch: FetchImage,
    folder?: CacheFolder,
    fetchIfChanged?: FetchIfChanged,
    former?: FormerPictures,
  ) {
    this.#fetch = fetch;
    this.#folder = folder;
    this.#fetchIfChanged = fetchIfChanged;
    this.#former = former;
  }

  set lowDataMode(isOn: boolean) {
    this.#queue.limit = isOn ? 2 : 4;
  }

  /** The bytes; at once when they are in memory. A priority load starts before all that wait. */
  load(url: URL, priority = false): PictureBytes | Promise<PictureBytes> {
    const key = pictureAddress(url);
    const held = this.#use(key);
    if (held) return held.bytes;
    const running = this.#loading.get(key);
    if (running) {
      if (priority) {
        running.wish.isUrgent = true;
        this.#queue.moveToFront(key);
      }
      return running.bytes;
    }
    const wish = { isUrgent: priority };
    const bytes = this.#loadAfresh(key, url, wish).finally(() => {
      if (this.#loading.get(key)?.wish === wish) this.#loading.delete(key);
    });
    this.#loading.set(key, { bytes, wish });
    return bytes;
  }

  /** An address that an image element can show, while the picture is in memory. */
  addressInMemory(url: URL): string | undefined {
    const held = this.#use(pictureAddress(url));
    if (held) held.address ??= URL.createObjectURL(fileOf(held.bytes));
    return held?.address;
  }

  /**
   * The bytes under this address are no picture, as when a proxy sent its own page: whoever wants the picture
   * next fetches it anew.
   */
  drop(url: URL, address: string): void {
    const key = pictureAddress(url);
    // Two views may report the same bytes: by the second time, new ones may have arrived.
    if (this.#memory.get(key)?.address !== address) return;
    this.#forget(key);
    void this.#removeFromDisk((folder) => folder.delete(imageCacheKey(key)));
  }

  /** A view shows, or wants to show, this picture. */
  retain(url: URL): void {
    const key = pictureAddress(url);
    this.#views.set(key, (this.#views.get(key) ?? 0) + 1);
    this.#unwanted.delete(key);
  }

  release(url: URL): void {
    const key = pictureAddress(url);
    const count = (this.#views.get(key) ?? 0) - 1;
    if (count > 0) {
      this.#views.set(key, count);
      return;
    }
    this.#views.delete(key);
    // A view that needs the picture again must not get the cancelled load.
    if (this.#queue.cancel(key)) this.#loading.delete(key);
    else if (this.#loading.has(key)) this.#unwanted.add(key);
    // Forgotten, so that the next view asks the service whether the picture has changed. But not at once: a view that
    // only switches to the service's other host name needs it again in the same moment.
    if (isReplaceable(url)) queueMicrotask(() => !this.#views.has(key) && this.#forget(key));
    this.#shrinkMemory();
  }

  async cacheSizeBytes(): Promise<number> {
    const files = await this.#folder?.list().catch(() => []);
    return (files ?? []).reduce((sum, file) => sum + file.size, this.#memoryBytes);
  }

  /** Fails when pictures are still on the disk. */
  async clearAll(): Promise<void> {
    this.#clearings++;
    for (const key of this.#memory.keys()) this.#forget(key);
    this.#loading.clear();
    this.#queue.cancelAll();
    let failure: unknown;
    await this.#removeFromDisk(async (folder) => {
      this.#diskBytes = undefined;
      await folder.clear().catch((error: unknown) => {
        failure = error;
      });
    });
    if (failure) throw failure;
  }

  #use(key: string): Held | undefined {
    const held = this.#memory.get(key);
    if (!held) return undefined;
    this.#memory.delete(key);
    this.#memory.set(key, held);
    return held;
  }

  async #loadAfresh(key: string, url: URL, wish: Load['wish']): Promise<PictureBytes> {
    const clearings = this.#clearings;
    try {
      const isClosed = (await this.#former?.isThere()) || this.#removals > 0;
      const stored = isClosed
        ? undefined
        : await this.#folder?.read(imageCacheKey(key)).catch(() => undefined);
      const isUnwanted = this.#unwanted.delete(key);
      if (clearings !== this.#clearings) throw new ImageLoadCancelled();
      const mayHaveChanged = this.#fetchIfChanged !== undefined && isReplaceable(url);
      if (stored?.length && !mayHaveChanged) {
        this.#remember(key, stored);
        return stored;
      }
      if (isUnwanted) throw new ImageLoadCancelled();
      const fetch = (signal: AbortSignal) =>
        mayHaveChanged ? this.#fetchAnew(key, url, signal, stored) : this.#fetch(url, signal);
      const bytes = await this.#queue.run(key, fetch, wish.isUrgent);
      this.#remember(key, bytes);
      if (!mayHaveChanged) void this.#changeDisk((folder) => this.#writeDiskFile(folder, key, bytes));
      return bytes;
    } catch (error) {
      // `clearAll` has cancelled the load, but a view still waits for the picture.
      if (clearings !== this.#clearings && this.#views.has(key)) return this.load(url, wish.isUrgent);
      throw error;
    }
  }

  /** Asks whether the stored picture has changed. Without a network, the stored one is shown. */
  async #fetchAnew(
    key: string,
    url: URL,
    signal: AbortSignal,
    file: Uint8Array<ArrayBuffer> | undefined,
  ): Promise<PictureBytes> {
    const known = file && splitTag(file);
    try {
      const changed = await this.#fetchIfChanged!(url, signal, known?.tag);
      if (changed) void this.#changeDisk((folder) => this.#writeDiskFile(folder, key, joinTag(changed)));
      // The service answers "not changed" only to requests with a tag.
      return (changed ?? known!).bytes;
    } catch (error) {
      if (known && error instanceof ApiError && error.mayPass) return known.bytes;
      throw error;
    }
  }

  #remember(key: string, bytes: PictureBytes): void {
    this.#forget(key);
    this.#memory.set(key, { bytes });
    this.#memoryBytes += sizeOf(bytes);
    this.#shrinkMemory();
  }

  /** Pictures on the screen stay in memory, because forgetting one makes its address invalid. */
  #shrinkMemory(): void {
    for (const key of this.#memory.keys()) {
      if (this.#memoryBytes <= memoryLimit) return;
      if (!this.#views.has(key)) this.#forget(key);
    }
  }

  #forget(key: string): void {
    const held = this.#memory.get(key);
    if (!held) return;
    this.#memory.delete(key);
    this.#memoryBytes -= sizeOf(held.bytes);
    if (held.address) URL.revokeObjectURL(held.address);
  }

  /** A failure is ignored: pictures are shown without the disk too. */
  #changeDisk(change: (folder: CacheFolder) => Promise<void>): Promise<void> {
    const folder = this.#folder;
    if (folder) this.#diskChanges = this.#diskChanges.then(() => change(folder)).catch(() => {});
    return this.#diskChanges;
  }

  async #removeFromDisk(removal: (folder: CacheFolder) => Promise<void>): Promise<void> {
    this.#removals++;
    await this.#changeDisk(removal);
    this.#removals--;
  }

  async #writeDiskFile(folder: CacheFolder, key: string, bytes: PictureBytes): Promise<void> {
    await folder.write(imageCacheKey(key), bytes);
    // Listing thousands of files takes a phone seconds: in between, the sizes are added up here.
    if (this.#diskBytes !== undefined) this.#diskBytes += sizeOf(bytes);
    if (this.#diskBytes === undefined || this.#diskBytes > diskLimit) await this.#trimDiskCache(folder);
  }

  async #trimDiskCache(folder: CacheFolder): Promise<void> {
    const files = await folder.list();
    let total = files.reduce((sum, file) => sum + file.size, 0);
    const oldest = total > diskLimit ? files.sort((a, b) => a.modified - b.modified) : [];
    for (const file of oldest) {
      if (total <= diskAfterTrim) break;
      const isDeleted = await folder.delete(file.name).then(
        () => true,
        () => false,
      );
      if (isDeleted) total -= file.size;
    }
    this.#diskBytes = total;
  }
}
