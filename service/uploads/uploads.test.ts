/*
 * Drives a real service through the life of an upload: staging, choosing, publishing, storing,
 * restarting and deleting. The tests check the answers of the routes, the pixels of the pictures
 * that are served, and the files left in the data folder. Each test gets a new service in `tavlo`;
 * a test that restarts it must put the new one in the same variable, because the closing step
 * reads it from there.
 */
import { readdirSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { crc32 } from 'node:zlib';
import sharp from 'sharp';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { Json } from '../core/area.ts';
import { Store } from '../core/store.ts';
import { idsOf, type ListedWork } from '../works/test-works.ts';
import { formWith, openUploads, takePhoto } from './test-uploads.ts';

let tavlo: Awaited<ReturnType<typeof openUploads>>;
beforeEach(async () => {
  tavlo = await openUploads();
});
afterEach(() => tavlo.service.close());

const drafts = '/api/upload-drafts';
const draftIds = async (who: 'demo' | 'other' = 'demo') =>
  ((await tavlo.get(who, drafts)).items as Json[]).map((one) => one.draft_id);
/**
 * Looks at the disk itself, since a file left behind would show in no answer of the service.
 */
const storedFiles = () => readdirSync(join(tavlo.service.dataFolder, 'files'));
const detailOf = async (who: 'demo' | 'other', id: unknown) =>
  (await tavlo.get(who, `/api/image/${id}/detail`)).image as ListedWork;

async function fetchPicture(address: unknown) {
  const reply = await fetch(tavlo.service.base + address);
  return Buffer.from(await reply.arrayBuffer());
}

/** The mean colour of the upper half. */
async function colourAbove(bytes: Buffer): Promise<number[]> {
  // Squeezed to one pixel above another, each the mean of its half. The first three raw bytes are
  // the upper pixel.
  return [...(await sharp(bytes).resize(1, 2, { fit: 'fill' }).raw().toBuffer())].slice(0, 3);
}

test('a published draft stands everywhere with all that was chosen for it, and is no draft any more', async () => {
  // A photo in portrait: the file has it lying on its side, red on the left, with a note how to turn it.
  const half = { create: { width: 1500, height: 2000, channels: 3, background: '#e01010' } } as const;
  // A blue area of 3000 × 2000 whose left half is covered in red. Orientation 6 asks for a quarter
  // turn clockwise, which makes it 2000 × 3000 and brings the left side to the top.
  const bytes = await sharp({ create: { ...half.create, width: 3000, background: '#1010e0' } })
    .composite([{ input: await sharp(half).png().toBuffer(), left: 0, top: 0 }])
    .withExif({
      IFD0: { Make: 'SONY', Model: 'ILCE-7M4' },
      IFD2: { FNumber: '28/10', ExposureTime: '1/200' },
    })
    .withMetadata({ orientation: 6 })
    .jpeg()
    .toBuffer();
  const { draft_id } = await tavlo.stage('demo', bytes);
  const diagram = await takePhoto({ size: [300, 300] });
  await tavlo.call('demo', 'POST', `${drafts}/${draft_id}/lighting`, formWith('file', diagram));
  // The steps come as a numbered text and as an object; both must end up as plain text without the
  // number.
  const pose = { pose_summary: '回头看镜头', guidance_steps: ['1. 站稳', { text: '回头' }] };
  await tavlo.call('demo', 'POST', `${drafts}/${draft_id}`, { pose });

  const tags = [tavlo.tagId('海边'), tavlo.tagId('赵云')];
  const chosen = {
    tags: tags.join(),
    place_id: 503,
    watermark: 1,
    rotation_degrees: 180,
    shooting_params_public: 0,
  };
  // `publish` sends its own defaults first, so these choices replace them.
  const reply = await tavlo.publish('demo', draft_id, { ...chosen, lighting_from_draft: 1 });
  const [id] = reply.json.image_ids as string[];
  expect(await tavlo.settled('demo', id)).toMatchObject({ status: 'ready' });
  expect(await draftIds()).toEqual([]);
  // Sent with a new key, so this is a second upload and not a repeated one, and the draft is used
  // up.
  expect((await tavlo.publish('demo', draft_id)).json.code).toBe('upload_draft_not_found');

  const lists = [
    '/api/images?sort=random&seed=1',
    '/api/images?sort=time',
    `/api/images?sort=time&tags=${tags}`,
    '/api/app/v1/profile/1001/works',
  ];
  // Read as the other account, since the maker might see a work that others don't. The list's
  // address is the message, to tell which one failed.
  for (const list of lists) expect(idsOf((await tavlo.walk('other', list)).all), list).toContain(id);
  const work = await detailOf('other', id);
  // The half turn leaves 2000 × 3000 as it is. The shooting parameters were made private, so a
  // stranger gets null, while the maker sees them further down, with 28/10 written as f/2.8.
  expect(work).toMatchObject({
    media_width: 2000,
    media_height: 3000,
    watermark: true,
    shooting_params: null,
    pose: { pose_summary: '回头看镜头', guidance_steps: ['站稳', '回头'] },
  });
  expect(work.tags.map((tag) => tag.tag_id)).toEqual(tags);
  expect((await tavlo.get('other', `/api/image/${id}/place`)).place).toMatchObject({ place_id: 503 });
  expect(await detailOf('demo', id)).toMatchObject({
    shooting_params: { camera: 'SONY ILCE-7M4', lines: ['SONY ILCE-7M4', '1/200s · f/2.8'] },
  });
  // The diagram is public, so it must not contain the place where it was taken.
  const shownDiagram = await sharp(await fetchPicture(work.lighting_url)).metadata();
  expect([shownDiagram.width, shownDiagram.exif]).toEqual([300, undefined]);

  // Upright, red was at the top. After a half turn blue is.
  const { low_card, thumb, standard, high } = work.media_sources as Json;
  // The picture is in portrait, so its height is the longer side and shows the limit of each size.
  for (const [address, height] of [
    [low_card, 420],
    [thumb, 720],
    [standard, 960],
    [high, 2560],
  ]) {
    const shown = await fetchPicture(address);
    expect((await sharp(shown).metadata()).height).toBe(height);
    // Green is skipped. The wide margin leaves room for the watermark and for losses of
    // compression.
    const [red = 0, , blue = 0] = await colourAbove(shown);
    expect(blue - red).toBeGreaterThan(100);
  }

  // The watermark is the maker's nickname.
  await tavlo.call('demo', 'PATCH', '/api/app/v1/settings/profile', { display_name: '夏影' });
  expect((await detailOf('demo', id)).image_url).not.toBe(work.image_url);

  await tavlo.call('demo', 'DELETE', `/api/image/${id}`);
  // The sizes, the upload and the diagram must all be gone, not just the entry in the lists.
  expect(storedFiles()).toEqual([]);
});

test('the download of a work without an original is as large as it says', async () => {
  // Large enough that the kept picture is smaller than the upload: 6000 × 4000 shrinks to a width
  // of 2560.
  const { draft_id } = await tavlo.stage('demo', await takePhoto({ size: [6000, 4000] }));
  const [id] = (await tavlo.publish('demo', draft_id)).json.image_ids as string[];
  await tavlo.settled('demo', id);
  const { text } = await tavlo.call('demo', 'GET', `/original-archive/${id}`);
  // Takes the size as it is written on the page and the address of the download link after it. The
  // page may have line breaks in between, which `[\s\S]` also matches.
  const [, told, address] = /(\d+ × \d+)[\s\S]*href="([^"]+)" download/.exec(text)!;
  const { width, height } = await sharp(await fetchPicture(address)).metadata();
  expect([told, width]).toEqual([`${width} × ${height}`, 2560]);
});

