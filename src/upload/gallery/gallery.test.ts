/*
 * Tests the picker's logic without rendering: album names, paging, the selection, a change of
 * access and the queue of small copies. Most tests run a real `GalleryPickerState` and
 * `GalleryAccess` on a fake library made by `openGallery`, and change that library midway to
 * imitate deleted photos or withdrawn access. Messages to the user end up in `said`, which is
 * emptied after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { PickedImage } from '../../platform/dependencies.ts';
import type { PhotoLibrary } from '../../platform/photo-library.ts';
import { deferred } from '../../platform/test-dependencies.ts';
import { galleryAlbumNames } from './album-names.ts';
import { GalleryAccess } from './gallery-access.ts';
import { GalleryPickerState } from './gallery-picker-state.ts';
import { ThumbnailQueue } from './thumbnail-queue.ts';

/**
 * Vitest moves `vi.mock` above the imports, so the list its factory uses has to be hoisted as
 * well.
 */
const said = vi.hoisted((): string[] => []);
vi.mock('../../ui/layers/messages.tsx', () => ({ showSnackMessage: (text: string) => void said.push(text) }));
// An empty module will do, as no test here loads a small copy through the state.
vi.mock('../pictures/previews.ts', () => ({}));
// Empties the list in place, because the mock keeps hold of this very array.
afterEach(() => void said.splice(0));

/** A phone with these photos, newest first. Removing some from `paths` deletes them. */
function openGallery(paths: string[], { largest }: { largest?: number } = {}) {
  // Both `list` and `read` look at `paths` on every call, so a test can change the phone by
  // changing its array.
  const library: PhotoLibrary = {
    canChoose: true,
    forget: async () => {},
    permission: async () => 'limited',
    choose: async () => 'limited',
    // The first path gets 0, the next -1 and so on, which makes the first one the newest.
    list: async () => paths.map((path, index) => ({ path, modifiedAt: -index })),
    read: async (path) => (paths.includes(path) ? new File(['photo'], path.split('/').at(-1)!) : undefined),
  };
  // Collects each call of the state's callback; an empty list means that the picker hasn't ended.
  const done: (readonly PickedImage[])[] = [];
  const gallery = new GalleryAccess(library);
  const state = new GalleryPickerState({ gallery, largest, isLimited: true }, (images) => done.push(images));
  return { done, gallery, library, state };
}

/**
 * `many('DCIM', 2)` gives DCIM/0.jpg and DCIM/1.jpg.
 */
const many = (folder: string, count: number) =>
  Array.from({ length: count }, (_, place) => `${folder}/${place}.jpg`);

test.each<[string, string[], string[]]>([
  [
    'the folder around tells two of one name apart',
    ['DCIM/Camera', 'Pictures/Camera'],
    ['Camera（DCIM）', 'Camera（Pictures）'],
  ],
  [
    'the whole way where that is the same too',
    ['a/x/Camera', 'b/x/Camera'],
    ['Camera（a/x/Camera）', 'Camera（b/x/Camera）'],
  ],
  ['others keep their names', ['DCIM/Camera', 'DCIM/Trip'], ['Camera', 'Trip']],
])('albums: %s', async (_, folders, names) => {
  const { gallery } = openGallery(folders.map((folder) => `${folder}/1.jpg`));
  // The album of all photos comes first, ahead of the folders.
  expect([...galleryAlbumNames(await gallery.listAlbums()).values()]).toEqual(['最近项目', ...names]);
});

test('a long album comes page by page, and never mixes with another one', async () => {
  const { gallery, state } = openGallery([...many('DCIM/A', 240), ...many('DCIM/B', 5)]);
  await state.load();
  // The first album holds the photos of both folders, 240 + 5 = 245.
  expect(state.albums.value.map(({ count }) => count)).toEqual([245, 240, 5]);
  state.openAlbum(state.albums.value[1]!);
  await vi.waitFor(() => expect(state.assets.value).toHaveLength(120));
  const late = deferred<void>();
  const { listAssets } = gallery;
  // Holds back a single call, the second page of A. The first page of B already goes to the real
  // method.
  vi.spyOn(gallery, 'listAssets').mockImplementationOnce(async (...args) => {
    await late.promise;
    return listAssets.apply(gallery, args);
  });
  // Not awaited yet, so that this page is still on its way when the other album opens.
  const paging = state.loadNextPage();
  state.openAlbum(state.albums.value[2]!);
  late.resolve();
  await paging;
  expect(state.assets.value).toEqual(many('DCIM/B', 5));

  state.openAlbum(state.albums.value[1]!);
  await vi.waitFor(() => expect(state.assets.value).toHaveLength(120));
  await state.loadNextPage();
  // Two pages of 120 make up the 240, and this third call must add nothing.
  await state.loadNextPage();
  expect(state.assets.value).toHaveLength(240);
});

