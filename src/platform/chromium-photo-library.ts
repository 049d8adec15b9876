/*
 * Lets a folder picked by the user serve as the photo library. `choose` stores the folder's handle
 * in IndexedDB, where it outlasts a reload. `list` fetches it, makes sure of the permission, walks
 * through all subfolders and remembers a file handle for each path. `read` knows only those paths,
 * so `list` must have run on the same instance before.
 */
import { done, finished, OrderedDatabase } from './indexed-db.ts';
import type { GalleryPermission, LibraryPhoto, PhotoLibrary } from './photo-library.ts';

/** Not every browser has it. */
interface FolderPicker {
  showDirectoryPicker?(options: { id: string; startIn: string }): Promise<FileSystemDirectoryHandle>;
}

/** Of a folder that was kept: the browser asks again after each start. */
interface AskedHandle extends FileSystemDirectoryHandle {
  queryPermission?(): Promise<PermissionState>;
  requestPermission?(): Promise<PermissionState>;
}

const database = new OrderedDatabase(async () => {
  const request = indexedDB.open('tavlo-photos', 1);
  request.onupgradeneeded = () => request.result.createObjectStore('folders');
  return { database: await done(request) };
});
const folderKey = 'photos';
/**
 * Files are judged by their names alone, without being opened: 'IMG_1.JPG' and 'a.heif' count,
 * 'clip.mp4' does not.
 */
const pictureNames = /\.(jpe?g|png|webp|gif|hei[cf]|avif|bmp|tiff?)$/i;
/**
 * Bounds how many files are asked for their dates at the same time: 450 files go in rounds of 200,
 * 200 and 50.
 */
const readAtOnce = 200;

/** Browsers have no photo library: a folder that the user picks takes its place. */
export class ChromiumPhotoLibrary implements PhotoLibrary {
  #files = new Map<string, FileSystemFileHandle>();

  /**
   * 'limited' means that a folder is stored, not that the browser still grants access to it;
   * `list` finds that out.
   */
  async permission(): Promise<GalleryPermission> {
    if (!(window as FolderPicker).showDirectoryPicker) return 'unavailable';
    return (await readFolder().catch(() => undefined)) ? 'limited' : 'denied';
  }

  async choose(): Promise<GalleryPermission> {
    try {
      // The picker needs a recent tap, so nothing is awaited before it. Where the function does
      // not exist, the call throws and ends in the `catch` below.
      const folder = await (window as FolderPicker).showDirectoryPicker!({
        id: 'photos',
        startIn: 'pictures',
      });
      await keepFolder(folder);
    } catch {
      // The user has turned back, or the browser gives no such folder.
    }
    // The answer depends on the stored folder: whoever cancels after an earlier choice keeps that
    // folder and gets 'limited'.
    return this.permission();
  }

  async list(): Promise<readonly LibraryPhoto[]> {
    const folder: AskedHandle | undefined = await readFolder();
    if (!folder) throw new Error('No folder was chosen.');
    // Asks the user only if the permission is not there already. A browser without
    // `queryPermission` counts as having granted it.
    const isGranted = async () =>
      ((await folder.queryPermission?.()) ?? 'granted') === 'granted' ||
      (await folder.requestPermission?.()) === 'granted';
    if (!(await isGranted())) throw new Error('The photos are not to be seen any more.');
    const files = new Map<string, FileSystemFileHandle>();
    await collect(folder, folder.name, files);
    // Replaced only after the whole walk: if that fails, the paths of the previous list can still
    // be read.
    this.#files = files;
    const photos: LibraryPhoto[] = [];
    const all = [...files];
    for (let first = 0; first < all.length; first += readAtOnce)
      photos.push(...(await Promise.all(all.slice(first, first + readAtOnce).map(describe))).flat());
    return photos.sort((a, b) => b.modifiedAt - a.modifiedAt);
  }

  async read(path: string): Promise<File | undefined> {
    try {
      // An unknown path gives `undefined` here, and the check below is skipped.
      const file = await this.#files.get(path)?.getFile();
      // One that was deleted or changed since may still have a name.
      await file?.slice(0, 1).arrayBuffer();
      return file;
    } catch {
      return undefined;
    }
  }
}

/**
 * Fills `files` with paths that begin with the picked folder's name, such as
 * 'Pictures/2024/a.jpg', so equal names in different subfolders stay apart.
 */
async function collect(
  folder: FileSystemDirectoryHandle,
  path: string,
  files: Map<string, FileSystemFileHandle>,
): Promise<void> {
  const inner: Promise<void>[] = [];
  for await (const entry of folder.values()) {
    // What phones hide is no photo of anybody's.
    if (entry.name.startsWith('.')) continue;
    const place = `${path}/${entry.name}`;
    if (entry.kind === 'directory') inner.push(collect(entry as FileSystemDirectoryHandle, place, files));
    else if (pictureNames.test(entry.name)) files.set(place, entry as FileSystemFileHandle);
  }
  // The map is complete only once the subfolders are through. One that cannot be read fails the
  // whole walk.
  await Promise.all(inner);
}

/** Nothing for what has gone meanwhile. */
async function describe([path, handle]: readonly [string, FileSystemFileHandle]): Promise<LibraryPhoto[]> {
  try {
    // A list of one or none, so that `flat` in `list` drops the files that are gone.
    return [{ path, modifiedAt: (await handle.getFile()).lastModified }];
  } catch {
    return [];
  }
}

const folders = (opened: { database: IDBDatabase }, mode: IDBTransactionMode) =>
  opened.database.transaction('folders', mode).objectStore('folders');

const readFolder = (): Promise<FileSystemDirectoryHandle | undefined> =>
  database.inTurn((opened) => done(folders(opened, 'readonly').get(folderKey)));

const keepFolder = (folder: FileSystemDirectoryHandle): Promise<void> =>
  database.inTurn(async (opened) => {
    const store = folders(opened, 'readwrite');
    // There is one fixed key, so a new choice replaces the folder before it.
    store.put(folder, folderKey);
    await finished(store);
  });
