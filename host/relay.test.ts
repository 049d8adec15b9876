/*
 * Drives the relay from end to end: each test starts a host whose service is played by a callback,
 * sends requests through the app's own client or plain HTTP, and compares what both ends see.
 * Further servers on free local ports act as media origins, silent peers or holders of a
 * certificate, and close with their test. The order of steps within a test matters, since the host
 * remembers named origins and keeps connections between requests.
 */
import { once } from 'node:events';
import http from 'node:http';
import https from 'node:https';
import net, { type AddressInfo } from 'node:net';
import { text as readText } from 'node:stream/consumers';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { HostHttpClient } from '../src/platform/host-http-client.ts';
import type { HttpRequest } from '../src/platform/http-client.ts';
import type { Host } from './start-host.ts';
import { testCertificate } from './test-certificate.ts';
import { type Answer, startTestHost } from './test-host.ts';

const service = 'https://www.tavlo.test';

function clientOf(host: Host) {
  const client = new HostHttpClient({ service, relay: `http://127.0.0.1:${host.port}` }, 'Phone/1');
  return (path: string, request: Partial<HttpRequest> = {}) =>
    client.send({ method: 'GET', headers: {}, ...request, url: new URL(path, service) });
}

/**
 * Waits for the head and then for the body, so a fault at either stage rejects the same promise.
 */
const text = async (reply: Promise<{ readBody(): Promise<Uint8Array> }>) =>
  new TextDecoder().decode(await (await reply).readBody());

/** Runs a server on a free local port until the test ends. */
async function startServer(server: net.Server): Promise<number> {
  // Port 0 lets the system choose, and the chosen port can be read only once the server is
  // listening.
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  onTestFinished(() => void server.close());
  return (server.address() as AddressInfo).port;
}

/** Names these origins in the service's start-up reply, and gives everything else to `answer`. */
const naming =
  (origins: () => readonly string[], answer: Answer): Answer =>
  (request, response) =>
    request.url?.startsWith('/api/app/v1/bootstrap')
      ? response
          .setHeader('content-type', 'application/json')
          .end(JSON.stringify({ media_origins: origins() }))
      : answer(request, response);

test('a request reaches the service as the app made it, without what a browser adds', async () => {
  const seen = vi.fn();
  const host = await startTestHost(async (request, response) => {
    // The connection header belongs to the hop between host and service, so it is left out. What
    // remains is compared exactly: one header too many that the relay lets through fails the test.
    const { host: name, connection, ...headers } = request.headers;
    seen(request.method, name, request.url, headers);
    response
      .writeHead(201, { 'x-note': 'kept', 'set-cookie': 'a=b', 'x-host-fault': 'tls' })
      .end('{"ok":true}');
  });
  // Longer than the 16 KiB that Node allows for the head of a request by default, so the servers
  // on the way need a higher limit. The escapes at the end must arrive undecoded.
  const longPath = `/api/x?q=${'y'.repeat(40_000)}&z=%E4%BD%A0`;
  const reply = await clientOf(host)(longPath, {
    method: 'POST',
    headers: { accept: 'application/json', 'user-agent': 'Phone/1 TavloApp/1', authorization: 'Bearer t' },
    body: new TextEncoder().encode('{}'),
  });
  // The relay asks for gzip or br because the accept header speaks of json; for an image it would
  // ask for "identity".
  expect(seen).toHaveBeenCalledWith('POST', 'www.tavlo.test', longPath, {
    accept: 'application/json',
    'accept-encoding': 'gzip, br',
    authorization: 'Bearer t',
    'content-length': '2',
    'user-agent': 'Phone/1 TavloApp/1',
  });
  // The service sent an x-host-fault of its own. Had that passed for a fault of the host, the
  // request would have been rejected instead of giving 201.
  expect([reply.status, reply.header('X-Note'), reply.header('set-cookie')]).toEqual([
    201,
    'kept',
    undefined,
  ]);
  expect(await text(Promise.resolve(reply))).toBe('{"ok":true}');
});