test('a long screenshot of 16 bits is published with its text and its colours', async () => {
  // A ratio of about 1 to 11, so a plain limit on the longer side would make the text too small to
  // read.
  const [width, height] = [1080, 12_000];
  const bytes = await sharp({ create: { width, height, channels: 3, background: '#e03020' } })
    .toColourspace('rgb16')
    .withIccProfile('p3')
    .png()
    .toBuffer();
  const { draft_id } = await tavlo.stage('demo', bytes);
  const { image_ids } = (await tavlo.publish('demo', draft_id, { watermark: 1, rotation_degrees: 90 })).json;
  const [id] = image_ids as string[];
  await tavlo.settled('demo', id);
  const { high, standard } = (await detailOf('demo', id)).media_sources as Json;
  const sizes = [];
  for (const address of [high, standard]) {
    const shown = await fetch(tavlo.service.base + address);
    const picture = Buffer.from(await shown.arrayBuffer());
    // The app needs the length to tell which pictures it has to shrink.
    expect(shown.headers.get('content-length')).toBe(String(picture.length));
    const read = await sharp(picture).metadata();
    sizes.push([read.width, read.height]);
    const [red, green, blue] = await colourAbove(picture);
    // The colour #e03020 is 224, 48, 32, and divided by 16 that is 14, 3, 2. Rounding allows about
    // 8 levels either way, but a lost profile or a wrong depth would shift the colours further.
    expect([red, green, blue].map((level) => Math.round(level! / 16))).toEqual([14, 3, 2]);
  }
  // After the quarter turn the picture is 12000 × 1080. The first size is that times 0.711, the
  // second times 0.08, where 86.4 becomes 86.
  expect(sizes).toEqual([
    [8533, 768],
    [960, 86],
  ]);
});

