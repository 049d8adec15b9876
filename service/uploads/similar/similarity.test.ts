/*
 * Runs a whole similarity check over the service's routes: it stages and publishes pictures,
 * starts a check for several drafts, asks until it is complete and compares the matches. One scene
 * serves as original, shrunken copy and slightly shifted photo, so both a wrong match and a missed
 * one would show.
 */
import { readFileSync } from 'node:fs';
import sharp, { type Region } from 'sharp';
import { expect, test, vi } from 'vitest';
import type { Json } from '../../core/area.ts';
import { openUploads } from '../test-uploads.ts';

const scene = readFileSync(new URL('../../samples/202609180002-standard.webp', import.meta.url));

/**
 * A picture that differs from all sample works. With `part` it is like the next photo of a series, after a
 * small move of the camera.
 */
const photo = async (part?: Region) => {
  const large = await sharp(scene).flip().resize(720, 960).toBuffer();
  return (part ? sharp(large).extract(part) : sharp(large)).jpeg({ quality: 92 }).toBuffer();
};

test('a smaller copy is found among works and waiting pictures, the next photo of the series is not', async () => {
  const { call, get, publish, service, settled, stage } = await openUploads();
  const original = await photo();
  // 712 × 950 has a ratio of 0.749 against 0.75 for the original, so the proportions hardly tell
  // the two apart.
  const next = await photo({ left: 8, top: 10, width: 712, height: 950 });
  const copy = await sharp(original).resize(400).jpeg({ quality: 60 }).toBuffer();

  const first = await stage('demo', original);
  // Turned and marked on purpose: the match has to be found in spite of both.
  const { image_ids } = (await publish('demo', first.draft_id, { rotation_degrees: 90, watermark: 1 })).json;
  const workId = String((image_ids as unknown[])[0]);
  // The work can't be found before its picture is stored.
  await settled('demo', workId);
  const ids = [];
  for (const bytes of [copy, next, original]) ids.push((await stage('demo', bytes)).draft_id);
  // The same picture from another account, which must not turn up among the matches below.
  await stage('other', original);

  const { token } = (await call('demo', 'POST', '/api/upload-similarity', { draft_ids: [...ids, 'gone'] }))
    .json;
  const status = await vi.waitFor(async () => {
    const reply = await get('demo', `/api/upload-similarity/${token}`);
    expect(reply.state).toBe('complete');
    return reply;
  });
  // Three drafts and the unknown id make four; the unknown one counts as missing, not as failed.
  expect(status).toMatchObject({ done: 4, total: 4, failed: 0, missing: 1 });
  const matchesOf = (id: unknown) => {
    const results = status.results as Json[];
    return (results.find((one) => one.draft_id === id)?.matches ?? []) as Json[];
  };
  // A match in the library has no `draft_id`, hence `undefined`.
  expect(matchesOf(ids[0]).map(({ kind, draft_id }) => [kind, draft_id])).toEqual([
    ['library', undefined],
    ['draft', ids[2]],
  ]);
  expect(matchesOf(ids[1])).toEqual([]);
  expect(matchesOf(ids[2]).map(({ draft_id }) => draft_id)).toEqual([undefined, ids[0]]);
  expect((await call('demo', 'GET', String(matchesOf(ids[0])[0]!.url))).status).toBe(200);
  expect((await call('other', 'GET', `/api/upload-similarity/${token}`)).status).toBe(404);
  await service.close();
});
