import { done, finished, OrderedDatabase } from './indexed-db.ts';
import type { GalleryPermission, LibraryPhoto, PhotoLibrary } from './photo-library.ts';

/** Not every browser has it. */
interface FolderPicker {
  showDirectoryPicker?(options: { id: string; startIn: string }): Promise<FileSystemDirectoryHandle>;
}

/** The browser stores the folder's handle, but asks for permission again after each start. */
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
const datesKey = 'dates';
const pictureNames = /\.(jpe?g|png|webp|gif|hei[cf]|avif|bmp|tiff?)$/i;
const readAtOnce = 200;

/** Browsers have no photo library: a folder that the user picks takes its place. */
export class BrowserPhotoLibrary implements PhotoLibrary {
  #files = new Map<string, FileSystemFileHandle>();

  get canChoose(): boolean {
    return (window as FolderPicker).showDirectoryPicker !== undefined;
  }

  async permission(): Promise<GalleryPermission> {
    const folder = this.canChoose && (await read<AskedHandle>(folderKey).catch(() => undefined));
    if (!folder) return 'unavailable';
    return (await folder.queryPermission?.()) === 'denied' ? 'denied' : 'limited';
  }

  async choose(): Promise<GalleryPermission> {
    try {
      const folder = await (window as FolderPicker).showDirectoryPicker!({
        id: 'photos',
        startIn: 'pictures',
      });
      await keep(folderKey, folder);
      await keep(datesKey, new Map());
    } catch {
      // The user has cancelled, or the browser does not allow this folder.
    }
    return this.permission();
  }

  async forget(): Promise<void> {
    await keep(folderKey, undefined);
    await keep(datesKey, undefined);
  }

  async list(): Promise<readonly LibraryPhoto[]> {
    const folder = await read<AskedHandle>(folderKey);
    if (!folder) throw new Error('No folder was chosen.');
    const isGranted = async () =>
      ((await folder.queryPermission?.()) ?? 'granted') === 'granted' ||
      (await folder.requestPermission?.()) === 'granted';
    if (!(await isGranted())) throw new Error('The photos are not to be seen any more.');
    const files = new Map<string, FileSystemFileHandle>();
    await collect(folder, folder.name, files);
    this.#files = files;
    const dates = await datesOf(files);
    return [...dates]
      .map(([path, modifiedAt]) => ({ path, modifiedAt }))
      .sort((a, b) => b.modifiedAt - a.modifiedAt);
  }

  async read(path: string): Promise<File | undefined> {
    try {
      const file = await this.#files.get(path)?.getFile();
      // Only reading tells whether the file was deleted or changed since it was listed.
      await file?.slice(0, 1).arrayBuffer();
      return file;
    } catch {
      return undefined;
    }
  }
}

async function collect(
  folder: FileSystemDirectoryHandle,
  path: string,
  files: Map<string, FileSystemFileHandle>,
): Promise<void> {
  const inner: Promise<void>[] = [];
  for await (const entry of folder.values()) {
    // Hidden files and folders, such as those for thumbnails, hold no photos of the user's.
    if (entry.name.startsWith('.')) continue;
    const place = `${path}/${entry.name}`;
    // An unreadable folder must not hide the others.
    if (entry.kind === 'directory')
      inner.push(collect(entry as FileSystemDirectoryHandle, place, files).catch(() => {}));
    else if (pictureNames.test(entry.name)) files.set(place, entry as FileSystemFileHandle);
  }
  await Promise.all(inner);
}

/** When each photo was last changed. Asking for thousands takes as long as finding them, so known dates are stored. */
async function datesOf(files: ReadonlyMap<string, FileSystemFileHandle>): Promise<Map<string, number>> {
  const known = (await read<Map<string, number>>(datesKey)) ?? new Map<string, number>();
  const dates = new Map([...known].filter(([path]) => files.has(path)));
  const added = [...files].filter(([path]) => !known.has(path));
  for (let first = 0; first < added.length; first += readAtOnce)
    await Promise.all(
      added.slice(first, first + readAtOnce).map(async ([path, handle]) => {
        // The file may have been deleted meanwhile.
        const file = await handle.getFile().catch(() => undefined);
        if (file) dates.set(path, file.lastModified);
      }),
    );
  if (added.length > 0 || dates.size < known.size) void keep(datesKey, dates).catch(() => {});
  return dates;
}

const store = (opened: { database: IDBDatabase }, mode: IDBTransactionMode) =>
  opened.database.transaction('folders', mode).objectStore('folders');

const read = <Value>(key: string): Promise<Value | undefined> =>
  database.inTurn((opened) => done<Value | undefined>(store(opened, 'readonly').get(key)));

const keep = (key: string, value: unknown): Promise<void> =>
  database.inTurn(async (opened) => {
    const values = store(opened, 'readwrite');
    values.put(value, key);
    await finished(values);
  });
