import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { readFile, rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants } from 'node:zlib';
import type { Plugin } from 'vite';
import { isWorthPacking } from './file-types.ts';

/** The files whose names change with their content, and when a newer build took their place. */
type BuiltFiles = Readonly<Record<string, number | null>>;

const listName = 'built-files.json';

/** So long the files of a former build can be had, and so long a browser may keep the page that asks for them. */
export const keptMs = 14 * 24 * 60 * 60 * 1000;

/** What the builds have put into the folder, beside the files that go there as they are. */
export function readBuiltFiles(folder: string): BuiltFiles {
  const list = join(folder, listName);
  return existsSync(list) ? (JSON.parse(readFileSync(list, 'utf8')) as BuiltFiles) : {};
}

/** Where a built file lies packed, for browsers that take Brotli. */
export const packedName = (file: string): string => `${file}.br`;

/**
 * An app that stands open goes on with the files that it came with: in a folder that isn't emptied, a build
 * leaves them for two weeks.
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

/** Packs what a build has written, once for all who ask for it. What a former build has packed stays. */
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
  // A host that runs meanwhile finds the whole file or none.
  await writeFile(`${packed}.new`, await promisify(brotliCompress)(bytes, { params }));
  await rename(`${packed}.new`, packed);
}
