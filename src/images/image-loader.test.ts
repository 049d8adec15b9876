/*
 * Drives an `ImageLoader` with downloads that the tests finish by hand, and checks sharing, order,
 * cancelling, the bounds of memory and disk, and clearing. The usual path is to call `load`, wait
 * a `turn` until the download shows up in `started`, finish it there, and then await the load.
 * Tests that need a disk pass a `MemoryFolder`, some with a held-back read or write to bring about
 * a certain overlap.
 */
import { expect, test, vi } from 'vitest';
import { connectionFailed } from '../net/api-error.ts';
import type { CacheFolder } from '../platform/cache-folder.ts';
import { deferred, MemoryFolder } from '../platform/test-dependencies.ts';
import { ImageLoadCancelled } from './download-queue.ts';
import { imageCacheKey, pictureAddress } from './image-cache-key.ts';
import { ImageLoader } from './image-loader.ts';

type Bytes = Uint8Array<ArrayBuffer>;
const picture = (name: string | number) => new URL(`https://www.tavlo.test/${name}.jpg`);
const fileOf = (name: string) => imageCacheKey(pictureAddress(picture(name)));
/**
 * A timer runs after the promise callbacks that are already due. Without this wait `started` would
 * still be empty, because the loader awaits its disk check before it queues a download.
 */
const turn = () => new Promise((resolve) => setTimeout(resolve));

/** A loader whose downloads the test finishes itself, in the order they started. */
function slowLoader(folder?: CacheFolder) {
  const started: { name: string; signal: AbortSignal; finish: (bytes: Bytes) => void }[] = [];
  const loader = new ImageLoader((url, signal) => {
    const { promise, resolve } = deferred<Bytes>();
    // Cuts the leading slash and `.jpg`, so `/a.jpg` is listed as `a`; names make sense only for
    // addresses from `picture`.
    started.push({ name: url.pathname.slice(1, -4), signal, finish: resolve });
    return promise;
  }, folder);
  return { loader, started, names: () => started.map((one) => one.name) };
}

test('two views of one picture share its download, which goes on while one of them stays', async () => {
  const { loader, started } = slowLoader();
  loader.retain(picture(1));
  loader.retain(picture(1));
  const loads = [loader.load(picture(1)), loader.load(picture(1))];
  await turn();
  // The count of views falls from 2 to 1, so the shared download must not be aborted.
  loader.release(picture(1));
  expect(started.map((one) => one.signal.aborted)).toEqual([false]);
  const bytes = new Uint8Array([1, 2]);
  started[0]?.finish(bytes);
  expect(await Promise.all(loads)).toEqual([bytes, bytes]);
  // Bytes instead of a promise prove that the picture came from memory.
  expect(loader.load(picture(1))).toBeInstanceOf(Uint8Array);
});

test.each(['1.jpg', 'u/lin/media/4'])(
  'a picture on the screen stays at hand when the app changes over to the other name of the service: %s',
  async (path) => {
    const { loader, started } = slowLoader();
    const [before, after] = [
      new URL(`https://www.tavlo.test/${path}`),
      new URL(`https://tavlo.test/${path}`),
    ];
    loader.retain(before);
    const load = loader.load(before);
    await turn();
    started[0]?.finish(new Uint8Array([1]));
    await load;
    // For a replaceable address, `release` puts off forgetting to a microtask. `retain` has to
    // follow without an await in between: both addresses have the same key, so the microtask finds
    // a view and keeps the bytes.
    loader.release(before);
    loader.retain(after);
    await turn();
    expect(loader.load(after)).toEqual(new Uint8Array([1]));
  },
);

test('four load at a time, two with low data; priority goes first, what nobody wants is dropped', async () => {
  const { loader, started, names } = slowLoader();
  const loads = Array.from({ length: 8 }, (_, index) => {
    loader.retain(picture(index));
    // Turns a rejection into a value, so that cancelled loads can be compared later and don't end
    // as unhandled rejections.
    return Promise.resolve(loader.load(picture(index))).catch((error: unknown) => error);
  });
  await turn();
  expect(names()).toEqual(['0', '1', '2', '3']);
  void loader.load(picture('now'), true);
  await turn();
  loader.release(picture(4));
  // Picture 4 only waited, so dropping it frees no slot. Picture 0 was running: its slot goes to
  // `now`, which had been put at the front.
  loader.release(picture(0));
  await turn();
  expect(await loads[4]).toBeInstanceOf(ImageLoadCancelled);
  expect(started[0]?.signal.aborted).toBe(true);
  expect(names().slice(4)).toEqual(['now']);
  loader.lowDataMode = true;
  // Pictures 1, 2, 3 and `now` are running. Finishing two leaves two, which is the new limit, so
  // nothing starts until 3 ends as well; then 5 is next, since 4 was dropped.
  for (const one of started.slice(1, 3)) one.finish(new Uint8Array(1));
  await turn();
  expect(names().slice(5)).toEqual([]);
  started[3]?.finish(new Uint8Array(1));
  await turn();
  expect(names().slice(5)).toEqual(['5']);
});

