import { expect, test } from 'vitest';
import { testClient } from '../../net/test-client.ts';
import type { TestAnswer } from '../../platform/test-dependencies.ts';
import { Tag, TagTree } from '../../state/tag-catalogue.ts';
import { UploadApi } from '../upload-api.ts';
import { UploadConfig } from '../upload-config.ts';
import { UploadQueue } from './upload-queue.ts';

const tag = (tag_id: number, parent_tag_id: number | null, name_zh: string, more = {}) =>
  new Tag({ tag_id, parent_tag_id, name_zh, ...more });
const tree = new TagTree([
  tag(1, null, '场景', { required: true }),
  tag(11, 1, '海边'),
  tag(12, 1, '森林'),
  tag(2, null, '风格'),
  tag(21, 2, '写真'),
]);
const photo = (name: string, size = 3) => {
  const blob = new Blob([new Uint8Array(size)]);
  return { name, size, blob, readBytes: async () => new Uint8Array(size) };
};

async function openQueue() {
  let drafts = 0;
  const answer = (path: string): TestAnswer => {
    if (path === '/api/upload-drafts')
      return { json: { ok: true, persisted: true, draft_id: `d${++drafts}` } };
    return { json: { ok: true, image_ids: ['i1'] } };
  };
  const { client, phone } = await testClient(({ url }) => answer(url.pathname));
  const queue = new UploadQueue(new UploadApi(client), Math.random);
  queue.prepare(
    new UploadConfig({ files: { suffixes: ['.jpg'], max_bytes: 5 }, type_default: '写真' }),
    tree,
  );
  return { queue, phone };
}

test('a scene goes on to the later pictures until one is chosen there by hand', async () => {
  const { queue } = await openQueue();
  const [first, second, third] = queue.addPickedFiles(['a.jpg', 'b.JPG', 'c.jpg'].map((name) => photo(name)));
  queue.toggleItemTag(second!, 12);
  queue.toggleItemTag(first!, 11);
  queue.toggleItemTag(first!, 21);
  const chosen = () => queue.items.value.map(({ tags }) => [...tags.ids.value]);
  expect(chosen()).toEqual([[11], [21, 12], [21, 11]].map((ids) => expect.arrayContaining(ids)));
  queue.addPickedFiles([photo('d.jpg')]);
  queue.carryOverSceneAndRoleTags(third!);
  expect(chosen()[3]).toEqual([21, 11]);
});

test('only pictures with their required tags are published', async () => {
  const { queue } = await openQueue();
  const items = queue.addPickedFiles([photo('a.jpg'), photo('b.jpg')]);
  await queue.waitWhileStaging(items);
  queue.toggleItemTag(items[1]!, 11);
  expect(queue.requestSubmit(items[0]!)).toEqual(['场景']);
  expect(queue.requestSubmitAll()).toBe(1);
  expect(items.map(({ now }) => now.stage)).toEqual(['ready', 'uploading']);
});

test('a file that the service would not take says why', async () => {
  const { queue } = await openQueue();
  const items = queue.addPickedFiles([photo('a.HEIC'), photo('b.jpg', 6), photo('c.jpg', 5)]);
  expect(items.map(({ now }) => now.errorCode)).toEqual(['unsupported_type', 'too_large', '']);
  expect(items[0]!.now.errorMessage).toBe('不支持这种图片格式（.heic）。');
});
