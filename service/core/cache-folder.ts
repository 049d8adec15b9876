import { mkdirSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';

/** A folder beside `node_modules`, for files that take long to make and are the same in every run. */
export function cacheFolder(name: string): string {
  const packageFile = createRequire(import.meta.url).resolve(
    '@fontsource-variable/noto-sans-sc/package.json',
  );
  const folder = join(dirname(dirname(dirname(packageFile))), '.cache', name);
  mkdirSync(folder, { recursive: true });
  return folder;
}
