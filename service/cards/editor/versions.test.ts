/*
 * Checks the version routes against a running service: what a restore brings back and what it
 * leaves alone, and how the limit for versions stored by hand behaves. Each test starts and closes
 * its own service and talks to it as a signed-in user.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Json } from '../../core/area.ts';
import { startService } from '../../test-service.ts';

let service: Awaited<ReturnType<typeof startService>>;
let token: string;
beforeEach(async () => {
  service = await startService();
  token = (await service.signIn()).access_token;
});
afterEach(() => service.close());

/**
 * Gives only the body of the reply, so a refusal shows up as a code in it rather than as an error
 * thrown.
 */
const send = async (method: string, path: string, body?: Json) =>
  (await service.call(method, `/api/creator/${path}`, { token, body })).json;
interface Listed {
  readonly version_id: number;
  readonly kind_label: string;
  readonly current: boolean;
  readonly note: string;
}
const list = async () => (await send('GET', 'versions')) as Json & { items: Listed[] };
const current = async () => (await list()).items.filter((item) => item.current);

test('a version brings back the card as it was, and the present one stays', async () => {
  await send('POST', 'versions', { note: '改之前' });
  // Taken before any change, as the state that the restore is compared with.
  const before = await send('GET', 'page');
  const { blocks } = before as { blocks: { block_id: number; block_type: string }[] };
  const slider = blocks.find(({ block_type }) => block_type === 'image_slider')!;
  await send('DELETE', `blocks/${slider.block_id}`);
  await send('POST', 'page', { headline: '改过了', visibility: 'paused' });

  const [saved] = (await list()).items.filter(({ note }) => note === '改之前');
  const preview = `/api/app/v1/creator/versions/${saved?.version_id}/card`;
  const { card } = (await service.call('GET', preview, { token })).json as {
    card: { blocks: { type: string; config: { images: { image_url: string }[] } }[] };
  };
  // Its pictures are still to be seen, though the block has gone.
  const shown = card.blocks.find(({ type }) => type === 'image_slider');
  const picture = await service.call('GET', shown!.config.images[0]!.image_url, { token });
  expect(picture.status).toBe(200);

  // Listing the versions stores the present card as one.
  await send('POST', 'page', { headline: '又改了' });
  // Kept for the end of the test, where the version labelled 恢复前 has to bring it back.
  const replaced = await send('GET', 'page');
  const restore = (version = saved) =>
    send('POST', `versions/${version?.version_id}/restore`, { confirm: true });
  // The hour is China's, eight ahead of the UTC that timeOf starts from.
  expect((await restore()).message).toBe('已恢复到 2026-11-14 10:00 的版本');
  const after = await send('GET', 'page');
  // Restoring an old version doesn't open a card that was paused since.
  expect(after).toEqual({ ...before, page: { ...(before.page as Json), visibility: 'paused' } });
  expect(await current()).toMatchObject([{ note: '改之前' }]);
  const { items } = await list();
  await restore();
  // Restoring what is already present adds no version.
  expect((await list()).items).toHaveLength(items.length);
  await restore(items.find((item) => item.kind_label === '恢复前'));
  expect(await send('GET', 'page')).toEqual(replaced);
});

test('only so many versions can be kept by hand', async () => {
  // The notes differ because the same note sent twice in a row is taken for a repeat and not
  // stored.
  for (const note of ['一', '二', '三']) await send('POST', 'versions', { note });
  expect(await list()).toMatchObject({ count: 3, limit: 3, manual_full: true });
  expect((await send('POST', 'versions', { note: '四' })).code).toBe('versions_full');
  const [newest] = await current();
  // The second delete of the same version also succeeds, and the count goes down only once, from 3
  // to 2.
  for (const _ of [1, 2]) expect((await send('DELETE', `versions/${newest?.version_id}`)).ok).toBe(true);
  expect(await list()).toMatchObject({ count: 2, manual_full: false });
});
