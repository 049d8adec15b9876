import { open } from 'node:fs/promises';

async function flush(path: string, flags: string): Promise<void> {
  const handle = await open(path, flags);
  try {
    await handle.sync();
  } finally {
    await handle.close();
  }
}

/** Ends once no power cut can take the file's content any more. */
export const flushFile = (path: string): Promise<void> => flush(path, 'r+');

/** What Windows and some network drives answer: they keep no names back that could be flushed. */
const cannotFlush = ['EPERM', 'EINVAL'];

/** The same for the names in a folder: those of new files, and what was renamed. */
export const flushFolder = (path: string): Promise<void> =>
  flush(path, 'r').catch((error: NodeJS.ErrnoException) => {
    if (!cannotFlush.includes(error.code ?? '')) throw error;
  });
