/** A package while it is being written. Under its name it stands only once it is closed. */
export interface UpdatePackageFile {
  write(piece: Uint8Array<ArrayBuffer>): Promise<void>;
  /** The finished file. Should anything change it later, reading it fails. */
  close(): Promise<File>;
  /** Leaves nothing behind, finished or not. */
  discard(): Promise<void>;
}

export type PreparePackageFile = (name: string) => Promise<UpdatePackageFile>;

/** The updater's own: whatever is in there is a package, and goes before the next one. */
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