test('one key makes one work: sent twice at once, after a lost answer, and after a restart', async () => {
  const bytes = await takePhoto();
  const { draft_id } = await tavlo.stage('demo', bytes);
  // The service does the work but its answer gets lost, so the client can't know whether it has
  // succeeded.
  tavlo.service.faults.push({ path: '/api/upload', method: 'POST', kind: 'unanswered', times: 1 });
  await expect(tavlo.publish('demo', draft_id, {}, 'first')).rejects.toThrow();
  // The list has one entry although two keys are asked for: an unknown key is left out.
  const found = (await tavlo.get('demo', '/api/upload-idempotency?keys=first,unknown')).items as Json[];
  expect(found).toMatchObject([{ key: 'first', state: 'done', response: { ok: true } }]);
  const { image_ids } = found[0]!.response as Json;
  // From a file, which takes a moment to read, so that the two requests overlap.
  const send = () => {
    const form = formWith('files', bytes, 'a.jpg', { tags: tavlo.tagId('海边') });
    return tavlo.call('demo', 'POST', '/api/upload', form, { 'x-tavlo-idempotency-key': 'second' });
  };
  // Neither request can find a finished result of the other, so the second has to join the first
  // to give the same ids.
  const [one, other] = await Promise.all([send(), send()]);
  expect(one.json.image_ids).toHaveLength(1);
  expect(other.json).toEqual(one.json);
  // Quotes and a line break are awkward in a form's header as well as in the stored data; the name
  // must come back unchanged after the restart.
  const waiting = await tavlo.stage('demo', bytes, '返图 "最终版"\n.jpg');

  // The service ends while pictures are still being stored.
  const { dataFolder } = tavlo.service;
  // The data has to stay, as the next service opens the same folder and must finish the storing.
  await tavlo.service.close({ keepData: true });
  tavlo = await openUploads({ dataFolder });
  // The draft is used up by now, so this succeeds just because the key's first answer was kept
  // over the restart.
  expect((await tavlo.publish('demo', draft_id, {}, 'first')).json.image_ids).toEqual(image_ids);
  for (const id of [image_ids, one.json.image_ids].flat()) {
    expect(await tavlo.settled('demo', id)).toMatchObject({ status: 'ready' });
  }
  expect(await tavlo.get('demo', drafts)).toMatchObject({
    items: [{ draft_id: waiting.draft_id, name: '返图 "最终版"\n.jpg', size_bytes: bytes.length }],
  });
  const mine = idsOf((await tavlo.walk('demo', '/api/profile/works')).all);
  // Ids of equal length compare as text in the order of their numbers, so this leaves the two new
  // works, the later one first.
  expect(mine.filter((id) => id > '202609190004')).toEqual([one.json.image_ids, image_ids].flat());
});

test('a draft keeps what is chosen, and belongs to one account', async () => {
  const bytes = await takePhoto();
  // The same bytes twice make two separate drafts, each with its own file.
  const [first, second] = [await tavlo.stage('demo', bytes), await tavlo.stage('demo', bytes)];
  const path = `${drafts}/${first.draft_id}`;
  const chosen = {
    queue_order: 7,
    watermark: true,
    is_ai_artwork: true,
    rotation_degrees: -90,
    place_id: 503,
    pose: { pose_summary: '回头' },
    draft_edited: true,
    selected_tag_ids: [tavlo.tagId('海边')],
    shooting_params_public: false,
  };
  await tavlo.call('demo', 'POST', path, chosen);
  // With order 7 the first draft moves behind the second, which has 1.
  expect((await tavlo.get('demo', drafts)).items).toMatchObject([{ queue_order: 1 }, chosen]);
  expect(await draftIds()).toEqual([second.draft_id, first.draft_id]);

  const foreign = [
    await tavlo.call('other', 'POST', path, { watermark: false }),
    await tavlo.call('other', 'GET', `${path}/file`),
    await tavlo.call('other', 'GET', `${path}/auto-tags?rotation=0`),
    await tavlo.publish('other', first.draft_id),
  ];
  // A stranger gets the same answer as for a draft that doesn't exist, so it doesn't tell that
  // there is one.
  for (const { status, json } of foreign)
    expect([status, json.code]).toEqual([404, 'upload_draft_not_found']);
  // The reply doesn't matter here; the count of drafts below shows that nothing was deleted.
  await tavlo.call('other', 'DELETE', path);
  expect(await tavlo.get('other', drafts)).toMatchObject({ items: [], unavailable_count: 0 });
  expect((await tavlo.call('other', 'DELETE', drafts)).json.deleted).toBe(0);
  expect(await draftIds()).toHaveLength(2);

  // Deleting again is answered like the first time, so a client can repeat it after a lost answer.
  for (let time = 0; time < 2; time++) {
    expect((await tavlo.call('demo', 'DELETE', path)).json).toEqual({ ok: true });
  }
  expect(await draftIds()).toEqual([second.draft_id]);
  expect(storedFiles()).toHaveLength(1);
});