test('the choice keeps its order and its limit; photos that have gone are told', async () => {
  const paths = many('DCIM', 4);
  const { done, state } = openGallery(paths, { largest: 3 });
  await state.load();
  const [a, b, c, d] = [...paths] as [string, string, string, string];
  // The first three fill the limit, so d is refused with a message.
  for (const one of [c, a, b, d]) state.toggle(one);
  expect([said, state.countText.value]).toEqual([['最多可选 3 张。'], '已选 3 / 3 张']);
  state.toggle(c);
  state.toggle(d);
  // Without c the order is a, b, and d then joins as the third.
  expect([a, b, c, d].map((one) => state.numberOf(one))).toEqual([1, 2, 0, 3]);

  // Now none of the chosen photos can be read: the picker must stay open and must not remain busy.
  paths.splice(0);
  await state.confirm();
  expect([said.at(-1), done, state.busy.value]).toEqual([
    '选中的图片读不到了（可能已被删除），请重新选择。',
    [],
    false,
  ]);
  // Only b is still missing. The result follows the selection, a before d, and not the order in
  // which they came back.
  paths.push(d, a);
  await state.confirm();
  expect(said.at(-1)).toContain('有 1 张');
  expect(done[0]!.map(({ name }) => name)).toEqual(['0.jpg', '3.jpg']);
});

test('another folder takes over what was chosen only where it has the very same photo', async () => {
  const { library, state } = openGallery(many('100', 3));
  await state.load();
  for (const path of many('100', 3)) state.toggle(path);
  // The new folder has two photos of the same names, but the second is a different one.
  library.list = async () => [0, 7].map((age, place) => ({ path: `100/${place}.jpg`, modifiedAt: -age }));
  await state.manageLimitedAccess();
  // Photo 1 has another time of change, -7 instead of -1, and photo 2 is missing in the new
  // folder.
  expect(state.selection.value).toEqual(['100/0.jpg']);
});

test('photos that may not be seen any more can be asked for again', async () => {
  const { library, state } = openGallery(many('DCIM', 2));
  const { list } = library;
  library.list = async () => {
    throw new Error('withdrawn');
  };
  await state.load();
  // `load` reports the failure instead of throwing. Loading has to be over too, as the page would
  // otherwise show its spinner in place of the error.
  expect([state.errorText.value, state.isLoading.value]).toEqual(['读取相册失败，请稍后再试。', false]);
  library.list = list;
  await state.load();
  expect([state.errorText.value, state.assets.value.length]).toEqual(['', 2]);
});

test('a photo that cannot be read is told; one of the folder before is not kept', async () => {
  const read = deferred<Blob | undefined>();
  const queue = new ThumbnailQueue((path) => (path === 'gone' ? Promise.resolve(undefined) : read.promise));
  const shown: unknown[] = [];
  queue.request('gone', 120, (picture) => shown.push(picture));
  queue.request('late', 120, (picture) => shown.push(picture));
  // Comes before either answer has arrived, so the first two requests must stay silent; only the
  // third reports `undefined`.
  queue.dispose();
  queue.request('gone', 120, (picture) => shown.push(picture));
  read.resolve(new Blob());
  // A timer runs after the pending promise callbacks, so a late answer would have shown up by
  // then.
  await new Promise((resolve) => setTimeout(resolve));
  expect([shown, queue.cached('late', 120)]).toEqual([[undefined], undefined]);
});

test('of many small copies the last ones asked for come first, and none that nobody waits for', async () => {
  const begun: string[] = [];
  const open = new Map<string, (picture: Blob) => void>();
  const queue = new ThumbnailQueue((path) => {
    begun.push(path);
    return new Promise((resolve) => open.set(path, resolve));
  });
  const shown: string[] = [];
  const cancels = many('DCIM', 20).map((path) => queue.request(path, 120, () => shown.push(path)));
  // The queue reads six at a time, so photos 0 to 5 have begun and 14 are waiting.
  expect(begun).toHaveLength(6);
  // Photo 19 is still waiting and drops out of the queue. Photo 0 has begun, so it is read to the
  // end, but its callback isn't called.
  cancels[19]!();
  cancels[0]!();
  for (const path of ['DCIM/0.jpg', 'DCIM/1.jpg']) open.get(path)!(new Blob());
  // Two finished reads free two places, which go to the latest requests left, 18 and 17.
  await vi.waitFor(() => expect(begun.slice(6)).toEqual(['DCIM/18.jpg', 'DCIM/17.jpg']));
  expect(shown).toEqual(['DCIM/1.jpg']);
  // Copies are kept by path and size, so the one of 120 doesn't answer for 240.
  expect([queue.cached('DCIM/1.jpg', 120), queue.cached('DCIM/1.jpg', 240)]).toEqual([new Blob(), undefined]);
});
