import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Plugin } from 'vite';

/** The files whose names change with their content, and when a newer build took their place. */
type BuiltFiles = Readonly<Record<string, number | null>>;

const listName = 'built-files.json';
const keptMs = 14 * 24 * 60 * 60 * 1000;

/** What the builds have put into the folder, beside the files that go there as they are. */
export function readBuiltFiles(folder: string): BuiltFiles {
  const list = join(folder, listName);
  return existsSync(list) ? (JSON.parse(readFileSync(list, 'utf8')) as BuiltFiles) : {};
}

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
      else rmSync(join(dir, name), { force: true });
    }
    writeFileSync(join(dir, listName), JSON.stringify(files));
  },
});
