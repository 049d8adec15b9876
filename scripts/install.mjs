import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { bareChromium, findWholeChromium } from './chromium.mjs';
import { findProgram } from './find-program.mjs';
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

/** What tests need of the machine: each package with the way to see whether it is there. */
const tools = [
  {
    name: bareChromium,
    isThere: () => !isDebian() || process.env.CHROMIUM || findProgram(bareChromium),
    isOptional: true,
  },
  { name: 'chromium', isThere: () => findWholeChromium() !== undefined },
  { name: 'ffmpeg', isThere: () => findProgram('ffmpeg') !== undefined, isOptional: true },
  { name: 'fonts-noto-cjk', isThere: hasChineseFont, isOptional: true },
];

/** Installs a browser, a Chinese font and ffmpeg with apt, where this is possible. */
export function installTools() {
  const missing = tools.filter(({ isThere }) => !isThere());
  if (missing.length === 0) return;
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
  // One by one: a package that this system doesn't know must not prevent the others.
  if (apt('update')) {
    for (const { name, isThere } of missing) {
      // A package that was just installed may serve this purpose too.
      if (isThere()) continue;
      console.log(`Installing ${name} …`);
      apt('install', '-y', '--no-install-recommends', name);
    }
  }
  const needed = tools.filter(({ isThere, isOptional }) => !isOptional && !isThere()).map(({ name }) => name);
  if (needed.length === 0) return;
  console.error(
    `Tests need ${needed.join(' and ')}, which could not be installed here. Please install it yourself.`,
  );
  if (needed.includes('chromium')) console.error('Or name a browser: CHROMIUM=/path/to/chromium npm test');
  process.exit(1);
}

const isDebian = () =>
  existsSync('/etc/os-release') && /^ID=debian$/m.test(readFileSync('/etc/os-release', 'utf8'));

function hasChineseFont() {
  try {
    return run('sh', ['-c', 'fc-list :lang=zh-cn | grep -q .'], { stdio: 'ignore' }) === 0;
  } catch {
    return false;
  }
}
