// Installs what is missing, then lint, types, what browsers lack, and tests of the folders named, or of everything.
import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { installPackages, installTools } from './install.mjs';
import { run, tool } from './run.mjs';

const named = process.argv.slice(2).map((folder) => folder.replace(/^\.\//, '').replace(/\/$/, ''));
const missing = named.find((folder) => !existsSync(folder));
if (missing) {
  console.error(`There is no ${missing} here.`);
  process.exit(1);
}
const folders = named.filter((folder) => folder !== '.');

installPackages();
installTools();

/** The type errors, each with the lines that explain it. */
function findTypeErrors() {
  const errors = ['tsconfig.json', 'tsconfig.node.json'].flatMap((project) => {
    const types = spawnSync(tool('tsc'), ['-p', project, '--pretty', 'false'], { encoding: 'utf8' });
    const found = types.stdout.trimEnd().split(/\n(?=\S)/);
    return types.status === 0 ? [] : found[0] ? found : [types.stderr];
  });
  // Some files belong to both projects, and have their errors twice.
  return [...new Set(errors)];
}

const isElsewhere = (error) =>
  folders.length > 0 &&
  /^\S+\(\d/.test(error) &&
  !folders.some((folder) => error.startsWith(`${folder}/`) || error.startsWith(`${folder}(`));

const places = folders.length > 0 ? folders : ['.'];
const isClean = run(tool('biome'), ['check', '--error-on-warnings', ...places]) === 0;
const typeErrors = findTypeErrors();
const ownErrors = typeErrors.filter((error) => !isElsewhere(error));
for (const error of ownErrors) console.log(error);
const isEverywhere = run(process.execPath, [`${import.meta.dirname}/check-features.mjs`, ...folders]) === 0;
// Whoever checks single folders is waiting for the result: a test there gives up after waiting ten seconds
// for something.
const env = { ...process.env, ...(folders.length > 0 && { TAVLO_TEST_WAIT: '10000' }) };
const isTested = run(tool('vitest'), ['run', ...folders], { env }) === 0;

const steps = [
  ['lint and format', isClean, `this mends what it can: npx biome check --write ${places.join(' ')}`],
  ['types', ownErrors.length === 0, 'see above'],
  ['browser support', isEverywhere, 'see above'],
  ['tests', isTested, 'see above'],
];
console.log();
for (const [step, isFine, advice] of steps)
  console.log(isFine ? `ok      ${step}` : `FAILED  ${step}: ${advice}`);
const others = typeErrors.length - ownErrors.length;
if (others > 0) console.log(`Type errors in other folders: ${others}`);
process.exit(steps.every(([, isFine]) => isFine) ? 0 : 1);
