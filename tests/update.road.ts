/*
 * Checks how an open or starting app moves to a newer version, and how an announced Android
 * package is downloaded. The host serves a copy of the built client, into which a second build
 * with a higher version is written while pages stand open. Tests therefore open their pages first,
 * call buildNewer next, and then read the version from the settings. The package test needs no
 * second build and changes the release object instead.
 */
import { cpSync, mkdtempSync, rmSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Page } from 'playwright';
import { build, type Plugin } from 'vite';
import { expect, onTestFinished, test } from 'vitest';
import { newcomer } from '../service/bookings/test-ledger.ts';
import type { AppRelease } from '../service/core/area.ts';
import { clientFolder } from './build-once.ts';
import { seen, signIn, startTavlo } from './tavlo.ts';

const version = '1.01.12';

/**
 * Runs before Vite's own plugins and so sees the source as it was written. The version file gets
 * the new number, files ending in .tsx get an extra line, and undefined leaves the others as they
 * are.
 */
const newerVersion: Plugin = {
  name: 'newer-version',
  enforce: 'pre',
  transform(code, id) {
    if (id.endsWith('/app-version.ts')) return code.replaceAll('1.01.11', version);
    // So that nearly all files get new names.
    return id.endsWith('.tsx') ? `${code}\nglobalThis.isNewer = true;` : undefined;
  },
};

const on = (page: Page, id: string) => seen(page, id).first();

/** A host whose folder can get the newer build. */
async function startUpdatable(options: Parameters<typeof startTavlo>[0] = {}) {
  // A copy of its own, so that the newer build does not change the client folder other tests start
  // from.
  const client = mkdtempSync(join(tmpdir(), 'tavlo-client-'));
  onTestFinished(() => rmSync(client, { recursive: true, force: true }));
  cpSync(clientFolder, client, { recursive: true });
  const configFile = fileURLToPath(new URL('../vite.config.ts', import.meta.url));
  const buildNewer = () =>
    build({ configFile, logLevel: 'error', plugins: [newerVersion], build: { outDir: client } });
  // The options come last, so a client given there would replace the copy.
  return { ...(await startTavlo({ client, ...options })), buildNewer, client };
}

/** The version by the settings. */
async function versionOf(page: Page): Promise<string> {
  for (const id of ['top-menu', 'drawer-settings', 'settings-tab-about']) await on(page, id).tap();
  return on(page, 'about-version').innerText();
}

const toNewEvent = ['tab-miniApps', 'more-tile-bookings', 'bk-menu', 'bk-nav-home', 'bk-home-new-event'];

test('an app that stands open becomes the newer one with a tap, wherever that is', async () => {
  // Kept in a variable because isRequired is set on it later, while the host is running.
  const release: AppRelease = { version };
  const { openApp, buildNewer } = await startUpdatable({ release });

  const signingIn = await openApp({ as: 'login' });
  const looking = await openApp();
  expect(await versionOf(looking)).toBe('v1.01.11');
  const refused = await openApp({ account: newcomer });
  // toSpliced returns a new list with the intro step in third place. The later walk uses the
  // unchanged list, as the intro has been confirmed by then.
  for (const id of toNewEvent.toSpliced(2, 0, 'bk-intro-ok')) await on(refused, id).tap();
  const title = refused.getByLabel('标题', { exact: true }).filter({ visible: true });
  await title.fill('春日祭');
  // Gives the app time to keep the draft before the reload takes the form away.
  await refused.waitForTimeout(500);
  release.isRequired = true;
  await refused.reload();
  // The folder still holds the old build, so trying again must say so and not go round in circles.
  await on(refused, 'update-retry').tap();
  await refused.getByText('服务器上还没有新版本').waitFor();

  await buildNewer();

  await on(refused, 'update-retry').tap();
  for (const id of toNewEvent) await on(refused, id).tap();
  await on(refused, 'draft-restore').tap();
  expect(await title.inputValue()).toBe('春日祭');

  await on(looking, 'set-app-update').tap();
  // The settings vanish with the old page. Without this wait versionOf could tap in the page that
  // is about to go.
  await on(looking, 'settings-page').waitFor({ state: 'detached' });
  expect(await versionOf(looking)).toBe(`v${version}`);

  await signIn(signingIn);
  await on(signingIn, 'update-now').tap();
  await on(signingIn, 'update-sheet').waitFor({ state: 'detached' });
  expect(await versionOf(signingIn)).toBe(`v${version}`);
});

