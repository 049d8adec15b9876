import { mkdirSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';

/** A folder beside the packages, for what takes long to make and is the same for every run. */
export function cacheFolder(name: string): string {
  const packageFile = createRequire(import.meta.url).resolve(
    '@fontsource-variable/noto-sans-sc/package.json',
  );
  const folder = join(dirname(dirname(dirname(packageFile))), '.cache', name);
  mkdirSync(folder, { recursive: true });
  return folder;
}