test('faults on the way arrive under their own names', async () => {
  // Accepts connections but never says a word, so the TLS handshake can't finish and the limit of
  // 300 ms runs out.
  const silent = await startServer(net.createServer());
  const untrusted = await startServer(
    (await import('node:https')).createServer(testCertificate, (_, response) => response.end()),
  );
  const origins = [
    'https://nowhere.invalid',
    `https://127.0.0.1:${silent}`,
    `https://127.0.0.1:${untrusted}`,
  ];
  const host = await startTestHost(
    naming(
      () => origins,
      (request) => request.socket.destroy(),
    ),
    { connectMs: 300 },
  );
  const send = clientOf(host);
  // The host learns the three origins from this reply as it passes through. Without it they would
  // be refused as "client", like the last address below, and no connection would be tried.
  await text(send('/api/app/v1/bootstrap'));
  const outcomes: Readonly<Record<string, string>> = {
    'https://nowhere.invalid/': 'lookup',
    [`https://127.0.0.1:${silent}/`]: 'timeout',
    [`https://127.0.0.1:${untrusted}/`]: 'tls',
    '/dropped': 'socket',
    'https://elsewhere.example/': 'client',
  };
  for (const [address, kind] of Object.entries(outcomes)) {
    await expect(send(address), address).rejects.toMatchObject({ name: 'TransportFault', kind });
  }
});

test('after a restart the host asks the service itself where pictures lie, once for all who wait', async () => {
  const media = await startServer(http.createServer((_, response) => response.end('picture')));
  const lateMedia = await startServer(http.createServer((_, response) => response.end('another')));
  const origins = [`http://127.0.0.1:${media}`];
  const [picture, late, foreign] = [
    `${origins[0]}/1`,
    `http://127.0.0.1:${lateMedia}/1`,
    'http://x.invalid/',
  ];
  let asked = 0;
  // Matches every host name, so at first all hosts of the service answer 503.
  let down = /./;
  // The origins are read anew for each start-up reply, so one that is pushed later is named from
  // then on.
  const tell = naming(
    () => origins,
    () => {},
  );
  const host = await startTestHost((request, response) => {
    if (down.test(request.headers.host!)) return response.writeHead(503).end();
    asked++;
    tell(request, response);
  });
  const send = clientOf(host);
  // The host can't find out yet whether this origin is allowed. That must not look like "client",
  // the kind for an origin that is known to be foreign.
  await expect(send(picture)).rejects.toMatchObject({ kind: 'socket' });
  // Now only www is down: the service's other host is enough.
  down = /^www/;
  // Both are sent before the host knows any origin, so the second has to share the question of the
  // first.
  expect(await Promise.all([text(send(picture)), text(send(picture))])).toEqual(['picture', 'picture']);
  for (const unnamed of [foreign, late])
    await expect(send(unnamed)).rejects.toMatchObject({ kind: 'client' });
  // Replies of 503 return before the count. The single question served the two pictures, and the
  // two refusals after them needed no other.
  expect(asked).toBe(1);
  // An origin that the service has just named to an app is known without asking again.
  origins.push(late);
  // Goes to tavlo.test, as www still answers 503.
  await text(send('https://tavlo.test/api/app/v1/bootstrap'));
  expect(await text(send(late))).toBe('another');
});

