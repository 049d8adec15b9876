import { ApiError } from '../../net/api-error.ts';
import type { PickedImage } from '../../platform/dependencies.ts';
import type { LibraryPhoto, PhotoLibrary } from '../../platform/photo-library.ts';

export interface GalleryAlbum {
  /** The path of its folder; empty for all photos. */
  readonly id: string;
  readonly name: string;
  readonly count: number;
  readonly isAll: boolean;
  /** The newest photo; `undefined` in an empty album. */
  readonly cover: string | undefined;
}

export interface GalleryPage {
  /** The photos' paths, which serve as their ids. */
  readonly assets: readonly string[];
  readonly hasMore: boolean;
}

export const galleryPageSize = 120;
export const unreadableText = '读不到这张图片。';

const folderOf = (path: string) => path.slice(0, path.lastIndexOf('/'));
const lastPart = (path: string) => path.slice(path.lastIndexOf('/') + 1);

/** The phone's photos; each folder is an album. */
export class GalleryAccess {
  readonly library: PhotoLibrary;
  #photos: readonly LibraryPhoto[] = [];
  #stayed: ReadonlySet<string> = new Set();

  constructor(library: PhotoLibrary) {
    this.library = library;
  }

  /**
   * Whether the photo at this path is still that of the listing before: another folder may use the name too.
   */
  hasStill(path: string): boolean {
    return this.#stayed.has(path);
  }

  /** All photos first, then the fullest albums. */
  async listAlbums(): Promise<readonly GalleryAlbum[]> {
    const before = new Map(this.#photos.map(({ path, modifiedAt }) => [path, modifiedAt]));
    this.#photos = await this.library.list();
    const stayed = this.#photos.filter(({ path, modifiedAt }) => before.get(path) === modifiedAt);
    this.#stayed = new Set(stayed.map(({ path }) => path));
    const folders = new Map<string, string[]>();
    for (const { path } of this.#photos) {
      const folder = folderOf(path);
      const known = folders.get(folder);
      if (known) known.push(path);
      else folders.set(folder, [path]);
    }
    const albums = [...folders].map(([id, paths]) => ({
      id,
      name: lastPart(id),
      count: paths.length,
      isAll: false,
      cover: paths[0],
    }));
    const cover = this.#photos[0]?.path;
    const all = { id: '', name: '', count: this.#photos.length, isAll: true, cover };
    return [all, ...albums.sort((a, b) => b.count - a.count)];
  }

  /** Pages count from 0. */
  async listAssets({ id, isAll }: GalleryAlbum, page: number): Promise<GalleryPage> {
    const paths = this.#photos.flatMap(({ path }) => (isAll || folderOf(path) === id ? path : []));
    const end = (page + 1) * galleryPageSize;
    return { assets: paths.slice(end - galleryPageSize, end), hasMore: paths.length > end };
  }

  /** `undefined` when the photo can't be read any more. */
  async resolvePickedImage(path: string): Promise<PickedImage | undefined> {
    const file = await this.library.read(path);
    if (!file) return undefined;
    const readBytes = async () => {
      const bytes = await file.arrayBuffer().catch(() => {
        throw new ApiError(0, 'gallery_read_failed', unreadableText);
      });
      return new Uint8Array(bytes);
    };
    return { name: file.name, size: file.size, blob: file, readBytes };
  }
}
