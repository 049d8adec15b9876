import { readdirSync, readFileSync } from 'node:fs';
import { gzipSync } from 'node:zlib';

/** What a signed-out user's first screen costs. */
export async function measure({ clientFolder, openPage, report }) {
  const html = readFileSync(`${clientFolder}/index.html`, 'utf8');
  const page = await openPage({ slowdown: 4 });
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

  const times = [];
  for (let run = 0; run < 5; run++) {
    await page.reload();
    await page.getByTestId('login-page').waitFor();
    times.push(await page.evaluate(() => performance.now()));
  }
  report('until the sign-in page shows, processor slowed 4 times', median(times), 'ms');
  await page.context().close();
}

export const median = (values) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)];