test('the log says once why the service is out of reach, and nothing of what the app gives up', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => log.mockRestore());
  const untrusted = https.createServer(testCertificate, (_, response) => response.end());
  const own = `https://localhost:${await startServer(untrusted)}`;
  const host = await startTestHost(() => {}, { service: own });
  const relay = `http://127.0.0.1:${host.port}/client/relay/${new URL(own).host}`;
  for (const path of ['/secret', '/secret', '/secret']) await fetch(relay + path);
  // Three failures give one line. The pattern allows no slash after the kind, so the path
  // "/secret" can't have slipped into the log.
  expect(log.mock.calls.flat()).toEqual([
    expect.stringMatching(/^Could not reach localhost:\d+ \(tls\): [^/]+$/),
  ]);

  log.mockClear();
  let arrived = () => {};
  // The service never answers. Each round puts its own function into `arrived`, so the abort comes
  // only after the request has got there.
  const silent = await startTestHost(() => arrived());
  const send = clientOf(silent);
  // The second request has 50 MB that the service leaves unread, more than the system's buffers
  // take, so its abort meets an upload still under way.
  for (const request of [{}, { method: 'POST', body: new Blob([new Uint8Array(50_000_000)]) }]) {
    const waiting = new Promise<void>((resolve) => {
      arrived = resolve;
    });
    const leaving = new AbortController();
    const sending = send('/waits', { ...request, signal: leaving.signal });
    await waiting;
    leaving.abort('left');
    await expect(sending).rejects.toBe('left');
  }
  // By the time this request is refused, the host has noticed both aborts.
  const stranger = http.request({ port: silent.port, path: '/client/', headers: { host: 'photos.example' } });
  const [refusal] = await once(stranger.end(), 'response');
  expect(refusal.statusCode).toBe(421);
  // The one line is about the refused name; the two aborts have left none.
  expect(log.mock.calls.flat()).toEqual([expect.stringContaining('photos.example')]);
});

test('a gateway page passes as it is; a reply that breaks off is a fault, never a short body', async () => {
  const host = await startTestHost((request, response) => {
    if (request.url === '/gateway')
      return response.writeHead(502, { 'content-type': 'text/html' }).end('<h1>');
    // "/sized" promises 100 bytes and sends 4. "/chunked" gives no length, so its end would be
    // marked by a last chunk, which never comes. Either way the loss can be noticed.
    response.writeHead(200, request.url === '/sized' ? { 'content-length': 100 } : {});
    // Destroying the socket in the callback of the write lets the head and the first bytes go out
    // before the break.
    response.write('half', () => request.socket.destroy());
  });
  const send = clientOf(host);
  const gateway = await send('/gateway');
  expect([gateway.status, gateway.header('content-type')]).toEqual([502, 'text/html']);
  // The status 200 has already been passed on when the break comes, so the fault can show only
  // while the body is read.
  for (const path of ['/sized', '/chunked']) {
    await expect(text(send(path)), path).rejects.toMatchObject({ kind: 'socket' });
  }
});

test('connections that the service closed meanwhile fail no reading, and writing is not repeated', async () => {
  const seen: string[] = [];
  const used = new WeakSet<object>();
  let isClosing = false;
  const host = await startTestHost((request, response) => {
    seen.push(request.method ?? '');
    // Acts like a service that closes a kept connection just as the next request comes in: a
    // socket that has carried a request is destroyed, a fresh one gets its answer.
    if (isClosing && used.has(request.socket)) return request.socket.destroy();
    used.add(request.socket);
    // The delay keeps three requests open side by side, so that they need three connections, which
    // then lie idle together.
    setTimeout(() => response.end('here'), 20);
  });
  const send = clientOf(host);
  const readThree = () => Promise.all(['/1', '/2', '/3'].map((path) => text(send(path))));
  await readThree();
  isClosing = true;
  // Several stale connections are waiting by now, so a reading that is tried again may meet
  // another one and must still succeed.
  expect(await readThree()).toEqual(['here', 'here', 'here']);
  for (const request of [
    { method: 'POST', body: new Uint8Array(2) },
    { method: 'POST' },
    { method: 'DELETE' },
  ]) {
    // Leaves used connections behind again, so that the writing below goes out on one that the
    // service will close.
    await readThree();
    seen.length = 0;
    await expect(send('/4', request)).rejects.toMatchObject({ kind: 'socket' });
    // One attempt and no more, even without a body: the service may have acted on the first before
    // the connection broke, and a second would do it twice.
    expect(seen).toEqual([request.method]);
  }
});

