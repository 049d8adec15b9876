/*
 * Checks the replies of running hosts, with the test's own callback in the place of the service.
 * `host.port` serves the app and the relay, `host.port + 1` the service's web pages, so the tests
 * choose the port by what they check. Most requests go through `ask`, which sends paths and
 * headers as given; the packing test uses `fetch`, which unpacks while it reads. The last test
 * needs a process of its own, because it sends signals.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, writeFileSync } from 'node:fs';
import http from 'node:http';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { Host } from './start-host.ts';
import { makeClient, startTestHost } from './test-host.ts';

type Headers = Readonly<Record<string, string>>;

/** A bare request: `fetch` would tidy up the path, and set "Host" by itself. */
function ask(host: Pick<Host, 'port'>, path: string, headers: Headers = {}, method = 'GET') {
  return new Promise<{ status?: number; headers: http.IncomingHttpHeaders; text: string }>(
    (resolve, reject) => {
      const request = http.request(
        { port: host.port, host: '127.0.0.1', path, headers, method },
        async (reply) => {
          // With `setEncoding`, a character split between two chunks still arrives whole.
          let text = '';
          for await (const chunk of reply.setEncoding('utf8')) text += chunk;
          resolve({ status: reply.statusCode, headers: reply.headers, text });
        },
      );
      request.on('error', reject).end();
    },
  );
}

test('the built app is served packed and for good, its pages until its files go, with what it must know', async () => {
  // The secret lies one level above the served folder, exactly where `/client/../secret.txt` would
  // lead if the host followed it.
  const clientFolder = join(makeClient({ 'secret.txt': 'secret' }), 'client');
  mkdirSync(join(clientFolder, 'assets'), { recursive: true });
  writeFileSync(join(clientFolder, 'index.html'), '<html><head><title>app</title></head></html>');
  writeFileSync(join(clientFolder, 'closed.html'), '<p>closed</p>');
  writeFileSync(join(clientFolder, 'assets/main-B1x_9zQk.js'), 'let a;'.repeat(1000));
  writeFileSync(join(clientFolder, 'built-files.json'), '{"assets/main-B1x_9zQk.js":null}');
  const host = await startTestHost((_, response) => response.end(), { clientFolder });

  const start = await ask(host, '/client/', { host: `localhost:${host.port}` });
  const settings = {
    service: 'https://www.tavlo.test',
    relay: `http://api.localhost:${host.port}`,
    pages: `http://localhost:${host.port + 1}`,
  };
  // The settings are compared as text, so the order of their keys counts. The `<` right behind
  // them shows that no further setting follows.
  expect(start.text).toContain(
    `<head><script type="application/json" id="tavlo-host">${JSON.stringify(settings)}<`,
  );
  // 1209600 seconds are 14 days.
  expect(start.headers['cache-control']).toBe('private, max-age=1209600');
  // Safari on a computer, Safari on a phone and Chrome on an iPhone: all three must get an empty
  // relay address.
  for (const version of ['Version/17.4', 'Version/17.4 Mobile/15E148', 'CriOS/130.0.6723.90 Mobile/15E148']) {
    const safari = `Mozilla/5.0 (Apple) AppleWebKit/605.1.15 (KHTML, like Gecko) ${version} Safari/605.1.15`;
    const inSafari = await ask(host, '/client/', { host: `localhost:${host.port}`, 'user-agent': safari });
    expect(inSafari.text, version).toContain('"relay":""');
  }
  const closed = await ask(host, '/client/closed.html', { host: `localhost:${host.port}` });
  expect(closed.headers['cache-control']).toBe('private, max-age=1209600');
  const withLink = await ask(host, '/client/?link=x', { host: `localhost:${host.port}` });
  expect(withLink.headers['cache-control']).toBe('no-cache');

  const script = await ask(host, '/client/assets/main-B1x_9zQk.js', { 'accept-encoding': 'gzip, br' });
  expect(script.headers).toMatchObject({
    'cache-control': 'public, max-age=31536000, immutable',
    'content-encoding': 'br',
    'content-type': 'text/javascript; charset=utf-8',
  });
  // The script has 6 × 1000 = 6000 bytes, so a length below 100 shows that it was really packed.
  expect(Number(script.headers['content-length'])).toBeLessThan(100);

  // A plain and an encoded way out of the folder, a folder instead of a file, and a null byte:
  // each must end as a plain 404.
  for (const path of ['/client/../secret.txt', '/client/..%2fsecret.txt', '/client/assets', '/client/%00']) {
    expect((await ask(host, path)).status, path).toBe(404);
  }
});

