import { closeSync, mkdirSync, openSync } from 'node:fs';
import { join } from 'node:path';

/** The package isn't built for every system: on Alpine Linux, say, nothing keeps a second host out. */
const tryLock = await import('fs-native-extensions').then(
  (extensions) => extensions.tryLock,
  () => undefined,
);

/**
 * Locks a folder against other hosts, and gives the function that unlocks it; `undefined` when another host
 * has the lock. The system ends the lock with the process, even after a crash. The lock file itself stays,
 * and means nothing.
 */
export function lockFolder(folder: string): (() => void) | undefined {
  mkdirSync(folder, { recursive: true });
  // Windows locks no file that is opened for appending alone.
  let file: number | undefined = openSync(join(folder, 'host.lock'), 'a+');
  const free = () => {
    // Only the first call may close it: later another open file may have the same number.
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