test('of a draft that an older version has stored nobody knows whether others may see how it was taken', async () => {
  await tavlo.stage('demo', await takePhoto());
  const { dataFolder } = tavlo.service;
  await tavlo.service.close({ keepData: true });
  const file = join(dataFolder, 'service.json');
  // Edited while no service is running, because a running one holds its data in memory and could
  // write over the change.
  writeFileSync(file, readFileSync(file, 'utf8').replace(/,"shooting_params_public":\w+/, ''));
  tavlo = await openUploads({ dataFolder });
  // Null, and neither true nor false: the choice must be left open instead of being made for the
  // user.
  expect((await tavlo.get('demo', drafts)).items).toMatchObject([{ shooting_params_public: null }]);
});

test('drafts whose files are gone or cut are counted, refused and cleared', async () => {
  const bytes = await takePhoto();
  const [lost, cut] = [await tavlo.stage('demo', bytes), await tavlo.stage('demo', bytes)];
  // The folder's order says nothing about which draft a file belongs to. So either draft may be
  // the lost one, and the codes are sorted before they are compared.
  const [one = '', other = ''] = storedFiles();
  const pathOf = (name: string) => join(tavlo.service.dataFolder, 'files', name);
  rmSync(pathOf(one));
  // The file is still there and begins like a picture, so checking that it exists would not be
  // enough.
  truncateSync(pathOf(other), 1000);
  expect(await tavlo.get('demo', drafts)).toMatchObject({ items: [], unavailable_count: 2 });
  const replies = [await tavlo.publish('demo', lost.draft_id), await tavlo.publish('demo', cut.draft_id)];
  expect(replies.map(({ json }) => json.code).sort()).toEqual([
    'upload_draft_corrupt',
    'upload_draft_file_missing',
  ]);
  // Clearing must reach these two as well, although the list doesn't show them.
  expect((await tavlo.call('demo', 'DELETE', drafts)).json.deleted).toBe(2);
  expect(storedFiles()).toEqual([]);
});

/** A tiny PNG whose header claims this size. */
async function headOfPng(width: number, height: number): Promise<Buffer> {
  const png = await sharp({ create: { width: 1, height: 1, channels: 3, background: '#888' } })
    .png()
    .toBuffer();
  // In a PNG the first chunk's type starts at byte 12, the width at 16 and the height at 20, and
  // its data ends before 29, where the checksum stands. It covers type and data, so it has to be
  // computed again, or the file would count as damaged and not as too large.
  png.writeUInt32BE(width, 16);
  png.writeUInt32BE(height, 20);
  png.writeUInt32BE(crc32(png.subarray(12, 29)), 29);
  return png;
}

test('only whole pictures become drafts', async () => {
  const photo = await takePhoto();
  // The two that are too large differ: one has few bytes but claims 280 million pixels, so its
  // header must be judged before decoding; the other is one byte over 30 MiB.
  const bodies: [Uint8Array, string][] = [
    [new Uint8Array(), 'file_empty'],
    [Buffer.from('a text'), 'file_type_unsupported'],
    // A cut of only the last two bytes, the end marker, would go unnoticed in one of fifty photos.
    [photo.subarray(0, -20), 'file_damaged'],
    [photo.subarray(0, photo.length / 2), 'file_damaged'],
    // A TIFF has its directory at the end.
    [(await sharp(photo).tiff().toBuffer()).subarray(0, 5_000), 'file_damaged'],
    [await headOfPng(20_000, 14_000), 'file_too_large'],
    [new Uint8Array(30 * 1024 * 1024 + 1), 'file_too_large'],
  ];
  for (const [bytes, code] of bodies)
    expect(await tavlo.stage('demo', bytes)).toMatchObject({ ok: false, code });
  // The connection breaks in the middle of the upload. What has arrived by then must not stay on
  // the disk.
  tavlo.service.faults.push({ path: drafts, kind: 'cut', after: 20_000, times: 1 });
  await expect(tavlo.stage('demo', photo)).rejects.toThrow();
  expect(storedFiles()).toEqual([]);
  expect(await tavlo.stage('demo', photo)).toMatchObject({ persisted: true });

  const small = await takePhoto({ size: [60, 40] });
  // With the photo staged above, 52 are sent and 50 fit, so two are refused. They are sent at
  // once, so the limit must also hold for requests that overlap.
  const further = await Promise.all(Array.from({ length: 51 }, () => tavlo.stage('demo', small)));
  expect(further.filter(({ code }) => code === 'upload_drafts_full')).toHaveLength(2);
  expect(await draftIds()).toHaveLength(50);
});

