/*
 * Runs the app's HTTP client and start page in a real browser against a test host. The first test
 * bundles the client into a small page, calls it there through `window.client`, and compares what
 * the page saw with what the service received. The other two check what the browser does with a
 * cached start page, and what the page shows on an insecure address. The tests share one browser,
 * so they close their own page or context.
 */
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { HostHttpClient } from '../src/platform/host-http-client.ts';
import type { HostSettings } from '../src/platform/host-settings.ts';
import { buildForBrowser } from './test-browser.ts';
import { testCertificate } from './test-certificate.ts';
import { makeClient, startTestHost } from './test-host.ts';

interface ClientModule {
  readonly HostHttpClient: typeof HostHttpClient;
}

const built = buildForBrowser('host-http-client.ts');

test.each([
  ['http', undefined],
  ['https', testCertificate],
])('a page of the app reaches the service through the host over %s', async (scheme, tls) => {
  const clientFolder = makeClient({
    'index.html':
      '<!doctype html><html><head></head><script type="module" src="assets/app.js"></script></html>',
    'assets/app.js': `import * as client from './client.js'; window.client = client;`,
    'assets/client.js': built.code,
  });
  let saved = 0;
  // Replaced by the function that ends `counted`, for which the upload's reply waits. The page
  // requests '/counted' at a count above zero, so without progress the upload would get no reply
  // and the test would time out.
  let countHasCome = () => {};
  const counted = new Promise<void>((resolve) => {
    countHasCome = resolve;
  });
  const host = await startTestHost(
    async (request, response) => {
      if (request.url === '/save') {
        saved++;
        // The headers promise nine bytes, of which none follow. The client thus has a status
        // before the connection breaks, and the fault appears on reading the body.
        response.writeHead(200, { 'content-length': 9 }).flushHeaders();
        setTimeout(() => request.socket.destroy(), 50);
      } else if (request.url === '/cut') {
        response.writeHead(200, { 'content-length': 9 }).write('half', () => request.socket.destroy());
      } else if (request.url === '/refuse') {
        response.writeHead(413).end();
      } else if (request.url === '/never') {
        return;
      } else if (request.url === '/counted') {
        countHasCome();
        response.end();
      } else {
        let length = 0;
        for await (const chunk of request) length += chunk.length;
        // The page reads the upload's progress only until this reply: the first count has to come before it.
        await counted;
        const { authorization = '', cookie = '', 'user-agent': agent } = request.headers;
        response.end(JSON.stringify({ length, authorization, cookie, agent }));
      }
    },
    { clientFolder, tls },
  );
  const context = await built.browser.newContext({ ignoreHTTPSErrors: true });
  const page = await context.newPage();
  // Belongs to the page's own session; the empty `cookie` expected below shows that it doesn't
  // travel on to the service.
  await context.addCookies([{ name: 'web', value: 'session', url: host.address }]);
  await page.goto(host.address);
  await page.waitForFunction('window.client');
  const seen = await page.evaluate(async () => {
    const { HostHttpClient } = (window as unknown as { client: ClientModule }).client;
    const settings = JSON.parse(document.getElementById('tavlo-host')!.textContent) as HostSettings;
    const client = new HostHttpClient(settings);
    const send = (path: string, request: object = {}) =>
      client.send({ method: 'GET', headers: {}, ...request, url: new URL(path, settings.service) });
    // Turns success and failure into plain values that can leave the page: 413 becomes '413', a
    // client error its `kind`, and an abort its reason, 'left'.
    const outcome = (work: Promise<unknown>) => work.then(String, (error) => error.kind ?? error);
    const counts: number[] = [];
    // Requests that never end must not keep the others waiting.
    const waiting = Array.from({ length: 5 }, () => new AbortController());
    const ended = waiting.map(({ signal }) => outcome(send('/never', { method: 'POST', signal })));
    const reply = await send('/upload', {
      method: 'POST',
      headers: { authorization: 'Bearer t', 'user-agent': 'Phone TavloApp/1' },
      body: new Blob([new Uint8Array(20_000_000)]),
      onBytesTaken: (taken: number) => {
        counts.push(taken);
        if (taken > 0) void send('/counted');
      },
    });
    const answered = new TextDecoder().decode(await reply.readBody());
    const body = new Blob([new Uint8Array(20_000_000)]);
    // The service answers without reading the 20 MB. The client has to deliver that status instead
    // of a fault from the interrupted upload.
    const refused = await outcome(send('/refuse', { method: 'POST', body }).then((early) => early.status));
    const cut = await outcome(send('/cut').then((half) => half.readBody()));
    const lost = await outcome(send('/save', { method: 'POST' }).then((half) => half.readBody()));
    for (const one of waiting) one.abort('left');
    return {
      relay: settings.relay,
      answered: JSON.parse(answered),
      isCounted: counts.some((count) => count > 0) && counts.every((count) => count <= 20_000_000),
      refused,
      cut,
      lost,
      ended: await Promise.all(ended),
      protocol: performance.getEntriesByType('navigation')[0]!.toJSON().nextHopProtocol,
    };
  });
  expect(seen).toEqual({
    relay: scheme === 'http' ? `http://api.localhost:${host.port}` : '',
    answered: { length: 20_000_000, authorization: 'Bearer t', cookie: '', agent: 'Phone TavloApp/1' },
    isCounted: true,
    refused: '413',
    cut: 'socket',
    lost: 'socket',
    ended: Array(5).fill('left'),
    protocol: scheme === 'http' ? 'http/1.1' : 'h2',
  });
  // A POST whose reply broke off must not be sent again, as the service has already saved.
  expect(saved).toBe(1);
  await context.close();
});

test('a start page that the browser has kept gives way to a new one once its files can no longer be had', async () => {
  const pageOf = (build: string) =>
    `<!doctype html><html><head><script type="module" src="assets/${build}.js"></script></head></html>`;
  const clientFolder = makeClient({
    'index.html': pageOf('old'),
    'assets/old.js': `document.title = 'old';`,
  });
  const host = await startTestHost(() => {}, { clientFolder });
  const page = await built.browser.newPage();
  const start = async (build: string) => {
    await page.goto(host.address);
    await page.waitForFunction((title) => document.title === title, build);
    await page.goto('about:blank');
  };
  await start('old');
  writeFileSync(join(clientFolder, 'index.html'), pageOf('new'));
  writeFileSync(join(clientFolder, 'assets/new.js'), `document.title = 'new';`);
  // The new index.html is in the folder, but the browser takes its cached page and still finds
  // old.js. Once that file is removed, the cached page can't start any more.
  await start('old');
  rmSync(join(clientFolder, 'assets/old.js'));
  await start('new');
  await page.close();
});

test('over plain http, except on localhost, the page says that it needs https', async () => {
  const host = await startTestHost(() => {});
  const page = await built.browser.newPage();
  // The same host under an address that browsers don't treat as secure without https.
  await page.goto(host.address.replace('localhost', '0.0.0.0'), { waitUntil: 'commit' });
  await page.getByText('请换成 https:// 开头的地址。').waitFor();
  await page.goto(host.address);
  expect(await page.innerText('body')).toBe('app');
  await page.close();
});
