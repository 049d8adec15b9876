/*
 * Runs the whole service and checks pictures as a browser gets them: the address comes from one
 * reply, the bytes from a second request, and sharp decodes them. The first test covers pictures
 * of listed works, the second an upload on its way from the form to the data folder.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { startService } from './test-service.ts';

test('random works come with pictures that can be fetched', async () => {
  const service = await startService();
  const list = (seed: number) => service.call('GET', `/api/images?sort=random&seed=${seed}&limit=3`);
  const { items } = (await list(7)).json as { items: { image_id: string; thumb_url: string }[] };
  expect(items).toHaveLength(3);
  // The same seed must give the same works in the same order.
  expect((await list(7)).json.items).toEqual(items);

  const reply = await fetch(service.base + items[0]!.thumb_url);
  expect(reply.headers.get('content-type')).toBe('image/jpeg');
  const bytes = Buffer.from(await reply.arrayBuffer());
  expect((await sharp(bytes).metadata()).format).toBe('jpeg');
  expect((await service.call('GET', '/images/storage/000000000000/thumb')).status).toBe(404);
  await service.close();
});

test('an uploaded picture is served without what the camera wrote, and nothing else stays on disk', async () => {
  const service = await startService();
  const { access_token: token } = await service.signIn();
  const upload = (bytes: Uint8Array) => {
    const body = new FormData();
    body.append('avatar', new Blob([new Uint8Array(bytes)]), '头像.jpg');
    return service.call('POST', '/api/app/v1/settings/avatar', { token, body });
  };
  const picture = await sharp({ create: { width: 40, height: 20, channels: 3, background: 'red' } })
    .withMetadata({ orientation: 6, exif: { IFD3: { GPSLatitude: '30/1 15/1 0/1' } } })
    .jpeg()
    .toBuffer();
  // Without this, the missing EXIF data below could just mean that the sample never had any.
  expect((await sharp(picture).metadata()).exif?.length).toBeGreaterThan(0);
  const { avatar_url } = (await upload(picture)).json;
  expect((await upload(new Uint8Array(100))).status).toBe(400);
  // 5000 × 4000 = 20 million pixels, more than the 16 million that the message names.
  const tooLarge = sharp({ create: { width: 5000, height: 4000, channels: 3, background: 'red' } });
  expect((await upload(await tooLarge.jpeg().toBuffer())).json.message).toContain('1600 万像素');

  const served = await fetch(`${service.base}${avatar_url}`);
  expect(served.headers.get('content-type')).toBe('image/jpeg');
  const bytes = Buffer.from(await served.arrayBuffer());
  expect(served.headers.get('content-length')).toBe(String(bytes.length));
  const { exif, width, height } = await sharp(bytes).metadata();
  // Orientation 6 asks for a quarter turn. With the EXIF data gone, the pixels themselves must be
  // turned, so 40 × 20 becomes 20 × 40.
  expect([exif, width, height]).toEqual([undefined, 20, 40]);
  // The two refused uploads must leave no file.
  expect(readdirSync(join(service.dataFolder, 'files'))).toHaveLength(1);
  // A request's folder is deleted before its reply is sent, so this needs no polling.
  expect(readdirSync(join(service.dataFolder, 'incoming'))).toEqual([]);
  await service.close();
});
