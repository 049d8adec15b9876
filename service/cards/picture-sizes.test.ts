/*
 * Publishes a photo and a long screenshot through a running test service, puts them on a card, and
 * measures the files behind the addresses that a guest's view of this card contains.
 */
import sharp from 'sharp';
import { expect, test } from 'vitest';
import type { Json } from '../core/area.ts';
import { openUploads, takePhoto } from '../uploads/test-uploads.ts';

test('works are as sharp on a card as they are shown there, and sharper when somebody enlarges them', async () => {
  const { service, call, get, stage, publish, settled } = await openUploads();
  // Hands out the id only after `settled` has resolved, so no block refers to a picture before
  // that.
  const publishOne = async (...size: [width: number, height: number]) => {
    const { draft_id } = await stage('demo', await takePhoto({ size }));
    const [id] = (await publish('demo', draft_id)).json.image_ids as string[];
    await settled('demo', id);
    return id!;
  };
  const photo = await publishOne(1500, 1000);
  const screenshot = await publishOne(360, 2000);
  const add = async (path: string, body: Json) =>
    (await call('demo', 'POST', `/api/creator/${path}`, body)).json;
  const single = await add('blocks/ref', { block_type: 'image', image_id: photo });
  const grid = await add('blocks', { block_type: 'image_grid' });
  await add(`blocks/${grid.block_id}/refs`, { image_ids: [photo, screenshot, photo] });

  // Takes width and height from the delivered file itself, not from anything the API says about
  // it.
  const sizeAt = async (address: unknown) => {
    const { width, height } = await sharp(
      await (await fetch(service.base + address)).arrayBuffer(),
    ).metadata();
    return [width, height];
  };
  const { blocks } = (await get('guest', '/api/app/v1/creator/linxia/card')).card as { blocks: Json[] };
  const { images } = blocks.find(({ id }) => id === grid.block_id)!.config as { images: Json[] };
  const [small, long] = images;
  expect(await sizeAt(`/u/linxia/media/${single.block_id}`)).toEqual([1500, 1000]);
  // The grid's smaller copy keeps the shape of 3 to 2, as 1500 × 1000 becomes 960 × 640, while
  // `large_url` still leads to the full size.
  expect([await sizeAt(small?.image_url), await sizeAt(small?.large_url)]).toEqual([
    [960, 640],
    [1500, 1000],
  ]);
  // So long a picture isn't made smaller: it would become too narrow.
  expect(await sizeAt(long?.image_url)).toEqual([360, 2000]);
  await service.close();
});
