import { closeSync, mkdirSync, openSync } from 'node:fs';
import { join } from 'node:path';

/** It isn't built for every system: on Alpine Linux, say, nothing keeps a second host out. */
const tryLock = await import('fs-native-extensions').then(
  (extensions) => extensions.tryLock,
  () => undefined,
);

/**
 * Keeps other hosts out of a folder until it is freed; nothing when another one is in it. The system holds the lock:
 * it ends with the process, however that ends. The file itself stays, and says nothing.
 */
export function lockFolder(folder: string): (() => void) | undefined {
  mkdirSync(folder, { recursive: true });
  // Windows locks no file that is opened for appending alone.
  let file: number | undefined = openSync(join(folder, 'host.lock'), 'a+');
  const free = () => {
    // Once only: by the second time another file may have this number.
    if (file !== undefined) closeSync(file);
    file = undefined;
  };
  try {
    if (!tryLock || tryLock(file)) return free;
  } catch (error) {
    free();
    throw error;
  }
  free();
  return undefined;
}
