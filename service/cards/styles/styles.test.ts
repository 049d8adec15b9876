import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Json } from '../../core/area.ts';
import { startService } from '../../test-service.ts';

let service: Awaited<ReturnType<typeof startService>>;
let free: string;
let member: string;
beforeEach(async () => {
  service = await startService();
  free = (await service.signIn()).access_token;
  member = (await service.signIn('13800138009')).access_token;
});
afterEach(() => service.close());

const send = async (method: string, path: string, token: string, body?: Json) =>
  (await service.call(method, `/api/creator/${path}`, { token, body })).json;
const open = async (token: string) =>
  (await send('GET', 'page', token)) as Json & {
    page: Json;
    blocks: { block_id: number; block_type: string; config: Json; enabled: boolean }[];
  };

test('a template changes how the card looks and nothing that it says', async () => {
  const before = await open(member);
  const { downgraded } = await send('POST', 'templates/apply', member, {
    id: 'convention',
    mode: 'appearance',
  });
  const after = await open(member);
  expect([downgraded, after.page.layout, after.page.headline]).toEqual([[], 'ticket', before.page.headline]);
  const words = ({ blocks }: typeof after) =>
    blocks.map(({ block_id, config }) => [block_id, config.url, config.label, config.items]);
  expect(words(after)).toEqual(words(before));
});

test('without a membership a template comes with free looks', async () => {
  const { downgraded } = await send('POST', 'templates/apply', free, { id: 'cover', mode: 'structure' });
  expect(downgraded).toEqual(['版式：杂志', '版块：切图拼接']);
  const { page, blocks } = await open(free);
  expect([page.layout, blocks.some(({ block_type }) => block_type === 'image_split')]).toEqual([
    'classic',
    false,
  ]);
});

test('a structure puts the own blocks in its order and keeps the others behind them', async () => {
  const before = await open(member);
  await send('POST', 'templates/apply', member, { id: 'wall', mode: 'structure' });
  const { blocks } = await open(member);
  const types = 'link section product section price_list'.split(' ');
  expect(blocks.slice(0, 5).map(({ block_type }) => block_type)).toEqual(types);
  const ids = blocks.map(({ block_id }) => block_id);
  expect(ids).toEqual(expect.arrayContaining(before.blocks.map(({ block_id }) => block_id)));
  // What still has to be filled in is for the owner alone.
  expect(blocks.find(({ block_type }) => block_type === 'product')?.enabled).toBe(false);
});
