import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { findChromium } from './chromium.mjs';
import { run } from './run.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
const marker = `${root}node_modules/.installed-lock`;

/** Installs the packages when the lock file is not the one they were installed from. */
export function installPackages() {
  const lock = readFileSync(`${root}package-lock.json`, 'utf8');
  if (existsSync(marker) && readFileSync(marker, 'utf8') === lock) return;
  console.log('Installing packages …');
  if (run('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], { cwd: root }) !== 0) {
    console.error('The packages could not be installed. Is the network there?');
    process.exit(1);
  }
  writeFileSync(marker, lock);
}

/** Tests draw Chinese text in Chromium; both come from the system's package manager where it may. */
export function installBrowser() {
  const missing = [findChromium() ? '' : 'chromium', hasChineseFont() ? '' : 'fonts-noto-cjk'].filter(
    Boolean,
  );
  if (missing.length === 0) return;
  console.log(`Installing ${missing.join(' and ')} …`);
  const quiet = {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  };
  const asRoot = process.getuid?.() === 0 ? [] : ['sudo', '-n'];
  const apt = (...args) => {
    const [command, ...rest] = [...asRoot, 'apt-get', '-qq', ...args];
    try {
      return run(command, rest, quiet) === 0;
    } catch {
      return false;
    }
  };
  const isDone = apt('update') && apt('install', '-y', '--no-install-recommends', ...missing);
  if (isDone || !missing.includes('chromium')) return;
  console.error('Tests need Chromium. Install it, or name it: CHROMIUM=/path/to/chromium npm test');
  process.exit(1);
}

function hasChineseFont() {
  try {
    return run('sh', ['-c', 'fc-list :lang=zh-cn | grep -q .'], { stdio: 'ignore' }) === 0;
  } catch {
    return false;
  }
}
