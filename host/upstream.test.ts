/*
 * Tests the host's connections on real local sockets. For the first test a made-up reply names an
 * origin, which `ServiceOrigins` then finds and `Upstream` tries to reach. The other two need no
 * host: they send an unfinished and a very long request head to a bare `listen`.
 */
import { once } from 'node:events';
import http, { type IncomingMessage } from 'node:http';
import https from 'node:https';
import net, { type AddressInfo } from 'node:net';
import { Readable } from 'node:stream';
import { text } from 'node:stream/consumers';
import tls from 'node:tls';
import { expect, onTestFinished, test } from 'vitest';
import { listen } from './listener.ts';
import { readNamedOrigins } from './named-origins.ts';
import { ServiceOrigins } from './service-origins.ts';
import { testCertificate } from './test-certificate.ts';
import { Upstream } from './upstream.ts';

/** The allowed origins, after a reply from `remoteAddress` has named one more. */
async function originsNamedFrom(remoteAddress: string, named: string): Promise<ServiceOrigins> {
  const origins = new ServiceOrigins(new URL('https://www.example.com'));
  const body = Readable.from([Buffer.from(JSON.stringify({ media_origins: [named] }))]);
  const head = { headers: { 'content-type': 'application/json' }, socket: { remoteAddress } };
  const reply = Object.assign(body, head) as unknown as IncomingMessage;
  // Reading to the end lets the whole body pass through the reader before the origins are used.
  await text(reply.pipe(readNamedOrigins(origins, { method: 'GET', path: '/api/app/v1/bootstrap' }, reply)!));
  return origins;
}

test('a service somewhere in the world cannot send the host to an address of this network', async () => {
  const asked: string[] = [];
  const server = http.createServer((request, response) => {
    asked.push(request.headers.host!);
    response.end('inside');
  });
  // Without an address the server listens on all of them, so a request that got through to this
  // machine would show up in `asked`.
  server.listen(0);
  await once(server, 'listening');
  const upstream = new Upstream({ connectMs: 500 });
  onTestFinished(() => {
    upstream.close();
    server.close();
  });
  const { port } = server.address() as AddressInfo;
  const send = async (from: string, name: string) => {
    const authority = `${name}:${port}`;
    const destination = (await originsNamedFrom(from, `http://${authority}`)).find(authority)!;
    const { signal } = new AbortController();
    return text(await upstream.send({ method: 'GET', path: '/', headers: {}, destination, signal }));
  };
  for (const name of [
    '127.0.0.1',
    'localhost',
    '192.168.0.1',
    '169.254.169.254',
    '[::1]',
    '[::ffff:7f00:1]',
  ]) {
    await expect(send('203.0.113.5', name), name).rejects.toMatchObject({ kind: 'client' });
  }
  expect(asked).toEqual([]);
  // The counter-check: named from inside the network, the same server is reached, so the refusals
  // above don't come from a dead port.
  expect(await send('10.0.0.7', 'localhost')).toBe('inside');
});

test.each([undefined, testCertificate])('a request head that never ends is given up', async (certificate) => {
  const listener = await listen({ port: 0, address: '127.0.0.1', tls: certificate, headMs: 200 }, () => {});
  onTestFinished(() => listener.close());
  const place = { port: listener.port, host: '127.0.0.1', rejectUnauthorized: false };
  const socket = certificate ? tls.connect(place) : net.connect(place);
  // The empty line that ends a head never follows.
  socket.write('GET /client/ HTTP/1.1\r\nhost: localhost\r\nx-more: ');
  // `text` waits for the end of the stream, so this also proves that the connection is closed.
  expect(await text(socket)).toContain('408');
});

test('an address of 40 kB passes over TLS too, in the HTTP/1.1 of a proxy', async () => {
  const place = { port: 0, address: '127.0.0.1', tls: testCertificate };
  const listener = await listen(place, ({ url }, response) => response.end(String(url?.length)));
  onTestFinished(() => listener.close());
  // By default Node refuses heads above 16 KiB, so this passes only with a raised limit. With its
  // slash the path has 40,001 characters.
  const path = `/${'y'.repeat(40_000)}`;
  const request = https.get({ port: listener.port, path, rejectUnauthorized: false });
  const [reply] = await once(request, 'response');
  expect(await text(reply)).toBe('40001');
});