test('a picture that waits, or is still looked for on the disk, moves forward when it is opened', async () => {
  const { loader, started, names } = slowLoader(new MemoryFolder());
  for (const name of [1, 2, 3, 4, 'a', 'b', 'c']) void loader.load(picture(name));
  await turn();
  void loader.load(picture('c'), true);
  void loader.load(picture('d'));
  void loader.load(picture('e'));
  // `e` is still being looked for on the disk and is not in the queue yet, so only its wish is
  // marked urgent. It enters at the front afterwards, ahead of `c`, which was moved there earlier;
  // `d` goes to the end.
  void loader.load(picture('e'), true);
  await turn();
  for (const one of started.slice(0, 3)) one.finish(new Uint8Array(1));
  await turn();
  expect(names().slice(4)).toEqual(['e', 'c', 'a']);
});

test('the disk keeps pictures over a restart and stays within its bounds', async () => {
  const folder = new MemoryFolder();
  const mebibyte = 2 ** 20;
  folder.files.set('old', { bytes: new Uint8Array(20 * mebibyte), modified: 1 });
  folder.files.set('older', { bytes: new Uint8Array(10 * mebibyte), modified: 0 });
  folder.files.set('new', { bytes: new Uint8Array(80 * mebibyte), modified: 50 });
  // An empty file counts as not stored, so this picture is downloaded despite its entry.
  folder.files.set(fileOf('empty'), { bytes: new Uint8Array(0), modified: 60 });
  const first = slowLoader(folder);
  const load = first.loader.load(picture('empty'));
  await turn();
  // 110 MiB are stored already, and 15 more make 125, above the limit of 120. Trimming goes by age
  // down to at most 96: `older` leaves 115, `old` leaves 95, and `new` stays.
  first.started[0]?.finish(new Uint8Array(15 * mebibyte));
  await load;
  await turn();
  expect([...folder.files.keys()]).toEqual(['new', fileOf('empty')]);
  const second = slowLoader(folder);
  expect(await second.loader.load(picture('empty'))).toHaveLength(15 * mebibyte);
  expect(second.started).toEqual([]);
});

test('storing a picture does not look through all that are stored', async () => {
  const folder = new MemoryFolder();
  const list = vi.spyOn(folder, 'list');
  const { loader, started } = slowLoader(folder);
  for (const name of ['a', 'b', 'c']) {
    const load = loader.load(picture(name));
    await turn();
    started.at(-1)?.finish(new Uint8Array(9));
    await load;
    await turn();
  }
  // The first write lists the folder because its size is unknown; the next two only add 9 bytes
  // each to the known sum.
  expect([folder.files.size, list.mock.calls.length]).toEqual([3, 1]);
});

test('a picture that is wanted again right after it was given up loads anew', async () => {
  const { loader, started } = slowLoader();
  loader.retain(picture(1));
  const first = loader.load(picture(1));
  await turn();
  loader.release(picture(1));
  loader.retain(picture(1));
  // `release` has already removed the cancelled load, so this starts another one. When the first
  // ends, it compares its own `wish` and leaves the newer entry alone.
  const second = loader.load(picture(1));
  await expect(first).rejects.toBeInstanceOf(ImageLoadCancelled);
  await turn();
  started[1]?.finish(new Uint8Array(3));
  expect(await second).toHaveLength(3);
});

test('memory drops the picture not used for the longest time, but none that is shown', async () => {
  const { loader, started } = slowLoader();
  const load = async (name: string) => {
    const result = loader.load(picture(name));
    await turn();
    // Three pictures of 9 MiB make 27, above the limit of 24. `shown` is the oldest but has a
    // view, so `a` goes and 18 MiB remain.
    started.at(-1)?.finish(new Uint8Array(9 * 2 ** 20));
    await result;
  };
  loader.retain(picture('shown'));
  for (const name of ['shown', 'a', 'b']) await load(name);
  const inMemory = (name: string) => loader.load(picture(name)) instanceof Uint8Array;
  expect([inMemory('shown'), inMemory('b')]).toEqual([true, true]);
  expect(await loader.cacheSizeBytes()).toBe(18 * 2 ** 20);
  await loader.clearAll();
  expect(await loader.cacheSizeBytes()).toBe(0);
});

