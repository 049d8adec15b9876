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