test('the app starts without its host, and as the newer one before the splash has gone', async () => {
  const { openApp, faults, buildNewer, service } = await startUpdatable();
  const page = await openApp();
  const start = page.url();
  const startAnew = async () => {
    // The blank page ends the running app, so that the next step is a real start.
    await page.goto('about:blank');
    await page.goto(start);
  };
  // By then the app has cached its start page for the next start.
  await page.waitForLoadState('networkidle');
  const network = await page.context().newCDPSession(page);
  // A delay of 60 seconds makes requests hang, where being offline would make them fail at once. A
  // throughput of -1 means no limit.
  const standsStill = { offline: false, latency: 60_000, downloadThroughput: -1, uploadThroughput: -1 };
  await network.send('Network.emulateNetworkConditions', standsStill);
  await startAnew();
  await on(page, 'brand-splash').waitFor();
  await page.goto('about:blank');
  await network.detach();
  // The second round shows that a failed start has not spoiled the cached page for the next one.
  for (const _ of ['once', 'and again']) {
    await page.context().setOffline(true);
    await startAnew();
    await on(page, 'startup-offline').waitFor();
  }
  await page.context().setOffline(false);
  // The app recovers by itself here: nothing reloads the page once the network is back.
  await on(page, 'main-shell').waitFor();

  await buildNewer();
  faults.push({ path: '/api/app/v1/bootstrap', kind: 'stall', times: 1 });
  // The access token has run out, and the service answers the refresh late: a reload in the middle would lose the new
  // tokens.
  await page.context().addInitScript(() => {
    // Adds 7,200,000 ms, or two hours, before the page's own scripts run. The real function is
    // taken first, or the new one would call itself.
    const { now } = Date;
    Date.now = () => now() + 7_200_000;
  });
  let renewals = 0;
  const { handle } = service;
  // Passes requests on to the real handler, renewals after one second and others without added
  // delay. It counts renewals, so that the final check can tell one from two.
  const handleLate: typeof handle = (request, response) => {
    const isRenewal = request.url === '/api/app/v1/auth/refresh';
    if (isRenewal) renewals++;
    setTimeout(() => handle(request, response), isRenewal ? 1000 : 0);
  };
  Object.assign(service, { handle: handleLate });
  await startAnew();
  expect(await versionOf(page)).toBe(`v${version}`);
  expect(renewals).toBe(1);
});

test('after an update into a new folder the app starts anew by itself when it misses a file', async () => {
  const { openApp, buildNewer, client } = await startUpdatable();
  const page = await openApp();
  // It began anew after an earlier update too, and has stood open for long since.
  await page.reload();
  await on(page, 'main-shell').waitFor();
  await page.evaluate(() => {
    // Moves the page's clock on by an hour. The shift ends with this document, so the page that
    // replaces it counts from its own start.
    const { now } = performance;
    performance.now = () => now.call(performance) + 60 * 60_000;
  });
  // Deleting the folder first makes sure that files known to the open page are really gone.
  rmSync(client, { recursive: true });
  await buildNewer();
  // The wait for the load begins together with the tap, as the restart can follow at once.
  await Promise.all([page.waitForEvent('load'), on(page, 'tab-ranking').tap()]);
  expect(await versionOf(page)).toBe(`v${version}`);
});

const android =
  'Mozilla/5.0 (Linux; Android 14; Pixel 7) AppleWebKit/537.36 Chrome/130.0.0.0 Mobile Safari/537.36';

/** What the phone keeps of packages; runs in the page. */
async function keptPackages(): Promise<string[]> {
  // Playwright sends this function to the page as text, so it cannot use variables from outside.
  // Creating a missing folder gives an empty list where an error would come otherwise.
  const root = await navigator.storage.getDirectory();
  const folder = await root.getDirectoryHandle('tavlo_update', { create: true });
  const names: string[] = [];
  for await (const name of folder.keys()) names.push(name);
  return names;
}

test('an announced package arrives in the downloads as it was announced, or not at all', async () => {
  // Values wrap at 256, so index 9 gives 279 - 256 = 23. The pattern makes missing or shifted
  // parts show up in the comparison.
  const file = new Uint8Array(5_000_000).map((_, index) => index * 31);
  const release: AppRelease = { version, file, announced: { sha256: '0'.repeat(64) } };
  const { openApp } = await startTavlo({ release });
  const page = await openApp({ as: 'new', userAgent: android });
  await on(page, 'firstrun-accept').tap();
  await on(page, 'update-now').tap();
  await page.getByText('安装包校验没有通过').waitFor();
  // A refused package must not stay behind on the phone.
  expect(await page.evaluate(keptPackages)).toEqual([]);
  await on(page, 'update-later').tap();

  // The file stays the same and only the announcement changes, so the earlier refusal came from
  // the announced hash.
  release.announced = {};
  await signIn(page);
  await versionOf(page);
  await on(page, 'set-app-update').tap();
  const [download] = await Promise.all([page.waitForEvent('download'), on(page, 'update-now').tap()]);
  await on(page, 'update-saved').waitFor();
  expect(download.suggestedFilename()).toBe(`tavlo-${version}.apk`);
  expect(Buffer.compare(await readFile(await download.path()), file)).toBe(0);
});
