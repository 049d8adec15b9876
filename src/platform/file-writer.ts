/*
 * Runs in a worker and replaces a file's content there, for pages whose file handles cannot write.
 * `serveCalls` offers the function to the page, which takes its types from `WriterFunctions`.
 */
import { serveCalls } from './serve-calls.ts';

interface WorkersFileHandle extends FileSystemFileHandle {
  createSyncAccessHandle(): Promise<{
    truncate(size: number): void;
    write(bytes: Uint8Array): number;
    close(): void;
  }>;
}

/** Replaces the file's content. The folder must exist. */
async function writeFile(
  folder: string,
  name: string,
  content: Uint8Array<ArrayBuffer> | Blob,
): Promise<void> {
  const bytes = content instanceof Blob ? new Uint8Array(await content.arrayBuffer()) : content;
  const root = await navigator.storage.getDirectory();
  const handle = await (await root.getDirectoryHandle(folder)).getFileHandle(name, { create: true });
  const file = await (handle as WorkersFileHandle).createSyncAccessHandle();
  try {
    // Writing alone would leave the old tail: 5 bytes over 11 would keep the last 6.
    file.truncate(0);
    file.write(bytes);
  } finally {
    // The open handle locks the file, so it is released even when writing throws.
    file.close();
  }
}

const functions = { writeFile };
export type WriterFunctions = typeof functions;
serveCalls(functions);
