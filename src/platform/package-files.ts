/** A package that is being written. The file has its content only after `close`. */
export interface UpdatePackageFile {
  write(piece: Uint8Array<ArrayBuffer>): Promise<void>;
  /** The finished file. Should anything change it later, reading it fails. */
  close(): Promise<File>;
  /** Deletes the file, finished or not. */
  discard(): Promise<void>;
}

export type PreparePackageFile = (name: string) => Promise<UpdatePackageFile>;

/** Only packages are stored in this folder: the old ones are deleted before the next one is written. */
async function openEmptyFolder(): Promise<FileSystemDirectoryHandle> {
  const root = await navigator.storage.getDirectory();
  const folder = await root.getDirectoryHandle('tavlo_update', { create: true });
  for await (const former of folder.keys()) await folder.removeEntry(former).catch(() => {});
  return folder;
}

export const deletePackages = async (): Promise<void> => void (await openEmptyFolder());

export const preparePackageFile: PreparePackageFile = async (name) => {
  const folder = await openEmptyFolder();
  const handle = await folder.getFileHandle(name, { create: true });
  const writer = await handle.createWritable();
  return {
    write: (piece) => writer.write(piece),
    async close() {
      await writer.close();
      return handle.getFile();
    },
    async discard() {
      await writer.abort().catch(() => {});
      await folder.removeEntry(name).catch(() => {});
    },
  };
};
