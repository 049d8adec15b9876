/*
 * Checks how the app's files are kept, packed, cached and sent. Three tests make real Vite builds
 * into one folder, with the build's clock as an argument, so that weeks pass without waiting; the
 * last two write their files directly. A running host holds the list of built files in memory and
 * reads it again when the start page is requested, which decides the order of steps in the caching
 * test.
 */
import { randomBytes } from 'node:crypto';
import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { chromium } from 'playwright';
import { build } from 'vite';
import { expect, onTestFinished, test } from 'vitest';
import { findChromium } from '../scripts/chromium.mjs';
import { keepFormerFiles, packFiles } from './built-files.ts';
import { makeClient, startTestHost } from './test-host.ts';

const day = 24 * 60 * 60 * 1000;

/** Builds an app of one script and one logo into the same folder, as often as it is asked to. */
function startBuilding() {
  const folder = makeClient({ 'index.html': '<script type="module" src="./main.js"></script>' });
  const outDir = join(folder, 'built');
  // Vite copies `public` as it is, so the logo keeps its name and stays out of the list of built
  // files.
  mkdirSync(join(folder, 'public/assets'), { recursive: true });
  const buildAt = async (time: number, version: string) => {
    // The version changes the content and with it the hashed name; the repeated characters make
    // the script long enough to be worth packing.
    writeFileSync(join(folder, 'main.js'), `console.log('${version}', '${'帧'.repeat(1000)}')`);
    writeFileSync(join(folder, 'public/assets/tavlo-logo-dark.svg'), `<svg id="${version}"/>`);
    await build({
      root: folder,
      base: '/client/',
      configFile: false,
      logLevel: 'silent',
      plugins: [keepFormerFiles(() => time), packFiles],
      build: { outDir, emptyOutDir: false },
    });
    return readdirSync(join(outDir, 'assets')).filter((name) => name.endsWith('.js'));
  };
  return { outDir, buildAt };
}

test('an open app finds the files of its build for 14 days after an update', async () => {
  const { outDir, buildAt } = startBuilding();
  const first = await buildAt(0, 'first');
  // The 14 days count from the replacement at day 40, not from the first build at day 0. One
  // millisecond before day 54 the old script is still there; at day 54 it goes together with its
  // Brotli copy.
  const both = await buildAt(40 * day, 'second');
  expect(both).toEqual(expect.arrayContaining(first));
  expect(both).toHaveLength(2);
  expect(await buildAt(54 * day - 1, 'second')).toEqual(both);
  const second = both.filter((name) => !first.includes(name));
  expect(await buildAt(54 * day, 'second')).toEqual(second);
  const packed = readdirSync(join(outDir, 'assets')).filter((name) => name.endsWith('.br'));
  expect(packed).toEqual(second.map((name) => `${name}.br`));
});

test('a script goes out as the build has packed it, and to other browsers as they take it', async () => {
  const { outDir, buildAt } = startBuilding();
  const [script = ''] = await buildAt(0, 'first');
  const file = join(outDir, 'assets', script);
  const host = await startTestHost(() => {}, { clientFolder: outDir });
  for (const accepted of ['br', 'gzip', 'identity']) {
    const headers = { 'accept-encoding': accepted };
    const reply = await fetch(`http://127.0.0.1:${host.port}/client/assets/${script}`, { headers });
    expect(reply.headers.get('content-encoding') ?? 'identity').toBe(accepted);
    // The host itself would pack with Brotli quality 5, while the build uses the higher default,
    // so an equal size points to the build's copy.
    if (accepted === 'br')
      expect(Number(reply.headers.get('content-length'))).toBe(statSync(`${file}.br`).size);
    expect(await reply.text()).toBe(readFileSync(file, 'utf8'));
  }
});

test('the browser keeps what changes its name with its content, and asks again for the rest', async () => {
  const { outDir, buildAt } = startBuilding();
  const [script] = await buildAt(0, 'old');
  const host = await startTestHost(() => {}, { clientFolder: outDir });
  const ask = (name: string, headers = {}) =>
    fetch(`http://127.0.0.1:${host.port}/client/assets/${name}`, { headers });
  expect((await ask(script!)).headers.get('cache-control')).toContain('immutable');

  const logo = await ask('tavlo-logo-dark.svg');
  expect(logo.headers.get('cache-control')).toBe('no-cache');
  const known = { 'if-none-match': logo.headers.get('etag')! };
  expect((await ask('tavlo-logo-dark.svg', known)).status).toBe(304);
  // Built at the same time 0, so the old script stays too and `scripts` holds both names.
  const scripts = await buildAt(0, 'new');
  expect(await (await ask('tavlo-logo-dark.svg', known)).text()).toContain('new');
  // `fetch` shortens this address to /client/, the start page. That request makes the host read
  // the list again; without it the new script would get 'no-cache'.
  await ask('../');
  for (const name of scripts) expect((await ask(name)).headers.get('cache-control')).toContain('immutable');
});

test('who opens the app by a link on another site finds the build of today', async () => {
  const clientFolder = makeClient({});
  const buildPage = (title: string) => {
    const html = `<html><head><title>${title}</title></head></html>`;
    for (const name of ['index.html', 'kept-start.html']) writeFileSync(join(clientFolder, name), html);
  };
  buildPage('old');
  const host = await startTestHost(() => {}, { clientFolder });
  const browser = await chromium.launch({ executablePath: findChromium() });
  onTestFinished(() => browser.close());
  const page = await browser.newPage();
  const openByLink = async () => {
    // A data: page has an origin of its own, so the click counts as cross-site and the host
    // answers 'no-cache'. Were the page cached for 14 days, the old title would come again.
    await page.goto(`data:text/html,<a href="${host.address}">Tavlo</a>`);
    await page.click('a');
    await page.waitForURL(host.address);
    return page.title();
  };
  expect(await openByLink()).toBe('old');
  buildPage('new');
  expect(await openByLink()).toBe('new');
});

test('many spellings of one address take no memory', async () => {
  const name = 'assets/film-B1x_9zQk.mp4';
  const clientFolder = makeClient({ 'built-files.json': JSON.stringify({ [name]: null }) });
  writeFileSync(join(clientFolder, name), randomBytes(2_000_000));
  const host = await startTestHost(() => {}, { clientFolder });
  setFlagsFromString('--expose-gc');
  const memory = () => {
    runInNewContext('gc')();
    return process.memoryUsage().arrayBuffers;
  };
  const before = memory();
  // One to a hundred slashes give 100 addresses of the same file. Kept by address, the replies
  // would take 200 MB, far above the limit of 60 MB.
  for (let slashes = 1; slashes <= 100; slashes++) {
    const address = `http://127.0.0.1:${host.port}/client/${name.replace('/', '/'.repeat(slashes))}`;
    expect((await (await fetch(address)).arrayBuffer()).byteLength).toBe(2_000_000);
  }
  // The buffers of the last replies may not be garbage-collected yet.
  expect(memory() - before).toBeLessThan(60_000_000);
});