test('only known names and the app itself are answered', async () => {
  const host = await startTestHost((_, response) => response.end('reply'));
  const api = `api.localhost:${host.port}`;
  const path = '/client/relay/www.tavlo.test/api/x';
  const app = `http://localhost:${host.port}`;
  // Without a third entry the relay path is asked. A foreign "Host" gets 421, even one that merely
  // begins with `localhost`. A foreign origin at the relay's name gets 403, where another port
  // already makes it foreign. The relay's name doesn't serve the app's files, but a bare IP
  // address does.
  const cases: readonly [status: number, headers: Headers, path?: string][] = [
    [200, { host: api, origin: app }],
    [200, { host: api }],
    [403, { host: api, origin: 'http://localhost:1' }],
    [403, { host: api, origin: 'https://evil.example' }],
    [421, { host: 'evil.example' }],
    [421, { host: 'evil.example' }, '/client/'],
    [421, { host: 'localhost.evil.example' }, '/client/'],
    [404, { host: api }, '/client/'],
    [200, { host: '192.168.1.5' }, '/client/'],
  ];
  for (const [status, headers, other] of cases) {
    expect((await ask(host, other ?? path, headers)).status, JSON.stringify([headers, other])).toBe(status);
  }
  const asked = { 'access-control-request-method': 'PUT', 'access-control-request-headers': 'authorization' };
  const preflight = await ask(host, path, { host: api, origin: app, ...asked }, 'OPTIONS');
  expect(preflight.headers).toMatchObject({
    'access-control-allow-origin': app,
    'access-control-allow-headers': 'authorization',
    'access-control-allow-methods': 'PUT',
  });
});

test.each(['br', 'gzip', 'identity'])(
  'a page arrives packed as %s, its beginning before its end',
  async (encoding) => {
    // Replaced once the service is asked. Until the test calls it, the reply stays open.
    let finish = () => {};
    const host = await startTestHost((_, response) => {
      response
        .setHeader('content-type', 'text/html')
        .write(`<title>page</title>${'<p>text'.repeat(20_000)}<p>half`);
      finish = () => response.end('<p>end');
    });
    const headers = { accept: 'text/html', 'accept-encoding': encoding };
    const reply = await fetch(`http://127.0.0.1:${host.port + 1}/page`, { headers });
    const reader = reply.body!.pipeThrough(new TextDecoderStream()).getReader();
    let text = '';
    // This ends only if the host passes on what it has packed so far. If it waited for the end of
    // the reply, `half` would never come, as `finish` is called after the loop.
    while (!text.endsWith('half')) text += (await reader.read()).value;
    finish();
    expect((await reader.read()).value).toBe('<p>end');
    // An unpacked reply has no "Content-Encoding" at all, hence the default.
    expect(reply.headers.get('content-encoding') ?? 'identity').toBe(encoding);
  },
);

test("another program's page on this machine changes nothing with the user's cookies", async () => {
  const host = await startTestHost((_, response) => response.end('saved'));
  const pages = { port: host.port + 1 };
  // A port is no part of a site, so a page of another program on localhost arrives as `same-site`.
  // That is why this value must be refused like `cross-site`.
  const post = (site: string) => ask(pages, '/settings', { 'sec-fetch-site': site }, 'POST');
  const statuses = (await Promise.all(['same-origin', 'same-site', 'cross-site'].map(post))).map(
    ({ status }) => status,
  );
  expect(statuses).toEqual([200, 403, 403]);
});

