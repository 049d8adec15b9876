/*
 * Sends real HTTP requests to a small local server that hands each one to readBody. The reply
 * tells only 200 or 400, so the promise of each read is kept in the order of arrival, and the
 * tests look there for the body, the files or the exact error. Where fetch would send too tidy a
 * request, the multipart text is written by hand or the request is left without an end.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import http, { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { UploadedFile } from './area.ts';
import { readBody } from './read-call.ts';

let folder: string;
let server: Server;
let url: string;
/** The result of reading the body of each request. */
let outcomes: Promise<Awaited<ReturnType<typeof readBody>>>[];

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'tavlo-bodies-'));
  outcomes = [];
  server = createServer((request, response) => {
    const read = readBody(request, join(folder, 'incoming'));
    outcomes.push(read);
    // Handling both results keeps a refused read from being an unhandled rejection. Even a 413 is
    // answered with 400 here.
    read.then(
      () => response.end(),
      () => response.writeHead(400).end(),
    );
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});

afterEach(async () => {
  // Connections that are kept alive or unfinished would hold up `close`.
  server.closeAllConnections();
  await new Promise((resolve) => server.close(resolve));
  rmSync(folder, { recursive: true, force: true });
});

const send = (body: BodyInit, type?: string) =>
  fetch(url, { method: 'POST', body, ...(type && { headers: { 'content-type': type } }) });
const contentOf = (file: UploadedFile | undefined) => readFileSync(file?.path ?? '', 'utf8');

test('a form arrives whole: long texts, names as people write them, files in their order', async () => {
  const form = new FormData();
  // 2,100,000 bytes in UTF-8: over the megabyte at which Busboy cuts a field by default, but under
  // our 10 MB.
  const long = '长'.repeat(700_000);
  form.append('说明', long);
  // The quotation marks travel as %22, but the lone % stays as it is: decoding the whole name
  // would throw.
  form.append('image', new Blob(['a'.repeat(3_000_000)], { type: 'video/mp4' }), '返图 "最终版" 100%.mp4');
  form.append('image', new Blob(['b']), 'b.png');
  expect((await send(form)).status).toBe(200);
  const { body, files } = (await outcomes[0]) ?? {};
  expect(body).toEqual({ 说明: long });
  expect(files).toMatchObject([
    { field: 'image', name: '返图 "最终版" 100%.mp4', type: 'video/mp4', size: 3_000_000 },
    { field: 'image', name: 'b.png', size: 1 },
  ]);
  expect(contentOf(files?.[0])).toBe('a'.repeat(3_000_000));

  // This body is written to `incoming/0` too, over the form's first file, which therefore had to
  // be compared before.
  await send('plain bytes', 'video/mp4');
  const [file] = (await outcomes[1])?.files ?? [];
  expect(file).toMatchObject({ type: 'video/mp4', size: 11 });
  expect(contentOf(file)).toBe('plain bytes');
});

const head = '--x\r\nContent-Disposition: form-data; name="a"; filename="a"\r\n\r\n';

// The last case is valid JSON, but no object.
test.each([
  ['multipart/form-data', 'no boundary'],
  ['multipart/form-data; boundary=x', `${head}no end`],
  ['multipart/form-data; boundary=x', 'no form'],
  ['application/json', '{"half": '],
  ['application/json', '[]'],
])('%s refuses %j and goes on', async (type, text) => {
  expect((await send(text, type)).status).toBe(400);
  await expect(outcomes[0]).rejects.toThrow('请求格式不正确。');
  // The server must still take a request after the refused one.
  expect((await send('{}', 'application/json')).status).toBe(200);
});

const field = (name: string, bytes: number) =>
  `--x\r\nContent-Disposition: form-data; name="${name}"\r\n\r\n${'a'.repeat(bytes)}\r\n`;

// The limit is 10,485,760 bytes. Each form field stays below it, and only their sum of 12,000,000
// is too much. The closing "--x" is needed for the second field to count as complete.
test.each([
  ['application/json', ['{"a": "', 'a'.repeat(11_000_000)]],
  ['application/x-www-form-urlencoded', ['a=', 'a'.repeat(11_000_000)]],
  ['multipart/form-data; boundary=x', [field('a', 6_000_000), field('b', 6_000_000), '--x']],
])('%s is refused once it is too large, however long it would go on', async (type, parts) => {
  // A body that is sent in chunks has no `content-length`.
  const request = http.request(url, { method: 'POST', headers: { 'content-type': type } });
  request.on('error', () => {});
  const answered = new Promise<number | undefined>((done) =>
    request.on('response', ({ statusCode }) => done(statusCode)),
  );
  // `end` is never called: the refusal has to come while the body is still open.
  for (const part of parts) request.write(part);
  expect(await answered).toBe(400);
  await expect(outcomes[0]).rejects.toMatchObject({ status: 413 });
  request.destroy();
});

test('a form with more files than can be kept is refused whole', async () => {
  // One more line break makes the content empty, so that the next boundary can follow directly.
  const empty = head.replace('\r\n\r\n', '\r\n\r\n\r\n');
  const sendFiles = (count: number) => send(`${empty.repeat(count)}--x--`, 'multipart/form-data; boundary=x');
  expect((await sendFiles(1000)).status).toBe(200);
  expect((await outcomes[0])?.files).toHaveLength(1000);
  expect((await sendFiles(100_000)).status).toBe(400);
  await expect(outcomes[1]).rejects.toMatchObject({ status: 413, code: 'too_many_files' });
});

test('a file is written down as it arrives, and nobody gets half of one', async () => {
  const headers = { 'content-type': 'multipart/form-data; boundary=x' };
  const request = http.request(url, { method: 'POST', headers }).on('error', () => {});
  request.write(`${head}${'a'.repeat(500_000)}`);
  const path = join(folder, 'incoming', '0');
  // Less than the 500,000 bytes sent, as the last ones may still wait in a buffer.
  await vi.waitFor(() => expect(existsSync(path) && statSync(path).size).toBeGreaterThan(400_000));
  request.destroy();
  await expect(outcomes[0]).rejects.toThrow('请求没有传完，请重试。');
});

test('a full disk is no fault of the sender, and ends no request in the middle', async () => {
  // `mkdir` fails on this, before any byte is written. The form is still read to its end, and the
  // disk's own error comes through instead of a refusal.
  writeFileSync(join(folder, 'incoming'), 'a file where the folder should be');
  const form = new FormData();
  form.append('image', new Blob(['a'.repeat(3_000_000)]), 'a.png');
  await send(form);
  await expect(outcomes[0]).rejects.toThrow(/EEXIST|ENOTDIR/);
});

/**
 * A Linux device on which every write fails with ENOSPC. The first file of a request is named "0",
 * so the link leads its bytes there, and the failure comes in the middle of writing.
 */
const fullDisk = '/dev/full';
test.skipIf(!existsSync(fullDisk))(
  'a disk that fills while a file arrives ends the request too',
  async () => {
    mkdirSync(join(folder, 'incoming'));
    symlinkSync(fullDisk, join(folder, 'incoming', '0'));
    const form = new FormData();
    form.append('image', new Blob(['a'.repeat(3_000_000)]), 'a.png');
    await send(form);
    await expect(outcomes[0]).rejects.toMatchObject({ code: 'ENOSPC' });
  },
);
