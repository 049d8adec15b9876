/*
 * Checks how the app's client reacts when the service fails at its www host or stalls. Requests
 * pass through a local test host, where the service tells the two domains apart by the host header
 * and notes what arrives. That record, together with the client's current base address, shows
 * whether a request was sent again and where later ones go.
 */
import { expect, test } from 'vitest';
import { ApiClient } from '../src/net/api-client.ts';
import { ServiceHosts } from '../src/net/service-hosts.ts';
import { TokenStore } from '../src/net/token-store.ts';
import { HostHttpClient } from '../src/platform/host-http-client.ts';
import { TestPhone } from '../src/platform/test-dependencies.ts';
import { type Answer, startTestHost } from './test-host.ts';

/** The app's client in front of a service whose www host misbehaves while the bare domain works. */
async function clientFor(atPrimaryHost: Answer, requestTimeoutMs?: number) {
  const seen: string[] = [];
  const host = await startTestHost((request, response) => {
    seen.push(`${request.method} ${request.headers.host}`);
    if (request.headers.host?.startsWith('www.')) return atPrimaryHost(request, response);
    response.setHeader('content-type', 'application/json').end('{"ok":true}');
  });
  const { clock, secureStorage, service } = new TestPhone().deps;
  const relay = { service: service.primary.href, relay: `http://127.0.0.1:${host.port}` };
  const hosts = new ServiceHosts(service, clock);
  const httpClient = new HostHttpClient(relay, 'Test');
  const client = new ApiClient({
    httpClient,
    hosts,
    clock,
    tokens: new TokenStore(secureStorage),
    requestTimeoutMs,
  });
  return { client, hosts, seen };
}

const drop: Answer = (request) => request.socket.destroy();
const gateway: Answer = (_, response) =>
  response.writeHead(502, { 'content-type': 'text/html' }).end('<h1>Bad Gateway</h1>');

test.each([
  ['a dropped connection', drop],
  ['a gateway page', gateway],
])('%s at the www host: reading goes on at the bare domain, writing is never repeated', async (_, answer) => {
  // A failed POST may have taken effect before its reply was lost, so the client reports the
  // failure and just moves its base address. The next POST then goes to the bare domain.
  const { client, hosts, seen } = await clientFor(answer);
  await expect(client.sendJson('POST', '/api/x')).rejects.toThrow();
  expect(seen).toEqual(['POST www.tavlo.test']);
  expect(hosts.apiBaseUri.host).toBe('tavlo.test');
  await expect(client.sendJson('POST', '/api/x')).resolves.toEqual({ ok: true });

  // A new client starts at the www host again; the first one has already moved away.
  const reader = await clientFor(answer);
  await expect(reader.client.sendJson('GET', '/api/x')).resolves.toEqual({ ok: true });
  expect(reader.seen).toEqual(['GET www.tavlo.test', 'GET tavlo.test']);
});

// In the second case the status and half a body arrive, so the time limit has to cover reading the
// body too, not just waiting for the headers.
test.each<[string, Answer]>([
  ['before its answer', () => {}],
  ['in the middle of its answer', (_, response) => response.writeHead(200).write('{"ok":')],
])('a service that stalls %s ends in a time-out', async (_, stall) => {
  const { client } = await clientFor(stall, 100);
  await expect(client.sendJson('POST', '/api/x')).rejects.toThrow('连接超时，请检查网络后重试。');
});