test('an address that names another host in its path leads to the service all the same', async () => {
  const seen: string[] = [];
  const host = await startTestHost((request, response) => {
    seen.push(request.headers.host + request.url!);
    // Resolved, this path becomes `//evil.example/x`, which a browser would take for another host.
    if (request.url === '/on') response.writeHead(302, { location: '/.//evil.example/x' });
    response.end();
  });
  const pages = { port: host.port + 1 };
  const leadsTo = async (path: string) => (await ask(pages, path)).headers.location;
  const open = (url: string) => leadsTo(`/client/web/open?url=${encodeURIComponent(url)}`);
  // One leading slash must remain in "Location": two would name a host. The next case gives the
  // same result, since URL parsing turns the backslash into a slash.
  expect(await open('https://www.tavlo.test//evil.example/x')).toBe('/evil.example/x');
  expect(await open('https://www.tavlo.test/\\evil.example/x')).toBe('/evil.example/x');
  expect(await leadsTo('/on')).toBe('/evil.example/x');
  // In the second address the service's name is only the user name before the `@`; the host is the
  // other one.
  for (const address of ['https://evil.example/', 'https://www.tavlo.test@evil.example/', '//evil.example/'])
    expect(await open(address), address).toBe(undefined);

  seen.length = 0;
  await ask(pages, '//evil.example/x');
  const relay = (path: string) => ask(host, `/client/relay/${path}`);
  await relay('www.tavlo.test//evil.example/x');
  // Towards the service the double slash stays as it was, on both ports, since "Host" already
  // settles where the request goes.
  expect(seen).toEqual(Array(2).fill('www.tavlo.test//evil.example/x'));
  for (const address of ['/evil.example/x', 'www.tavlo.test@evil.example/', 'www.tavlo.test.evil.example/'])
    expect((await relay(address)).headers['x-host-fault'], address).toBe('client');
});

test('a browser may call it cross-site where the host itself has sent it on, and no other site gets in so', async () => {
  const host = await startTestHost((request, response) => {
    if (request.url === '/on') response.writeHead(301, { location: '/end#part' });
    response.end();
  });
  const headers = { host: `localhost:${host.port + 1}`, referer: `http://localhost:${host.port}/client/` };
  const get = async (path: string, site: string) => {
    const reply = await ask({ port: host.port + 1 }, path, { ...headers, 'sec-fetch-site': site });
    return reply.status;
  };
  const open = `/client/web/open?url=${encodeURIComponent('https://www.tavlo.test/on')}`;
  // Nothing has been sent on yet, so both are refused, and the refused `open` must not clear the
  // way for `/on`.
  expect([await get(open, 'cross-site'), await get('/on', 'cross-site')]).toEqual([403, 403]);
  // The order matters, as each redirect admits the next request: `open` leads to `/on`, and `/on`
  // to `/end`. The browser doesn't send `#part`, so `/end` must be recognised without it.
  const way = [await get(open, 'same-site'), await get('/on', 'cross-site'), await get('/end', 'cross-site')];
  expect(way).toEqual([302, 301, 200]);
  // Each admission served once: the same two requests are refused again.
  expect([await get('/on', 'cross-site'), await get('/end', 'cross-site')]).toEqual([403, 403]);
});

test('a port that is taken is named, with a way on', async () => {
  const host = await startTestHost(() => {});
  // A host takes two ports in a row, so the first port that could be free is two further on.
  const next = host.port + 2;
  await expect(startTestHost(() => {}, { port: host.port })).rejects.toThrow(`PORT=${next} npm start`);
});

test('whoever stops the host twice does not keep it from closing', async () => {
  // The interval keeps the process alive, and `close` stays pending until something arrives on
  // stdin. The import is resolved from the working directory, so the tests must run in the
  // project's root folder.
  const program = `
    import { runUntilStopped } from './scripts/until-stopped.mjs';
    const server = setInterval(() => {}, 1000);
    const close = () => new Promise((done) => process.stdin.once('data', done));
    await runUntilStopped(() => ({ server, close }));
    console.log('runs');`;
  const running = spawn(process.execPath, ['--input-type=module', '-e', program]);
  onTestFinished(() => void running.kill('SIGKILL'));
  // Signals sent before this line is printed could meet a process that doesn't handle them yet.
  expect(String(await once(running.stdout, 'data'))).toBe('runs\n');
  running.kill('SIGINT');
  running.kill('SIGTERM');
  running.kill('SIGINT');
  running.stdin.write('go on');
  // Code 0 and no signal: the process ended by itself, not through one of the three signals.
  expect(await once(running, 'exit')).toEqual([0, null]);
});