test.each([
  ['the local service', undefined],
  ['a service over https', testCertificate],
])('%s may take its time, and its answer to an upload arrives whole', async (_, certificate) => {
  const answer: Answer = async (request, response) => {
    await readText(request);
    await wait(300);
    response.write('first, ');
    await wait(300);
    response.end('then the rest');
  };
  const remote = certificate && https.createServer(certificate, (...exchange) => void answer(...exchange));
  const own = remote ? `https://localhost:${await startServer(remote)}` : service;
  // Both pauses of 300 ms in the answer exceed connectMs, which may limit the connecting but not
  // the wait for an answer. The https case also needs the certificate as its own authority.
  const changes = { connectMs: 200, ...(remote && { service: own, ca: certificate.cert }) };
  const host = await startTestHost(answer, changes);
  const client = new HostHttpClient({ service: own, relay: `http://127.0.0.1:${host.port}` }, 'Phone/1');
  const upload = { method: 'POST', headers: {}, body: new Uint8Array(5), onBytesTaken: () => {} };
  expect(await text(client.send({ ...upload, url: new URL('/upload', own) }))).toBe('first, then the rest');
  // The web pages live at the port above the app's and have to be just as patient.
  const page = await fetch(`http://127.0.0.1:${host.port + 1}/page`);
  expect(await page.text()).toBe('first, then the rest');
});

test('a strange request or answer holds up neither itself nor the next one', async () => {
  const host = await startTestHost((request, response) => {
    if (request.url === '/plain') return response.end('here');
    const head = request.url === '/upgrade' ? 'connection: upgrade\r\nupgrade: x\r\n' : '';
    // Written straight to the socket, because no final answer is to follow. "/upgrade" has the
    // headers of a real switch, "/switch" lacks them.
    request.socket.write(`HTTP/1.1 101 Switching Protocols\r\n${head}\r\n`);
  });
  const path = '/client/relay/www.tavlo.test/plain';
  // Browsers send no body with a GET request, but other programs may.
  for (const body of ['hello', 'again']) {
    // The relay doesn't pass this body on but must still read it to its end, or the leftover bytes
    // could block the next request on the connection.
    const request = http.request({ port: host.port, path, headers: { 'content-length': body.length } });
    const [reply] = await once(request.end(body), 'response');
    expect([reply.statusCode, await readText(reply)]).toEqual([200, 'here']);
  }
  const send = clientOf(host);
  for (const unasked of ['/upgrade', '/switch'])
    await expect(send(unasked), unasked).rejects.toMatchObject({ kind: 'socket' });
});

test('aborting rejects with the reason given and ends the request at the service', async () => {
  const ended = vi.fn();
  const host = await startTestHost((request, response) => {
    request.on('close', ended);
    // "/head" gets nothing at all and "/body" a head with part of its body, so the aborts fall
    // into both stages of a reading.
    if (request.url === '/body') response.write('half');
  });
  const send = clientOf(host);
  for (const path of ['/head', '/body']) {
    const controller = new AbortController();
    const reason = new Error('the user left');
    const reading = text(send(path, { signal: controller.signal }));
    setTimeout(() => controller.abort(reason), 50);
    await expect(reading).rejects.toBe(reason);
    await vi.waitFor(() => expect(ended).toHaveBeenCalled());
    // Without this the close of the first round would satisfy the check in the second.
    ended.mockClear();
  }
});

