/*
 * Drives `RenderSheetState` against a simulated service and phone, and checks the messages that
 * saving returns, the names handed to the album and what happens to foreign addresses. `openSheet`
 * loads the state before handing it out, because saving works on pictures that have already
 * arrived.
 */
import { expect, test } from 'vitest';
import { testClient } from '../net/test-client.ts';
import type { SaveResult, SystemServices } from '../platform/dependencies.ts';
import { RenderSheetState } from './render-sheet-state.ts';
import { savedImageFileName } from './saved-image-name.ts';

const options = { renderKind: 'availability-share', params: { months: '2' }, fileBase: 'tavlo-availability' };

async function openSheet(urls: string[], results: SaveResult[] = [], system: Partial<SystemServices> = {}) {
  // API paths answer with the list of addresses; any other path counts as a picture.
  const { client, phone } = await testClient(({ url }) =>
    url.pathname.startsWith('/api/')
      ? { json: { ok: true, images: urls.map((one) => ({ url: one })) } }
      : { text: 'picture', type: 'image/png' },
  );
  const names: string[] = [];
  // The name is pushed first, so `names.length - 1` is the index of the current call: the first
  // takes `results[0]`. Calls beyond the list count as saved.
  const saveImage = async (_: unknown, name: string) => {
    names.push(name);
    return results[names.length - 1] ?? 'saved';
  };
  // `system` comes last so that a test can replace any service, `saveImage` included.
  const services = { ...phone.deps.systemServices, saveImage, ...system };
  const sheet = new RenderSheetState(client, services, options);
  await sheet.load();
  return { sheet, names, phone };
}

// A refusal doesn't end the loop over the pictures. In the last row 1 of 2 is saved, so the
// sentence about the missing one comes first and the one about the permission follows.
test.each<[string, SaveResult[], string]>([
  ['one', ['saved'], '已保存到相册'],
  ['all', ['saved', 'saved'], '已保存 2 张到相册'],
  ['some', ['saved', 'failed', 'saved'], '已保存 2 张到相册，另外 1 张没有保存。'],
  ['none', ['failed', 'failed'], '保存失败，请稍后重试。'],
  ['refused', ['denied'], '没有存储权限，无法保存。可以在系统设置里允许后再试。'],
  [
    'refused on the way',
    ['saved', 'denied'],
    '已保存 1 张到相册，另外 1 张没有保存。没有存储权限，无法保存。可以在系统设置里允许后再试。',
  ],
])('saving pictures says what came of it: %s', async (_, results, message) => {
  const { sheet, names } = await openSheet(
    results.map((_result, index) => `/renders/${index}`),
    results,
  );
  expect(await sheet.saveAllToAlbum()).toBe(message);
  expect(names).toEqual(results.map((_result, index) => `tavlo-availability-${index + 1}.png`));
});

test.each([
  [['/renders/1'], '已完成'],
  [['/renders/1', '/renders/2'], '已完成 2 张'],
])(
  'nothing says that pictures are in the album which the user may have copied instead: %j',
  async (urls, message) => {
    const { sheet } = await openSheet(urls, [], { openPictureSheet: async () => 'done' });
    expect(await sheet.saveAllToAlbum()).toBe(message);
  },
);

test('a picture from elsewhere is not fetched; without pictures there is nothing to save', async () => {
  // One foreign address fails the whole load, so the first picture is dropped too although it had
  // arrived. The two requests are the list and that picture.
  const { sheet, phone } = await openSheet(['/renders/1', 'https://evil.test/1.png']);
  expect([sheet.images.value, sheet.loadError.value]).toEqual([undefined, '不是 Tavlo 的图片地址。']);
  expect(phone.requests.map(({ url }) => url.host)).toEqual(['www.tavlo.test', 'www.tavlo.test']);
  expect(await sheet.saveAllToAlbum()).toBeUndefined();
  expect(await (await openSheet([])).sheet.saveAllToAlbum()).toBeUndefined();
});

test('names of saved pictures hold only plain characters', () => {
  expect([savedImageFileName('空档 图', 'image/png'), savedImageFileName('a b-1', 'image/heic')]).toEqual([
    'tavlo.png',
    'ab-1.jpg',
  ]);
});
