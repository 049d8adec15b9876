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

/** Runs a quick check, and gives what it says if it fails. */
function findFaults(command, args) {
  const { status, stdout, stderr } = spawnSync(command, args, { encoding: 'utf8' });
  return status === 0 ? '' : `${stdout}${stderr}`.trim() || `It ended with ${status}.`;
}

/** The type errors, each with the lines that explain it. */
function findTypeErrors() {
  const errors = ['tsconfig.json', 'tsconfig.node.json'].flatMap((project) => {
    const faults = findFaults(tool('tsc'), ['-p', project, '--pretty', 'false']);
    return faults ? faults.split(/\n(?=\S)/) : [];
  });
  // Some files belong to both projects, and have their errors twice.
  return [...new Set(errors)];
}

const isElsewhere = (error) =>
  folders.length > 0 &&
  /^\S+\(\d/.test(error) &&
  !folders.some((folder) => error.startsWith(`${folder}/`) || error.startsWith(`${folder}(`));

const places = folders.length > 0 ? folders : ['.'];
const colors = process.stdout.isTTY ? 'force' : 'off';
const typeErrors = findTypeErrors();
const ownErrors = typeErrors.filter((error) => !isElsewhere(error));
const quickSteps = [
  [
    'lint and format',
    findFaults(tool('biome'), ['check', '--error-on-warnings', `--colors=${colors}`, ...places]),
    `this mends what it can: npx biome check --write ${places.join(' ')}`,
  ],
  ['types', ownErrors.join('\n')],
  [
    'browser support',
    findFaults(process.execPath, [`${import.meta.dirname}/check-features.mjs`, ...folders]),
  ],
];
/** Shown at once, and again below the tests: their list is long. */
const showFaults = () => {
  for (const [, faults] of quickSteps) if (faults) console.log(`\n${faults}`);
};
showFaults();
// Whoever checks single folders is waiting for the result: a test there gives up after waiting ten seconds
// for something.
const env = { ...process.env, ...(folders.length > 0 && { TAVLO_TEST_WAIT: '10000' }) };
const isTested = run(tool('vitest'), ['run', ...folders], { env }) === 0;
showFaults();

const steps = [...quickSteps, ['tests', isTested ? '' : 'failed']];
console.log();
for (const [step, faults, advice = 'see above'] of steps)
  console.log(faults ? `FAILED  ${step}: ${advice}` : `ok      ${step}`);
const others = typeErrors.length - ownErrors.length;
if (others > 0) console.log(`Type errors in other folders: ${others}`);
process.exit(steps.some(([, faults]) => faults) ? 1 : 0);