test('redirects are followed five times, to allowed origins only, and leave the tokens behind', async () => {
  const tokens = vi.fn();
  const media = await startServer(
    http.createServer((request, response) => {
      tokens(request.headers.authorization, request.headers['x-tavlo-appeal-token'], request.headers.accept);
      response.end('from the other origin');
    }),
  );
  // An answer to an upload request that names another origin, which the host allows from then on.
  const ticket = { ok: true, token: 't', upload: { url: `http://127.0.0.1:${media}/put` } };
  const host = await startTestHost((request, response) => {
    // Other paths give NaN, which is not above 0, so they fall through to the cases below, as
    // "/steps/0" does.
    const steps = Number(/^\/steps\/(\d+)/.exec(request.url ?? '')?.[1]);
    if (request.url === '/ticket') {
      return response.setHeader('content-type', 'application/json').end(JSON.stringify(ticket));
    }
    if (steps > 0) return response.writeHead(302, { location: `/steps/${steps - 1}` }).end();
    if (request.url === '/away') return response.writeHead(307, { location: ticket.upload.url }).end();
    if (request.url === '/foreign') return response.writeHead(302, { location: 'http://127.0.0.1:9/' }).end();
    response.end('arrived');
  });
  const send = clientOf(host);
  // "/steps/5" takes five redirects, the most that are followed; "/steps/6" would need a sixth.
  expect(await text(send('/steps/5'))).toBe('arrived');
  await expect(send('/steps/6')).rejects.toMatchObject({ kind: 'client' });
  // The relay sends such a status as 200 with the real one in a header, since the browser would
  // follow the redirect by itself. The app still sees 302.
  expect((await send('/steps/1', { followsRedirects: false })).status).toBe(302);
  // A body is never sent twice, so the app sees the redirect itself.
  expect((await send('/away', { method: 'POST', body: new Uint8Array(3) })).status).toBe(307);

  // The same path fails here and succeeds below: only the ticket read in between names the media
  // origin.
  await expect(send('/away')).rejects.toMatchObject({ kind: 'client' });
  await text(send('/ticket', { method: 'POST' }));
  const headers = { accept: 'image/*', authorization: 'Bearer t', 'x-tavlo-appeal-token': 'a' };
  expect(await text(send('/away', { headers }))).toBe('from the other origin');
  // Both tokens are dropped on the way to another origin, while harmless headers such as accept
  // stay.
  expect(tokens).toHaveBeenCalledWith(undefined, undefined, 'image/*');
  await expect(send('/foreign')).rejects.toMatchObject({ kind: 'client' });
});

test('an upload counts what the service has taken, and its abort ends it there', async () => {
  // The system's own buffers take up to some 40 MB.
  const total = 120 * 1024 * 1024;
  let readOn = () => {};
  let isGone = () => false;
  const host = await startTestHost((request, response) => {
    // The service reads nothing here, so it doesn't see the connection end: only a failing write shows that.
    isGone = () => !response.write(' ') && request.socket.destroyed;
    readOn = () => {
      let length = 0;
      request.on('data', (chunk: Buffer) => {
        length += chunk.length;
      });
      request.on('end', () => response.end(String(length)));
    };
  });
  const send = clientOf(host);
  for (const outcome of ['arrives', 'is given up']) {
    const controller = new AbortController();
    const counts: number[] = [];
    const onBytesTaken = (taken: number) => counts.push(taken);
    const body = new Blob([new Uint8Array(total)]);
    const sending = text(send('/upload', { method: 'POST', body, signal: controller.signal, onBytesTaken }));
    // The rejection may come before the test awaits it, and would then count as unhandled. The
    // later checks still see it.
    sending.catch(() => {});
    // The service reads nothing: only what the system buffers goes out, and then the count stands still.
    let last = -1;
    // Passes once two looks, 300 ms apart, find the same count above 0. The first look can't pass:
    // it compares with -1.
    await vi.waitFor(
      () => {
        const before = last;
        last = counts.at(-1) ?? -1;
        expect(last).toBeGreaterThan(0);
        expect(last).toBe(before);
      },
      { interval: 300 },
    );
    // A count that ran ahead of the service would get past this mark of 60 MiB.
    expect(last).toBeLessThan(total / 2);
    // Meanwhile other requests of the page pass.
    expect((await fetch(`http://127.0.0.1:${host.port}/client/`)).status).toBe(200);
    if (outcome === 'arrives') {
      readOn();
      expect(await sending).toBe(String(total));
      // The count may stand still but never goes back.
      expect(counts).toEqual(counts.toSorted((a, b) => a - b));
    } else {
      // Looked at before the abort too, so that the change afterwards is due to the abort.
      expect(isGone()).toBe(false);
      controller.abort(outcome);
      await expect(sending).rejects.toBe(outcome);
      // Each try writes one more space, since it takes a while until the break reaches the
      // service.
      await vi.waitFor(() => expect(isGone()).toBe(true));
    }
  }
});
