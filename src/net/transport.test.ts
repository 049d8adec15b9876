/*
 * Checks how requests and uploads fare when a host fails, stays silent or answers oddly. A test
 * gives `testClient` a function that plays the network, then looks at the returned promise, at
 * `phone.requests` and at the state of `hosts`. Time has two sources, the phone's clock and the
 * fake timers of Vitest, which the tests move together or apart.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { deferred, type TestAnswer, type TestPhone } from '../platform/test-dependencies.ts';
import { uploadMultipart } from './multipart-upload.ts';
import { testClient } from './test-client.ts';

afterEach(() => void vi.useRealTimers());

/** Lets time pass for clocks and timers alike. */
async function pass(phone: TestPhone, seconds: number): Promise<void> {
  // Steps of one second keep the clock at most a second ahead of a timer that fires, which
  // `startTimeLimit` still takes as punctual. A single jump of 50 seconds could make timers look
  // late and add the two seconds of grace.
  for (let second = 0; second < seconds; second++) {
    phone.advance(1000);
    await vi.advanceTimersByTimeAsync(1000);
  }
}

const gateway: TestAnswer = { status: 502, text: '<h1>Bad Gateway</h1>' };
const hostsOf = (requests: readonly { url: URL }[]) => requests.map((request) => request.url.host);

// A repeat needs a method that may run twice, or a fault that proves the request never arrived. So
// a POST that timed out opens the window but is not sent again, while one with a TLS or lookup
// fault is. Status 529 lies within the gateway range of 520 to 530, and 531 just outside. A 502
// with JSON counts as the service's own answer.
test.each([
  ['GET', { fault: 'socket' }, true, true],
  ['GET', gateway, true, true],
  ['GET', { status: 529, text: 'down' }, true, true],
  ['GET', { status: 531, text: 'down' }, false, false],
  ['GET', { status: 502, json: { ok: false } }, false, false],
  ['POST', { fault: 'timeout' }, false, true],
  ['POST', { fault: 'tls' }, true, true],
  ['POST', { fault: 'lookup' }, true, true],
  ['POST', gateway, false, true],
] as [string, TestAnswer, boolean, boolean][])(
  '%s answered by %j: repeated on the bare domain %j, window open %j',
  async (method, answer, isRepeated, opens) => {
    const { phone, client, hosts } = await testClient((request) =>
      request.url.host.startsWith('www.') ? answer : { json: { ok: true } },
    );
    await client.requestJson(method, '/api/x').catch(() => {});
    expect(hostsOf(phone.requests)).toEqual(['www.tavlo.test', ...(isRepeated ? ['tavlo.test'] : [])]);
    expect(hosts.isFallbackActive).toBe(opens);
    expect(hosts.apiBaseUri.host).toBe(opens ? 'tavlo.test' : 'www.tavlo.test');
    phone.advance(600_000);
    expect(hosts.apiBaseUri.host).toBe('www.tavlo.test');
  },
);

test('a reply that never comes ends in a time-out, what the caller cancels is no fault', async () => {
  vi.useFakeTimers();
  const { client, hosts } = await testClient(() => new Promise(() => {}));
  const waiting = client.requestJson('POST', '/api/x').catch((error: unknown) => error);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(await waiting).toMatchObject({ status: 0, message: '连接超时，请检查网络后重试。' });

  const other = await testClient(() => new Promise(() => {}));
  const cancel = new AbortController();
  const cancelled = other.client
    .requestJson('GET', '/api/x', { signal: cancel.signal })
    .catch((e: unknown) => e);
  await vi.advanceTimersByTimeAsync(10);
  // The reason reaches the caller unchanged: it is no `TransportFault`, so the transport neither
  // translates it nor opens the window.
  cancel.abort('left');
  expect(await cancelled).toBe('left');
  expect(other.hosts.isFallbackActive).toBe(false);
  expect(hosts.isFallbackActive).toBe(true);
});

test.each([
  ['came meanwhile', true],
  ['never comes', false],
])('an app that the phone had frozen does not take an answer for lost: it %s', async (_, comes) => {
  vi.useFakeTimers();
  const answer = deferred<TestAnswer>();
  const { phone, client } = await testClient(() => answer.promise);
  const waiting = client.requestJson('POST', '/api/x').catch((error: unknown) => error);
  await vi.advanceTimersByTimeAsync(10_000);
  // The clock jumps 90 seconds while the timers stand still, as after a freeze. The limit fires at
  // 20 seconds of timer time at the latest, when the clock is at least 70 seconds past its end, so
  // two more seconds are granted for the answer.
  phone.advance(90_000);
  await vi.advanceTimersByTimeAsync(10_000);
  if (comes) answer.resolve({ json: { ok: true } });
  await vi.advanceTimersByTimeAsync(2000);
  expect(await waiting).toMatchObject(comes ? { ok: true } : { message: '连接超时，请检查网络后重试。' });
});

