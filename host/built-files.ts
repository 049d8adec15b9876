import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { readFile, rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants } from 'node:zlib';
import type { Plugin } from 'vite';
import { isWorthPacking } from './file-types.ts';

/**
 * The files whose names change with their content: when a newer build replaced each, or `null` for those in
 * use.
 */
type BuiltFiles = Readonly<Record<string, number | null>>;

const listName = 'built-files.json';

/**
 * How long the files of a replaced build stay, and how long a browser may cache the start page that loads
 * them.
 */
export const keptMs = 14 * 24 * 60 * 60 * 1000;

/** The files that builds made in this folder. Those copied from `src/public` as they are don't count. */
export function readBuiltFiles(folder: string): BuiltFiles {
  const list = join(folder, listName);
  return existsSync(list) ? (JSON.parse(readFileSync(list, 'utf8')) as BuiltFiles) : {};
}

/** The name of a file's Brotli copy. */
export const packedName = (file: string): string => `${file}.br`;

/**
 * An open app still loads files of the build that it came from. So a new build leaves them in the folder for
 * two weeks; Vite must not empty it.
 */
export const keepFormerFiles = (now = Date.now): Plugin => ({
  name: 'keep-former-files',
  apply: 'build',
  writeBundle({ dir = '' }, bundle) {
    const files: Record<string, number | null> = {};
    for (const name in bundle) if (name.startsWith('assets/')) files[name] = null;
    for (const [name, replacedAt] of Object.entries(readBuiltFiles(dir))) {
      if (name in files) continue;
      const since = replacedAt ?? now();
      if (now() - since < keptMs) files[name] = since;
      else for (const file of [name, packedName(name)]) rmSync(join(dir, file), { force: true });
    }
    writeFileSync(join(dir, listName), JSON.stringify(files));
  },
});

/** Compresses files at the build, not for each request. Copies from earlier builds are used again. */
export const packFiles: Plugin = {
  name: 'pack-files',
  apply: 'build',
  async writeBundle({ dir = '' }, bundle) {
    const built = Object.keys(bundle).filter((name) => name.startsWith('assets/'));
    await Promise.all(built.map((name) => packFile(join(dir, name))));
  },
};

async function packFile(file: string): Promise<void> {
  const packed = packedName(file);
  if (existsSync(packed)) return;
  const bytes = await readFile(file);
  if (!isWorthPacking(file, bytes.length)) return;
  const params = { [constants.BROTLI_PARAM_SIZE_HINT]: bytes.length };
  // A host that is running must find the whole file or none.
  await writeFile(`${packed}.new`, await promisify(brotliCompress)(bytes, { params }));
  await rename(`${packed}.new`, packed);
}
