import { open } from 'node:fs/promises';

async function flush(path: string, flags: string): Promise<void> {
  const handle = await open(path, flags);
  try {
    await handle.sync();
  } finally {
    await handle.close();
  }
}

/** Resolves once the file's content is on the disk, safe from a power cut. */
export const flushFile = (path: string): Promise<void> => flush(path, 'r+');

/** The errors of Windows and some network drives, where folders can't be flushed and need not be. */
const cannotFlush = ['EPERM', 'EINVAL'];

/** The same for the names in a folder, after files were added or renamed. */
export const flushFolder = (path: string): Promise<void> =>
  flush(path, 'r').catch((error: NodeJS.ErrnoException) => {
    if (!cannotFlush.includes(error.code ?? '')) throw error;
  });