test('what can not be stored is told, and appears nowhere', async () => {
  tavlo.service.faults.push({ path: '/api/upload', kind: 'unstored', times: 1 });
  const { draft_id } = await tavlo.stage('demo', await takePhoto());
  const [id] = (await tavlo.publish('demo', draft_id)).json.image_ids as string[];
  expect(await tavlo.settled('demo', id)).toMatchObject({ status: 'failed', error_code: 'image_unreadable' });
  expect((await tavlo.call('demo', 'GET', `/api/image/${id}/detail`)).status).toBe(404);
  // Asked repeatedly, as the file may disappear a moment after the status has changed.
  await expect.poll(storedFiles).toEqual([]);
});

test('an accepted picture waits while the disk is full', async () => {
  const { draft_id } = await tavlo.stage('demo', await takePhoto());
  const timers = vi.spyOn(globalThis, 'setTimeout');
  // Set on the prototype, so that it also reaches the store that the running service has already
  // made.
  const disk = vi.spyOn(Store.prototype, 'keepBytes');
  // Registered before anything can fail, so that later tests don't run with a replaced disk.
  onTestFinished(() => void vi.restoreAllMocks());
  // The first size seems to be kept and the second meets a full disk, so the storing stops
  // halfway. Later calls reach the real method again.
  disk.mockReturnValueOnce('first.jpg').mockImplementationOnce(() => {
    throw Object.assign(new Error('No space left on device'), { code: 'ENOSPC' });
  });
  const [id] = (await tavlo.publish('demo', draft_id)).json.image_ids as string[];
  // Other code sets timers too, so the one for the next try is found by its minute. Its callback
  // is then run by hand instead of waiting.
  const again = await vi.waitFor(() => timers.mock.calls.find(([, ms]) => ms === 60_000)![0]);
  // A full disk must not count as a failure of the picture, or the upload would be lost.
  expect(await tavlo.get('demo', `/api/image/${id}/storage-status`)).toMatchObject({ status: 'processing' });
  again();
  expect(await tavlo.settled('demo', id)).toMatchObject({ status: 'ready' });
});

test('what can not be written down is refused, and others go on', async () => {
  const { draft_id } = await tavlo.stage('demo', await takePhoto());
  const { access_token } = await tavlo.service.signIn();
  // The body is written out by hand, 50,000 objects deep, and sent without the usual helper, so
  // that exactly this text arrives.
  const reply = await fetch(`${tavlo.service.base}${drafts}/${draft_id}`, {
    method: 'POST',
    headers: { authorization: `Bearer ${access_token}`, 'content-type': 'application/json' },
    body: `{"pose":${'{"a":'.repeat(50_000)}1${'}'.repeat(50_000)}}`,
  });
  expect(reply.status).toBe(400);
  // The refusal must not take the service down or block what others want to store.
  expect((await tavlo.call('other', 'POST', '/api/image/202609180009/like')).json.ok).toBe(true);
});

test('whoever has left for good leaves no file behind', async () => {
  const photo = await takePhoto();
  await tavlo.stage('other', photo);
  // One draft stays and the other becomes a work, so the files of both kinds have to go.
  const { draft_id } = await tavlo.stage('other', photo);
  const [id] = (await tavlo.publish('other', draft_id)).json.image_ids as string[];
  await tavlo.settled('other', id);
  // Fetched before the account is deleted, because the work's details can't be asked for
  // afterwards.
  const { thumb_url } = await detailOf('demo', id);
  const body = { password: 'tavlo-demo-2026', confirm: true };
  await tavlo.call('other', 'POST', '/api/app/v1/settings/deletion', body);
  // Counted in minutes: one more than 15 days.
  tavlo.service.pass(15 * 24 * 60 + 1);
  expect((await fetch(`${tavlo.service.base}${thumb_url}`)).status).toBe(404);
  await expect.poll(storedFiles).toEqual([]);
});
