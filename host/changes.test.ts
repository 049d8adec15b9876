/*
 * Checks that a change which the browser sends twice reaches the service once, and what becomes of
 * requests and replies that get lost. The tests play the browser with raw HTTP requests whose
 * `x-host-upload` id marks repeats, and break connections at chosen moments. The service holds its
 * replies until the test gives the text; that text then serves later requests too, since the
 * promise stays resolved.
 */
import { once } from 'node:events';
import http from 'node:http';
import { text as readText } from 'node:stream/consumers';
import { expect, test, vi } from 'vitest';
import { startTestHost } from './test-host.ts';

/** A host in front of a service that counts what it is sent, and answers when `answer` is called. */
async function startCounting() {
  const arrived: string[] = [];
  let answer = (_text: string) => {};
  const answering = new Promise<string>((resolve) => {
    answer = resolve;
  });
  let isStopped = false;
  const host = await startTestHost(async (request, response) => {
    response.on('close', () => {
      // True means that the connection closed before the reply was complete: the host has dropped
      // its request while the service was at work.
      isStopped = !response.writableFinished;
    });
    const body = await readText(request).catch(() => undefined);
    if (body === undefined) return;
    arrived.push(`${request.method} ${body}`);
    response.writeHead(201, { 'x-note': 'first' }).end(await answering);
  });
  /** As a browser does it: a repeated request has the same headers. */
  const send = (method: string, body = '', id = '1') => {
    const path = '/client/relay/www.tavlo.test/save';
    const headers = { 'x-host-upload': id, 'content-length': body.length };
    const request = http.request({ port: host.port, path, method, headers });
    request.on('error', () => {});
    return request;
  };
  const replyTo = async (request: http.ClientRequest) => {
    const [reply] = await once(request, 'response');
    const { 'x-note': note, 'x-host-fault': fault } = reply.headers;
    return fault ?? `${reply.statusCode} ${note} ${await readText(reply)}`;
  };
  return { arrived, answer: (text: string) => answer(text), isStopped: () => isStopped, send, replyTo };
}

test.each([
  ['POST', 'an order'],
  ['DELETE', ''],
])('a %s that the browser repeats is done once, and gets the reply of the first', async (method, body) => {
  const { arrived, answer, send, replyTo } = await startCounting();
  const first = send(method, body);
  first.end(body);
  await vi.waitFor(() => expect(arrived).toHaveLength(1));
  // The connection closes while the service is at work.
  first.destroy();
  const second = replyTo(send(method, body).end(body));
  // Longer than the 1000 ms after which the host gives up on a browser that has gone, so this also
  // shows that the second request keeps the first alive.
  setTimeout(() => answer('saved'), 1500);
  expect(await second).toBe('201 first saved');
  // A gateway may have taken the reply, and lost it.
  expect(await replyTo(send(method, body).end(body))).toBe('201 first saved');
  expect(arrived).toEqual([`${method} ${body}`]);
  await replyTo(send(method, body, '2').end(body));
  expect(arrived).toHaveLength(2);
});

test('what the user gives up ends at the service; of what came half, the repeated whole counts', async () => {
  const { arrived, answer, isStopped, send, replyTo } = await startCounting();
  const given = send('POST', 'photo');
  given.end('photo');
  await vi.waitFor(() => expect(arrived).toHaveLength(1));
  given.destroy();
  // The host waits 1000 ms for a repeat before it ends the request. `waitFor` gives up after the
  // same time by default, hence the higher limit.
  await vi.waitFor(() => expect(isStopped()).toBe(true), 5000);

  const half = send('POST', 'photo', '2');
  half.write('ph');
  // Time for two of the five bytes to reach the host, so that the break comes in mid-request.
  await new Promise((resolve) => setTimeout(resolve, 100));
  half.destroy();
  // The host forgets a half request once it sees the break. A repeat that came sooner would be
  // joined to the half one.
  await new Promise((resolve) => setTimeout(resolve, 30));
  answer('stored');
  expect(await replyTo(send('POST', 'photo', '2').end('photo'))).toBe('201 first stored');
  expect(arrived).toEqual(['POST photo', 'POST photo']);
});

test('a repeated request is answered once it has come whole', async () => {
  const { answer, send, replyTo } = await startCounting();
  answer('stored');
  await replyTo(send('POST', 'photo').end('photo'));
  const again = send('POST', 'photo');
  const onReply = vi.fn();
  again.on('response', onReply).write('ph');
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(onReply).not.toHaveBeenCalled();
  expect(await replyTo(again.end('oto'))).toBe('201 first stored');
});

// The first size exceeds 262,144 bytes, the limit for one reply. In the second case each reply
// fits, but 268 of them fill the 67,108,864 bytes for all together, so the last of 301 isn't kept.
test.each([
  ['that is too large to be kept', 300_000, 0],
  ['that comes when many are kept already', 250_000, 300],
])('a reply %s counts as lost', async (_, size, others) => {
  const { arrived, answer, send, replyTo } = await startCounting();
  answer('x'.repeat(size));
  for (let other = 0; other < others; other++) await replyTo(send('POST', '', `other ${other}`).end());
  expect(await replyTo(send('POST').end())).toHaveLength(size + 10);
  // The repeat gets a fault, not a second run: the service's count below doesn't grow.
  expect(await replyTo(send('POST').end())).toBe('socket');
  expect(arrived).toHaveLength(others + 1);
});
