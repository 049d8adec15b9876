import { readdirSync, readFileSync } from 'node:fs';
import { gzipSync } from 'node:zlib';

/** What a signed-out user's first screen costs. */
export async function measure({ clientFolder, openPage, report }) {
  const html = readFileSync(`${clientFolder}/index.html`, 'utf8');
  const page = await openPage({ slowdown: 4, followsRequests: true });
  const scripts = new Set();
  page.on('request', (request) => {
    const name = /\/assets\/([^/]+\.js)$/.exec(request.url())?.[1];
    if (name) scripts.add(name);
  });
  await page.reload();
  await page.getByTestId('firstrun-accept').click();
  await page.getByTestId('login-page').waitFor();
  const bytes = readdirSync(`${clientFolder}/assets`)
    .filter((name) => scripts.has(name))
    .reduce((sum, name) => sum + gzipSync(readFileSync(`${clientFolder}/assets/${name}`)).length, 0);
  report('script of the first screen, gzip', bytes / 1000, 'kB', 70);
  if (!html.includes('type="module"')) throw new Error('The start page loads no script.');

  // The machine's own speed changes from run to run: a bare page of the same host is the floor.
  const start = new URL(page.url());
  const bare = await openPage({ slowdown: 4, followsRequests: true });
  const [floors, times] = [[], []];
  for (let run = 0; run < 5; run++) {
    await bare.goto(new URL('closed.html', start).href);
    floors.push(await bare.evaluate(() => performance.now()));
    await page.reload();
    await page.getByTestId('login-page').waitFor();
    times.push(await page.evaluate(() => performance.now()));
  }
  report('until the sign-in page shows, processor slowed 4 times', median(times), 'ms');
  report('the same, beside a bare page', median(times) / median(floors), 'times');
  await measureSlowLine(page, report);
  for (const one of [bare, page]) await one.context().close();
}

/** A first start over 1.6 Mbit/s with 150 ms delay, and nothing in the browser's cache. */
async function measureSlowLine(page, report) {
  const session = await page.context().newCDPSession(page);
  await session.send('Network.enable');
  await session.send('Network.clearBrowserCache');
  const line = { latency: 150, downloadThroughput: 200_000, uploadThroughput: 90_000 };
  await session.send('Network.emulateNetworkConditions', { offline: false, ...line });
  await page.reload({ waitUntil: 'commit' });
  await page.getByTestId('login-page').waitFor({ timeout: 60_000 });
  report('the same over a slow line, without a cache', await page.evaluate(() => performance.now()), 'ms');
}

export const median = (values) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)];
