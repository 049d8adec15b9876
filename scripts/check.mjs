// Lint, types, what browsers lack, and tests of the folders named, or of everything.
import { spawnSync } from 'node:child_process';
import { run, tool } from './run.mjs';

const folders = process.argv.slice(2).map((folder) => folder.replace(/^\.\//, '').replace(/\/$/, ''));
let failed =
  run(tool('biome'), ['check', '--error-on-warnings', ...(folders.length ? folders : ['.'])]) !== 0;

for (const project of ['tsconfig.json', 'tsconfig.node.json']) {
  const types = spawnSync(tool('tsc'), ['-p', project, '--pretty', 'false'], { encoding: 'utf8' });
  const lines = types.stdout.split('\n').filter((line) => /^\S.*\(\d+,\d+\): error/.test(line));
  const own = folders.length ? lines.filter((line) => folders.some((f) => line.startsWith(f))) : lines;
  if (types.status !== 0 && lines.length === 0) console.log(types.stdout, types.stderr);
  if (own.length > 0 || (types.status !== 0 && lines.length === 0)) failed = true;
  for (const line of own) console.log(line);
}

failed = run(process.execPath, [`${import.meta.dirname}/check-features.mjs`, ...folders]) !== 0 || failed;
failed = run(tool('vitest'), ['run', ...folders]) !== 0 || failed;
process.exit(failed ? 1 : 0);
