// Measures the built app in a real browser. Each file of bench/ exports `measure`.
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { findChromium } from './chromium.mjs';
import { installPackages, installTools } from './install.mjs';

installPackages();
installTools();
const { build, createServer } = await import('vite');
const { chromium } = await import('playwright');

const root = fileURLToPath(new URL('..', import.meta.url));
const clientFolder = `${root}.tmp/bench/client`;
await build({
  configFile: `${root}vite.config.ts`,
  logLevel: 'warn',
  build: { outDir: clientFolder, emptyOutDir: true },
});

// The host and the local service run from their sources.
const vite = await createServer({
  root,
  configFile: false,
  appType: 'custom',
  server: { middlewareMode: true, hmr: false },
  optimizeDeps: { noDiscovery: true },
});
const { startHost } = await vite.ssrLoadModule('/host/start-host.ts');
const { createService } = await vite.ssrLoadModule('/service/main.ts');
const { demoAccount } = await vite.ssrLoadModule('/service/accounts/samples.ts');
const { appVersion } = await vite.ssrLoadModule('/src/net/app-version.ts');
const dataFolder = mkdtempSync(join(tmpdir(), 'tavlo-bench-'));
const switches = { guest_browse: false, large_ledger: true, large_gallery: true, similar_pictures: false };
/** The newest release that the service offers: this version, until a measurement changes it. */
const release = { version: appVersion };
const service = createService({ dataFolder, switches, release, log: () => {} });
const host = await startHost({ port: 0, clientFolder, service, testRun: true });
const phones = [];

/**
 * Opens the app in a browser of its own, with its processor slowed down `slowdown` times. Requests can be
 * seen and answered here only with `followsRequests`; `answers` has such answers by address, from the start
 * on.
 */
async function openPage({ slowdown = 4, followsRequests, answers = {}, args, userAgent, permissions } = {}) {
  // In a private window the browser would keep no compiled code from one visit to the next.
  const context = await chromium.launchPersistentContext(mkdtempSync(join(dataFolder, 'phone-')), {
    executablePath: findChromium(),
    args,
    userAgent,
    permissions,
    viewport: { width: 412, height: 860 },
    deviceScaleFactor: 2,
    hasTouch: true,
    isMobile: true,
    locale: 'zh-CN',
    timezoneId: 'Asia/Shanghai',
  });
  phones.push(context);
  // Photos come from the system's file picker, unless a measurement provides a folder.
  await context.addInitScript(() => Object.assign(window, { showDirectoryPicker: undefined }));
  const page = await context.newPage();
  const session = await context.newCDPSession(page);
  await session.send('Emulation.setCPUThrottlingRate', { rate: slowdown });
  for (const [address, answer] of Object.entries(answers)) await page.route(address, answer);
  await page.goto(host.address);
  if (!followsRequests) await forgetRequests(page);
  return page;
}

/**
 * Stops the reports of requests to Playwright. For them the browser turns each picture that it drops into
 * text, in one long task that no phone has.
 */
async function forgetRequests(page) {
  const { delegate } = page._connection.toImpl(page);
  await delegate._mainFrameSession._client.send('Network.disable');
}

/** Opens the app and signs in, by default to the account with 2,000 entries in its year. */
async function openSignedIn({ account = demoAccount.account, ...options } = {}) {
  const page = await openPage(options);
  await page.getByTestId('firstrun-accept').click();
  await page.getByTestId('login-account').fill(account);
  await page.getByTestId('login-password').fill(demoAccount.password);
  await page.getByTestId('login-agree').click();
  await page.getByTestId('login-submit').click();
  await page.getByTestId('main-shell').waitFor();
  return page;
}

function report(what, value, unit, limit) {
  const verdict = limit === undefined ? '' : value <= limit ? `  (at most ${limit})` : `  OVER ${limit}`;
  console.log(`${what}: ${value.toFixed(value < 100 ? 1 : 0)} ${unit}${verdict}`);
}

try {
  const wanted = process.argv.slice(2);
  for (const file of readdirSync(new URL('bench/', import.meta.url)).sort()) {
    if (wanted.length > 0 && !wanted.some((name) => file.startsWith(name))) continue;
    const { measure } = await import(`./bench/${file}`);
    await measure?.({ clientFolder, openPage, openSignedIn, release, report });
    // A phone that goes on running would slow the next measurement.
    for (const phone of phones.splice(0)) await phone.close();
  }
} finally {
  for (const phone of phones) await phone.close();
  await host.close();
  await vite.close();
  rmSync(dataFolder, { recursive: true, force: true });
}
