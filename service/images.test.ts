import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startService } from './test-service.ts';

test('random works come with pictures that can be fetched', async () => {
  const service = await startService();
  const list = (seed: number) => service.call('GET', `/api/images?sort=random&seed=${seed}&limit=3`);
  const { items } = (await list(7)).json as { items: { image_id: string; thumb_url: string }[] };
  expect(items).toHaveLength(3);
  expect((await list(7)).json.items).toEqual(items);

  const reply = await fetch(service.base + items[0]!.thumb_url);
  expect(reply.headers.get('content-type')).toBe('image/webp');
  const bytes = Buffer.from(await reply.arrayBuffer());
  expect(bytes.subarray(8, 12).toString()).toBe('WEBP');
  expect((await service.call('GET', '/images/storage/000000000000/thumb')).status).toBe(404);
  await service.close();
});

test('an uploaded picture is served as it came, and nothing else stays on disk', async () => {
  const service = await startService();
  const { access_token: token } = await service.signIn();
  const upload = (bytes: Uint8Array<ArrayBuffer>) => {
    const body = new FormData();
    body.append('avatar', new Blob([bytes]), '头像.png');
    return service.call('POST', '/api/app/v1/settings/avatar', { token, body });
  };
  const picture = new Uint8Array(2_000_000).fill(7);
  picture.set([0x89, 0x50, 0x4e, 0x47]);
  const { avatar_url } = (await upload(picture)).json;
  expect((await upload(new Uint8Array(100))).status).toBe(400);

  const served = await fetch(`${service.base}${avatar_url}`);
  expect(served.headers.get('content-type')).toBe('image/png');
  expect(served.headers.get('content-length')).toBe('2000000');
  expect(Buffer.from(await served.arrayBuffer()).equals(picture)).toBe(true);
  expect(readdirSync(join(service.dataFolder, 'files'))).toHaveLength(1);
  expect(readdirSync(join(service.dataFolder, 'incoming'))).toEqual([]);
  await service.close();
});
