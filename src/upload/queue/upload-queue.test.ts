/*
 * Drives an upload queue through its public methods: how tags carry over, what is published, how
 * room is counted and how refused files are explained. Uploads go on after a submit returns, so
 * the tests wait with `until` for the expected stages before they check the outcome.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { UploadConfig } from '../upload-config.ts';
import { addPhotos, testPhoto, testTags, testUploads, until } from './test-uploads.ts';
import type { UploadQueue } from './upload-queue.ts';

// Only these two are faked: the pauses between retries use them, while `Date`, for example, stays
// real.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));

const chosen = (queue: UploadQueue) => queue.items.value.map(({ tags }) => [...tags.ids.value]);
const stages = (queue: UploadQueue) => queue.items.value.map(({ now }) => now.stage).join(' ');

test('a scene goes on to the later pictures until one is chosen there by hand', async () => {
  const { queue } = await testUploads();
  const [first, second, third] = await addPhotos(queue, 'a.jpg', 'b.JPG', 'c.jpg');
  // The second picture gets its own scene first, so 11 from the first passes over it and still
  // reaches the third. 31 stays on the picture where it was toggled.
  queue.tags.toggleItemTag(second!, 12);
  queue.tags.toggleItemTag(first!, 11);
  queue.tags.toggleItemTag(first!, 31);
  expect(chosen(queue)).toEqual([
    [21, 11, 31],
    [21, 12],
    [21, 11],
  ]);
  await addPhotos(queue, 'd.jpg');
  queue.tags.carryOverSceneAndRoleTags(third!);
  expect(chosen(queue)[3]).toEqual([21, 11]);
});

test('only pictures with their required tags are published, each once it is stored', async () => {
  const { queue, service } = await testUploads();
  const [first, second] = await addPhotos(queue, 'a.jpg', 'b.jpg');
  queue.tags.toggleItemTag(second!, 11);
  expect(queue.requestSubmit(first!)).toEqual(['场景']);
  // The return value counts the pictures left out: two are open, one has its tags, so 2 - 1 = 1.
  expect(queue.requestSubmitAll()).toBe(1);
  await until(() => stages(queue) === 'ready done');
  expect([...service.works.values()].map(({ name }) => name)).toEqual(['b.jpg']);
});

test('a published picture makes room for another one', async () => {
  const { queue } = await testUploads();
  queue.batch.prepare(new UploadConfig({ drafts: { max_per_user: 2 } }), testTags);
  const [first] = await addPhotos(queue, 'a.jpg', 'b.jpg');
  expect(queue.batch.room).toBe(0);
  queue.tags.toggleItemTag(first!, 11);
  queue.requestSubmit(first!);
  await until(() => stages(queue) === 'done ready');
  // The published picture is still in the queue but no longer counts: one of the two places is
  // free.
  expect(queue.batch.room).toBe(1);
});

test('a file that the service would not take says why, and the others go on', async () => {
  const { queue } = await testUploads();
  const text = { ...testPhoto('text.jpg'), blob: new Blob(['no picture at all']) };
  const empty = { ...testPhoto('empty.jpg'), blob: new Blob([]), size: 0 };
  // The size limit is inclusive: 10,001 is refused and 10,000 accepted.
  const picked = [testPhoto('a.HEIC'), testPhoto('b.jpg', 10_001), text, empty, testPhoto('c.jpg', 10_000)];
  const items = queue.addPickedFiles(await queue.keepFiles(picked));
  expect(items.map(({ now }) => now.errorCode)).toEqual([
    'unsupported_type',
    'too_large',
    'file_unreadable',
    'file_unreadable',
    '',
  ]);
  // The message shows the ending in lower case, though the file is named `a.HEIC`.
  expect(items[0]!.now.errorMessage).toBe('不支持这种图片格式（.heic）。');
});