test('replies are judged by status, form and "ok"', async () => {
  let answer: TestAnswer = { json: [] };
  const { client } = await testClient(() => answer);
  const failure = (options = {}) =>
    client.requestJson('GET', '/api/x', options).catch((error: unknown) => error);
  // An array is valid JSON but not an object, so it is refused with status 502, whereas the empty
  // 204 below keeps its own status.
  expect(await failure()).toMatchObject({ status: 502, code: 'bad_response' });
  answer = { status: 204, text: '' };
  expect(await failure()).toMatchObject({ status: 204, code: 'bad_response' });
  answer = { json: { ok: false, message: '' } };
  expect(await failure()).toMatchObject({ code: 'http_200', message: '请求失败（200），请稍后重试。' });
  answer = { json: { value: 1 } };
  expect(await failure()).toMatchObject({ code: 'http_200' });
  expect(await failure({ requireOk: false })).toEqual({ value: 1 });
  // The status outweighs `ok: true`, yet code and message are still taken from the body.
  answer = { status: 404, json: { ok: true, code: 'gone', message: '没有了' } };
  expect(await failure()).toMatchObject({
    status: 404,
    code: 'gone',
    message: '没有了',
    details: { code: 'gone' },
  });
});

test('an upload that stops moving is broken off, and is not repeated on the other host', async () => {
  vi.useFakeTimers();
  const { phone, client } = await testClient((request) => {
    request.onBytesTaken?.(1000);
    return new Promise(() => {});
  });
  const seen: number[] = [];
  const upload = uploadMultipart(client, '/api/upload', {
    files: [{ fieldName: 'image', fileName: '一"张".jpg', content: new Uint8Array(100_000) }],
    fields: { note: '第一行\n第二行' },
    onProgress: (sent) => seen.push(sent),
  }).catch((error: unknown) => error);
  await pass(phone, 50);
  expect(await upload).toMatchObject({ status: 0, details: { stalled: true } });
  expect(seen).toEqual([1000]);
  expect(phone.requests).toHaveLength(1);
  const body = await new Blob([phone.requests[0]?.body ?? '']).text();
  // A line feed inside a value stays as it is, though the format's own lines end in CR LF. A bare
  // quote would end the file name early, hence %22.
  expect(body).toContain('name="note"\r\n\r\n第一行\n第二行\r\n');
  expect(body).toContain('filename="一%22张%22.jpg"');
});

// Both rows must fail between second 44 and second 49. The first shows that the limit does not
// wait for a first byte to move.
test.each([
  ['not a byte of it has moved', []],
  ['it moved and moves no longer', [1000]],
])('an upload of 4 MB is given up after 45 seconds: %s', async (_, counts) => {
  vi.useFakeTimers();
  const { phone, client } = await testClient((request) => {
    for (const count of counts) request.onBytesTaken?.(count);
    return new Promise(() => {});
  });
  const given = vi.fn();
  const files = [{ fieldName: 'image', fileName: 'a.jpg', content: new Uint8Array(4_000_000) }];
  uploadMultipart(client, '/api/upload', { files }).catch(given);
  await pass(phone, 44);
  expect(given).not.toHaveBeenCalled();
  await pass(phone, 5);
  expect(given).toHaveBeenCalledWith(expect.objectContaining({ details: { stalled: true } }));
});

test('the answer to an upload may take three minutes after the last byte, and no longer', async () => {
  vi.useFakeTimers();
  const answer = deferred<TestAnswer>();
  const { phone, client } = await testClient((request) => {
    // With the whole body reported as taken, only the answer is awaited, and the 45 seconds for
    // stalled bytes no longer apply.
    request.onBytesTaken?.((request.body as Blob).size);
    return request.url.pathname === '/api/answered' ? answer.promise : new Promise(() => {});
  });
  const [answered, lost] = ['/api/answered', '/api/lost'].map((path) =>
    uploadMultipart(client, path, { fields: { note: '一' } }).catch((error: unknown) => error),
  );
  await pass(phone, 170);
  answer.resolve({ json: { ok: true } });
  expect(await answered).toEqual({ ok: true });
  // This makes 185 seconds, just over the 180 allowed.
  await pass(phone, 15);
  expect(await lost).toMatchObject({ details: { stalled: true } });
});

test('a large file has time in proportion to its size', async () => {
  vi.useFakeTimers();
  const { phone, client } = await testClient();
  const sendFile = (arrival: Promise<Blob>) => {
    const header = (name: string) => (name === 'content-length' ? '5000000' : undefined);
    const readBody = async () => new Uint8Array();
    vi.spyOn(phone.deps.httpClient, 'send').mockResolvedValue({
      status: 200,
      header,
      readBody,
      readBlob: () => arrival,
    });
    const url = new URL('https://img.test/original.jpg');
    return client.send({ method: 'GET', url, headers: {}, fileFrom: 1_000_000 }).then(({ file }) => file);
  };
  const file = new Blob(['picture']);
  const arrival = deferred<Blob>();
  const slow = sendFile(arrival.promise);
  // The length exceeds `fileFrom`, so the body is read as a file. At 50 bytes a millisecond,
  // 5,000,000 bytes add 100 seconds to the ordinary limit, which leaves room for an arrival after
  // 110.
  await pass(phone, 110);
  arrival.resolve(file);
  expect(await slow).toBe(file);
});
