/*
 * Checks that the service answers with success only for what is on the disk, and that what could
 * not be written is refused and leaves no trace. The promise functions of node:fs are wrapped:
 * they count writings, note what was flushed, and fail when the shared `disk` object says so. The
 * tests turn these switches, send requests, and compare the answers with the data folder, which
 * they read through the synchronous functions, as those stay real. A restart is a close with
 * `keepData` and a new start on the same folder.
 */
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import type * as promises from 'node:fs/promises';
import http from 'node:http';
import { basename, join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { Store } from './core/store.ts';
import { startService } from './test-service.ts';
import { formWith, takePhoto } from './uploads/test-uploads.ts';

/**
 * vi.mock is moved above the imports, so what its factory uses has to be hoisted too; an ordinary
 * constant would not be set yet.
 */
const disk = vi.hoisted(() => ({
  isFull: false,
  writings: 0,
  /** The names of files and folders that were flushed to the disk, in this order. */
  flushed: [] as string[],
  /** The name of one that can't be flushed, and the error code. */
  refused: ['', ''],
}));
vi.mock('node:fs/promises', async (original) => {
  const real = await original<typeof promises>();
  const writeFile = async (...given: Parameters<typeof real.writeFile>) => {
    // Counted before the refusal, so failed attempts are counted as well.
    disk.writings++;
    if (disk.isFull) throw Object.assign(new Error('No space left on device'), { code: 'ENOSPC' });
    await real.writeFile(...given);
    // Noted only after the real writing has ended, so the list shows the order in which things
    // were done.
    if ((given[2] as { flush?: boolean } | undefined)?.flush) disk.flushed.push(basename(String(given[0])));
  };
  const open = async (...given: Parameters<typeof real.open>) => {
    const file = await real.open(...given);
    const name = basename(String(given[0]));
    // Takes the place of the real flush, which isn't called: the name is noted instead. So the
    // order can be tested even on systems that refuse to flush a folder.
    const sync = async () => {
      const [refused, code] = disk.refused;
      if (name === refused) throw Object.assign(new Error('It cannot be flushed'), { code });
      disk.flushed.push(name);
    };
    return Object.assign(file, { sync });
  };
  return { ...real, writeFile, open };
});

let service: Awaited<ReturnType<typeof startService>>;
let token: string;
beforeEach(async () => {
  // Changes the object in place, since the wrapped functions hold on to this one.
  Object.assign(disk, { isFull: false, writings: 0, flushed: [], refused: ['', ''] });
  service = await startService();
  token = (await service.signIn()).access_token;
});
afterEach(() => service.close());

/**
 * The name serves as the idempotency key too: a second call with the same name is the same request
 * sent again, not another order.
 */
const addOrder = (client_cn: string) =>
  service.call('POST', '/api/bookings/orders', {
    token,
    body: { client_cn },
    headers: { 'x-tavlo-idempotency-key': client_cn },
  });
/**
 * Searches for "guest", the word that the names in these tests begin with. The newest comes first.
 */
const clients = async () =>
  (await service.call('GET', '/api/bookings/clients?q=guest', { token })).json.clients as string[];

test('requests at the same time share a writing, and what was answered stands in the file', async () => {
  // Starting and signing in may have written already.
  disk.writings = 0;
  const names = Array.from({ length: 60 }, (_, index) => `guest ${index}`);
  await Promise.all(
    names.map(async (name) => {
      expect((await addOrder(name)).status).toBe(200);
      // Read as soon as this one answer is there, without waiting for the others. The quotes keep
      // "guest 1" from being found in "guest 10".
      expect(readFileSync(join(service.dataFolder, 'service.json'), 'utf8')).toContain(`"${name}"`);
    }),
  );
  // 60 orders in fewer than 30 writings: on average more than two share one.
  expect(disk.writings).toBeLessThan(30);
});

test('what a full disk did not take is told, is nowhere, and can be sent again', async () => {
  const { booking } = (await addOrder('guest a')).json as { booking: { booking_id: number } };
  // The folder for uploads under way may come and go, so it is left out of the comparison.
  const files = () =>
    readdirSync(service.dataFolder, { recursive: true }).filter((name) => name !== 'incoming');
  const before = files();
  disk.isFull = true;
  const images = `/api/bookings/orders/${booking.booking_id}/images`;
  const photo = formWith('image', await takePhoto());
  // Two orders that share a failed writing, one of them sent again, a photo, and a deletion: each
  // way of changing data has to tell of the failure.
  const lost = [
    ...(await Promise.all([addOrder('guest b'), addOrder('guest c')])),
    await addOrder('guest b'),
    await service.call('POST', images, { token, body: photo }),
    await service.call('DELETE', `/api/bookings/orders/${booking.booking_id}`, { token }),
  ];
  for (const { status, json } of lost) {
    expect([status, json]).toEqual([503, expect.objectContaining({ ok: false, code: 'not_saved' })]);
  }
  // Asked of the running service: the new orders are gone from its memory too, and the deleted one
  // is back.
  expect(await clients()).toEqual(['guest a']);
  expect(files()).toEqual(before);

  disk.isFull = false;
  // The key is the one that failed twice. Had the failure been kept as the answer to it, this
  // would be 503 again.
  expect((await addOrder('guest b')).status).toBe(200);
  await service.close({ keepData: true });
  // Reads everything from the file, so the order is on the disk and not just in memory.
  service = await startService({ dataFolder: service.dataFolder });
  expect(await clients()).toEqual(['guest b', 'guest a']);
});

test('a photo that the full disk does not take leaves a line in the log, as an order does', async () => {
  const { booking } = (await addOrder('guest a')).json as { booking: { booking_id: number } };
  const photo = formWith('image', await takePhoto());
  const path = `/api/bookings/orders/${booking.booking_id}/images`;
  const full = Object.assign(new Error('No space left on device'), { code: 'ENOSPC' });
  // Fails the keeping of the photo itself, before any data are to be written; the order below
  // fails at the data file.
  vi.spyOn(Store.prototype, 'keepFile').mockImplementationOnce(() => {
    throw full;
  });
  onTestFinished(() => void vi.restoreAllMocks());
  expect((await service.call('POST', path, { token, body: photo })).json.code).toBe('not_saved');
  disk.isFull = true;
  expect((await addOrder('guest b')).json.code).toBe('not_saved');
  // One line for each of the two failures.
  expect(service.messages.filter((line) => line.includes('No space left'))).toHaveLength(2);
});

test('an answer waits for the disk: the photo first, then the data that name it', async () => {
  const { booking } = (await addOrder('guest a')).json as { booking: { booking_id: number } };
  const photo = formWith('image', await takePhoto());
  const path = `/api/bookings/orders/${booking.booking_id}`;
  const addPhoto = async () => {
    disk.flushed = [];
    // The same photo is sent several times, and each has to count as a new request.
    const headers = { 'x-tavlo-idempotency-key': randomUUID() };
    return (await service.call('POST', `${path}/images`, { token, body: photo, headers })).status;
  };
  const folder = basename(service.dataFolder);
  expect(await addPhoto()).toBe(200);
  // The photo and its folder come before the data, so that a power cut can't leave data that name
  // a missing photo. The data are written under a new name; flushing the folder last makes the
  // change of names last.
  expect(disk.flushed).toEqual([expect.stringMatching(/\.jpg$/), 'files', 'service.json.new', folder]);

  // Two failures that don't matter: on some systems no folder can be flushed, and the data file is complete
  // before its folder is flushed.
  for (const refused of [
    ['files', 'EPERM'],
    [folder, 'EIO'],
  ]) {
    disk.refused = refused;
    // The case is compared along with the status, so that a failure shows which one it was.
    expect([refused, await addPhoto()]).toEqual([refused, 200]);
  }
  // The same folder as in the first case, but EIO is a real fault of the disk and not a system
  // that can't do it, so the photo is refused.
  disk.refused = ['files', 'EIO'];
  expect(await addPhoto()).toBe(503);
  disk.refused = ['', ''];
  const { json } = await service.call('GET', path, { token });
  // The first photo and the two with harmless failures. The refused one is neither in the data nor
  // among the files.
  expect((json.booking as { images: unknown[] }).images).toHaveLength(3);
  expect(readdirSync(join(service.dataFolder, 'files'))).toHaveLength(3);
});

test('a file that no data name goes at the next start, unless other data lie there or none', async () => {
  const { booking } = (await addOrder('guest a')).json as { booking: { booking_id: number } };
  const body = formWith('image', await takePhoto());
  await service.call('POST', `/api/bookings/orders/${booking.booking_id}/images`, { token, body });
  const files = join(service.dataFolder, 'files');
  const [photo = ''] = readdirSync(files);
  // Has the form of a photo's name, but no data know it.
  const left = photo.replace(/^.{8}/, '00000000');
  const restart = async () => {
    await service.close({ keepData: true });
    // Written while the service is stopped, because the start is what clears up.
    writeFileSync(join(files, left), 'left behind');
    service = await startService({ dataFolder: service.dataFolder });
    return readdirSync(files).sort();
  };
  expect(await restart()).toEqual([photo]);
  const data = join(service.dataFolder, 'service.json');
  const copy = join(service.dataFolder, 'service copy.json');
  writeFileSync(copy, 'of another day');
  // Another file beside the data might be a copy that names the photo, so nothing is removed.
  expect(await restart()).toEqual([left, photo].sort());
  rmSync(copy);
  // Without the data file no photo is named by anything, and clearing up would take them all. So
  // both files stay, whether the data lie there as damaged or under another name.
  for (const aside of [`${data}.damaged-1`, join(service.dataFolder, 'elsewhere.json')]) {
    await service.close({ keepData: true });
    renameSync(data, aside);
    expect(await restart()).toEqual([left, photo].sort());
    // Puts the data back for the next round.
    renameSync(aside, data);
  }
});

test('a file that cannot be removed fails neither the save nor the next start', async () => {
  const { booking } = (await addOrder('guest a')).json as { booking: { booking_id: number } };
  const path = `/api/bookings/orders/${booking.booking_id}/images`;
  const { json } = await service.call('POST', path, { token, body: formWith('image', await takePhoto()) });
  const files = join(service.dataFolder, 'files');
  const photo = join(files, readdirSync(files)[0] ?? '');
  // A folder in place of the photo can't be removed as a file.
  rmSync(photo);
  mkdirSync(photo);
  const { url } = json.image as { url: string };
  // The photo is gone from the data, and that decides the answer; the file that stays behind does
  // not.
  expect((await service.call('DELETE', url, { token })).status).toBe(200);
  await service.close({ keepData: true });
  // The start finds the same folder, which nothing names any more, and must get past it as well.
  service = await startService({ dataFolder: service.dataFolder });
  expect(await clients()).toEqual(['guest a']);
});

test('files of strangers do not fill the disk, and those of users arrive whole', async () => {
  /** How much of a large file lies on the disk once nearly all of it has arrived. */
  const keptFor = async (headers: Record<string, string>) => {
    // A plain request, since the disk has to be looked at before the body has ended.
    const options = { method: 'POST', headers: { 'content-type': 'image/jpeg', ...headers } };
    const request = http.request(`${service.base}/api/upload-drafts`, options);
    // Listens before anything is sent, because the answer to a stranger may come early.
    const answered = once(request, 'response');
    // No length is announced, so the service can only count what arrives. The promise waits until
    // the bytes are handed on.
    await new Promise((sent) => request.write(Buffer.alloc(80_000_000), sent));
    const incoming = join(service.dataFolder, 'incoming');
    const [folder = ''] = readdirSync(incoming);
    const { size } = statSync(join(incoming, folder, '0'));
    request.end();
    const [response] = await answered;
    // Reads the rest of the answer away, so that the connection is let go.
    response.resume();
    return { size, status: response.statusCode };
  };
  const stranger = await keptFor({});
  expect(stranger.status).toBe(401);
  // Less than half of the 80 MB sent: the service stops keeping the file of somebody without a
  // session.
  expect(stranger.size).toBeLessThan(32_000_000);
  const user = await keptFor({ authorization: `Bearer ${token}` });
  // Not the full 80 MB, since the last part may still be on its way.
  expect(user.size).toBeGreaterThan(50_000_000);
});

test('long texts of strangers do not fill the memory, and whose session has run out is told to renew it', async () => {
  const send = (given?: string) =>
    service.call('POST', '/api/bookings/orders', { token: given, body: { note: 'a'.repeat(2_000_000) } });
  // Without a session the size alone decides, before anybody looks at the note.
  expect((await send()).status).toBe(413);
  // With one, the same text is read and the user learns which field is too long.
  expect((await send(token)).json.message).toBe('备注最多 1000 个字。');
  service.pass(61);
  // The session is known but over. A 413 would hide that signing in anew helps, so the code names
  // the session.
  expect((await send(token)).json.code).toBe('app_token_expired');
});
