/*
 * Sends small films made by ffmpeg through the service's routes, and checks the replies as well as
 * the files that remain under `incoming`. `openVideos` opens the service and adds helpers to send,
 * analyse and list. Tests that need ffmpeg are skipped where it is missing; the last one calls
 * `distinctSamples` directly and needs no film.
 */
import { execFileSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterEach, expect, test, vi } from 'vitest';
import type { Json } from '../../core/area.ts';
import { formWith, openUploads } from '../test-uploads.ts';
import { distinctSamples } from './distinct-samples.ts';
import { hasFfmpeg } from './ffmpeg.ts';
import { makeFilm } from './test-film.ts';

// Also runs after a failed test, so fake timers can't leak into the next one.
afterEach(() => void vi.useRealTimers());

async function openVideos() {
  const tavlo = await openUploads();
  const send = async (film: Uint8Array, who: 'demo' | 'other' = 'demo') =>
    (await tavlo.call(who, 'POST', '/api/video/upload', formWith('video', film, 'a.mp4'))).json;
  const analyse = (upload_token: unknown, who: 'demo' | 'other' = 'demo') =>
    tavlo.call(who, 'POST', '/api/video/analyze', { upload_token });
  /** All files of films on the service's disk. */
  const left = () =>
    readdirSync(join(tavlo.service.dataFolder, 'incoming'), { recursive: true, encoding: 'utf8' });
  return { ...tavlo, send, analyse, left };
}

test.skipIf(!hasFfmpeg)(
  'each picture of a film comes once, for its owner alone, and goes with the film',
  async () => {
    const { analyse, call, left, send, service } = await openVideos();
    const { upload_token: upload } = await send(makeFilm(['black', 'white', 'black', 'green', '#fa0000']));
    expect((await analyse(upload, 'other')).status).toBe(404);
    const { json } = await analyse(upload);
    const items = json.items as { url: string; time: number }[];
    // A scene lasts 1.2 seconds, the default of `makeFilm`, so the division gives the scene's
    // index: 1.5 seconds is scene 1. Scene 2 is absent because it is black like scene 0.
    expect(items.map(({ time }) => Math.floor(time / 1.2))).toEqual([0, 1, 3, 4]);
    // After a lost reply the client asks again.
    expect((await analyse(upload)).json).toEqual(json);

    const path = join(service.dataFolder, 'incoming', left().find((name) => name.endsWith('2.jpg'))!);
    const { data, info } = await sharp(path).raw().toBuffer({ resolveWithObject: true });
    // The first raw byte is the red level of the top left pixel in the white scene. JPEG loses a
    // little, so the test asks for more than 240, not for 255. The size is that of the film, not
    // of the tiny samples.
    expect([info.width, info.height, data[0]! > 240]).toEqual([320, 240, true]);
    expect((await call('demo', 'GET', items[1]!.url)).headers.get('content-type')).toBe('image/jpeg');
    expect((await call('other', 'GET', items[1]!.url)).status).toBe(404);

    expect((await call('demo', 'DELETE', `/api/video/analysis/${json.token}`)).status).toBe(200);
    // The recursive listing counts the film's folder and the film itself; the four frames are
    // gone.
    expect(left()).toHaveLength(2);
    expect((await call('demo', 'GET', items[1]!.url)).status).toBe(404);
    await call('demo', 'DELETE', `/api/video/upload/${upload}`);
    expect(left()).toEqual([]);
    expect((await call('demo', 'DELETE', `/api/video/upload/${upload}`)).status).toBe(404);
    await service.close();
  },
);

// The order matters: without ffmpeg the left side decides, and `execFileSync`, which would throw,
// doesn't run.
test.skipIf(!hasFfmpeg || !execFileSync('ffmpeg', ['-v', 'quiet', '-filters']).includes(' zscale '))(
  'a film with more light than a screen gives frames that are not grey',
  async () => {
    const { analyse, left, send, service } = await openVideos();
    // On the HDR scale half of the maximum is about as bright as a white page.
    const { upload_token } = await send(makeFilm(['#808080'], { isBright: true }));
    await analyse(upload_token);
    const path = join(service.dataFolder, 'incoming', left().find((name) => name.endsWith('1.jpg'))!);
    // The colour's own level is 128 of 255, so a result above 200 shows that the light was
    // converted.
    expect((await sharp(path).raw().toBuffer())[0]).toBeGreaterThan(200);
    await service.close();
  },
);

test.skipIf(!hasFfmpeg)(
  'a film without pictures and one that is broken are refused; what was given up leaves nothing',
  async () => {
    const { analyse, call, left, send, service } = await openVideos();
    const film = makeFilm(['red'], { seconds: 20 });
    const playlist = new TextEncoder().encode('#EXTM3U\n#EXTINF:1,\n/etc/hostname\n');
    // Three ways to fail: only sound, so `0:V:0` finds no stream; a film cut off after 3000 bytes;
    // and a playlist, which isn't the `mov` format that ffmpeg is told to expect.
    for (const bytes of [makeFilm([], { isBlind: true }), film.subarray(0, 3000), playlist]) {
      const { upload_token: upload } = await send(bytes);
      const { json, status } = await analyse(upload);
      expect([status, json.code]).toEqual([422, 'video_unreadable']);
      await call('demo', 'DELETE', `/api/video/upload/${upload}`);
    }
    const { upload_token: upload } = await send(film);
    // Not awaited, so that the deletion is sent while the analysis is still pending.
    const analysing = analyse(upload);
    await call('demo', 'DELETE', `/api/video/upload/${upload}`);
    expect((await analysing).json.ok).toBe(false);
    // The deletion waits for the aborted analysis before it removes the folder, so a late frame
    // can't bring files back.
    expect(left()).toEqual([]);
    await service.close();
  },
);

test.skipIf(!hasFfmpeg)('what an app has left behind goes an hour after its last word', async () => {
  const { analyse, left, send, service } = await openVideos();
  // Must come before `send`, which starts the film's first hour. Only these two functions are
  // faked; other clocks run on.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { upload_token: upload } = await send(makeFilm(['red']));
  vi.advanceTimersByTime(50 * 60_000);
  const { items } = (await analyse(upload)).json as { items: Json[] };
  expect(items).toHaveLength(1);
  vi.advanceTimersByTime(50 * 60_000);
  // Minute 100 since the upload, but only 50 since the analysis, which started the hour anew. The
  // next step makes it 61.
  expect(left().length).toBeGreaterThan(0);
  vi.advanceTimersByTime(11 * 60_000);
  // The timer only starts the removal, which awaits the analysis before it deletes, so the files
  // go slightly later.
  await vi.waitFor(() => expect(left()).toEqual([]));
  vi.useRealTimers();
  await service.close();
});

test('of a film in which all moves only the larger steps are taken', () => {
  // A slow fade in which neighbours differ by one level. At the first threshold, 8, every ninth
  // sample would be chosen, 23 in all. The threshold grows by a quarter each round, and at about
  // 19.5 every twentieth sample is left, which makes 10.
  const samples = Array.from({ length: 200 }, (_, level) => new Uint8Array(16).fill(level));
  const chosen = distinctSamples(samples, 10);
  expect(chosen.length).toBeGreaterThan(5);
  expect(chosen.length).toBeLessThanOrEqual(10);
});