test('clearing empties the disk also while a picture is being stored, and loads anew what is waited for', async () => {
  const folder = new MemoryFolder();
  const stored = deferred<void>();
  // Holds the write open, so that `clearAll` arrives in the middle of it. Its removal must wait
  // for the write, or the file would appear after the folder was emptied.
  folder.write = async (name, bytes) => {
    await stored.promise;
    folder.files.set(name, { bytes: bytes as Bytes, modified: 1 });
  };
  const { loader, started } = slowLoader(folder);
  void loader.load(picture('stored'));
  loader.retain(picture('shown'));
  const shown = loader.load(picture('shown'));
  await turn();
  started[0]?.finish(new Uint8Array(5));
  await turn();
  const cleared = loader.clearAll();
  await turn();
  stored.resolve();
  await cleared;
  expect(folder.files.size).toBe(0);
  // The finished download is not aborted. The one for `shown` is, and starts again because a view
  // still retains it.
  expect(started.map(({ name, signal }) => [name, signal.aborted])).toEqual([
    ['stored', false],
    ['shown', true],
    ['shown', false],
  ]);
  // The promise from before the clearing follows the new load, so its caller gets these bytes
  // without asking again.
  started[2]?.finish(new Uint8Array(7));
  expect(await shown).toHaveLength(7);
});

test('a picture that is read from the disk, or asked for, while that is cleared does not come back', async () => {
  const folder = new MemoryFolder();
  const bytes = new Uint8Array([1]);
  folder.files.set(fileOf('seen'), { bytes, modified: 1 });
  folder.files.set(fileOf('next'), { bytes, modified: 2 });
  const reading = deferred<void>();
  const read = folder.read.bind(folder);
  // Reads the file first and then holds it back, so the loader receives bytes that were deleted in
  // the meantime. It has to discard them because a clearing began after its load did.
  folder.read = async (name) => {
    const file = await read(name);
    await reading.promise;
    return file;
  };
  const { loader, names } = slowLoader(folder);
  loader.retain(picture('seen'));
  void loader.load(picture('seen'));
  await turn();
  const cleared = loader.clearAll();
  loader.retain(picture('next'));
  // Asked for while the removal is under way, so the folder is not read and the picture goes
  // straight to the download.
  void loader.load(picture('next'));
  reading.resolve();
  await cleared;
  await turn();
  expect([loader.addressInMemory(picture('seen')), loader.addressInMemory(picture('next'))]).toEqual([
    undefined,
    undefined,
  ]);
  // Pictures that are still shown are requested again: they may be public.
  expect(names().toSorted()).toEqual(['next', 'seen']);
});

test('a picture that another one may replace is asked for anew by each view, and kept for times without network', async () => {
  const folder = new MemoryFolder();
  const url = new URL('https://www.tavlo.test/u/lin/media/4');
  const service = { tag: 'a', isThere: true };
  const asked: (string | undefined)[] = [];
  // With a `fetchIfChanged` given, a replaceable address must not go through the plain fetch.
  const never = () => Promise.reject(new Error('asked without its tag'));
  const loader = new ImageLoader(never, folder, async (_url, _signal, tag) => {
    asked.push(tag);
    if (!service.isThere) throw connectionFailed();
    return tag === service.tag
      ? undefined
      : { tag: service.tag, bytes: new TextEncoder().encode(service.tag) };
  });
  const view = async () => {
    loader.retain(url);
    const bytes = await loader.load(url);
    // Lets the write to disk finish, since the next view takes the tag from the stored file.
    await turn();
    loader.release(url);
    return new TextDecoder().decode(bytes as Bytes);
  };
  expect([await view(), await view()]).toEqual(['a', 'a']);
  service.tag = 'b';
  expect(await view()).toBe('b');
  service.isThere = false;
  expect(await view()).toBe('b');
  // The first view has nothing stored and sends no tag. The second and third send `a`, and the
  // third gets `b` in return. The last sends `b`, fails to connect and falls back to the stored
  // bytes.
  expect(asked).toEqual([undefined, 'a', 'a', 'b']);
});
