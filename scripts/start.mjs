// Installs and builds what is needed, then runs the app with its host, and the local service unless
// TAVLO_SERVICE names another one. Settings: see the README.
// It starts with MALLOC_TRIM_THRESHOLD_, or Linux would leave the host hundreds of megabytes that photos have used.
import { fileURLToPath } from 'node:url';
import { installPackages } from './install.mjs';
import { run, tool } from './run.mjs';
import { runUntilStopped } from './until-stopped.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
installPackages();
console.log('Building …');
for (const config of ['vite.config.ts', 'vite.host.config.ts']) {
  const status = run(tool('vite'), ['build', '--config', config, '--logLevel', 'warn'], { cwd: root });
  if (status !== 0) process.exit(status);
}
await runUntilStopped(async () => {
  const { startFromSettings } = await import('../dist/host/main.js');
  return startFromSettings(`${root}dist/client`);
});
