import type { ServerResponse } from 'node:http';
import { expect, test } from 'vitest';
import { startupRequest } from '../src/net/startup-config.ts';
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
  const host = await startTestHost(
    async (request, response) => {
      if (request.url === '/save') {
        saved++;
        response.writeHead(200, { 'content-length': 9 }).flushHeaders();
        setTimeout(() => request.socket.destroy(), 50);
      } else if (request.url === '/cut') {
        response.writeHead(200, { 'content-length': 9 }).write('half', () => request.socket.destroy());
      } else if (request.url === '/refuse') {
        response.writeHead(413).end();
      } else if (request.url === '/never') {
        return;
      } else {
        let length = 0;
        for await (const chunk of request) length += chunk.length;
        const { authorization = '', cookie = '', 'user-agent': agent } = request.headers;
        response.end(JSON.stringify({ length, authorization, cookie, agent }));
      }
    },
    { clientFolder, tls },
  );
  const context = await built.browser.newContext({ ignoreHTTPSErrors: true });
  const page = await context.newPage();
  await context.addCookies([{ name: 'web', value: 'session', url: host.address }]);
  await page.goto(host.address);
  await page.waitForFunction('window.client');
  const seen = await page.evaluate(async () => {
    const { HostHttpClient } = (window as unknown as { client: ClientModule }).client;
    const settings = JSON.parse(document.getElementById('tavlo-host')!.textContent) as HostSettings;
    const client = new HostHttpClient(settings);
    const send = (path: string, request: object = {}) =>
      client.send({ method: 'GET', headers: {}, ...request, url: new URL(path, settings.service) });
    const outcome = (work: Promise<unknown>) => work.then(String, (error) => error.kind ?? error);
    const counts: number[] = [];
    // Requests that never end must not keep the others waiting.
    const waiting = Array.from({ length: 5 }, () => new AbortController());
    const ended = waiting.map(({ signal }) => outcome(send('/never', { method: 'POST', signal })));
    const reply = await send('/upload', {
      method: 'POST',
      headers: { authorization: 'Bearer t', 'user-agent': 'Phone TavloApp/1' },
      body: new Blob([new Uint8Array(20_000_000)]),
      onBytesTaken: (taken: number) => counts.push(taken),
    });
    const answered = new TextDecoder().decode(await reply.readBody());
    const body = new Blob([new Uint8Array(20_000_000)]);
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
  expect(saved).toBe(1);
  await context.close();
});

test('the app finds the answer to its first request in its page, which may still be arriving, and only once', async () => {
  const clientFolder = makeClient({
    'index.html':
      '<!doctype html><html><head><script type="module" async src="assets/app.js"></script></head><body></body></html>',
    'assets/app.js': `import * as client from './client.js'; window.client = client;`,
    'assets/client.js': built.code,
  });
  const waiting: ServerResponse[] = [];
  const host = await startTestHost((_, response) => waiting.push(response), { clientFolder });
  const answer = async (text: string) => {
    await expect.poll(() => waiting.length).toBe(1);
    const response = waiting.pop()!.setHeader('content-type', 'application/json');
    if (text) response.end(JSON.stringify({ text }));
    else response.destroy();
  };
  const context = await built.browser.newContext();
  const { port } = new URL(host.address);
  const url = host.address;
  await context.addCookies([{ name: `tavlo${port}-agreed`, value: 'privacy_consent_v1', url }]);
  const page = await context.newPage();
  const ask = () =>
    page.evaluate(async (path) => {
      const { HostHttpClient } = (window as unknown as { client: ClientModule }).client;
      const settings = JSON.parse(document.getElementById('tavlo-host')!.textContent) as HostSettings;
      const own = window as unknown as { http?: HostHttpClient };
      own.http ??= new HostHttpClient(settings);
      const reply = await own.http.send({ method: 'GET', headers: {}, url: new URL(path, settings.service) });
      return new TextDecoder().decode(await reply.readBody());
    }, startupRequest);
  for (const first of ['first', '']) {
    await page.goto(url, { waitUntil: 'commit' });
    await page.waitForFunction('window.client');
    const early = ask();
    await answer(first);
    if (!first) await answer('asked again');
    expect(await early).toBe(JSON.stringify({ text: first || 'asked again' }));
    const late = ask();
    await answer('second');
    expect(await late).toBe('{"text":"second"}');
  }
  // A page that is long in coming may have broken off: then the app asks too, and takes what comes first.
  await page.clock.install();
  for (const first of [0, 1]) {
    await page.goto(url, { waitUntil: 'commit' });
    await page.waitForFunction('window.client');
    const early = ask();
    await expect.poll(() => page.clock.runFor(1000).then(() => waiting.length)).toBe(2);
    const [brought, own] = waiting.splice(0);
    for (const response of [brought!, own!]) response.setHeader('content-type', 'application/json');
    (first === 0 ? brought : own)!.end('{"text":"came first"}');
    expect(await early).toBe('{"text":"came first"}');
  }
  await context.close();
});
