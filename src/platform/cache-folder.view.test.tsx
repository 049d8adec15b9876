/*
 * Writes, replaces, reads and lists files in the browser's own file system, once for each of the
 * two ways in which `BrowserCacheFolder` writes.
 */
import { expect, onTestFinished, test } from 'vitest';
import { BrowserCacheFolder } from './cache-folder.ts';

const bytesOf = (text: string) => new TextEncoder().encode(text);

test.each(['the page', 'workers'])('files are kept where %s may write them', async (who) => {
  const { createWritable } = FileSystemFileHandle.prototype;
  // `write` looks for this method on the handle; without it the bytes go to the worker.
  if (who === 'workers') Reflect.deleteProperty(FileSystemFileHandle.prototype, 'createWritable');
  onTestFinished(() => void Object.assign(FileSystemFileHandle.prototype, { createWritable }));
  const folder = new BrowserCacheFolder(`test of ${who}`);
  onTestFinished(() => folder.clear());

  await Promise.all([folder.write('a', bytesOf('a long text')), folder.write('b', new Blob(['照片']))]);
  // Shorter than the 11 bytes before: a leftover tail would show in the text and in the size.
  await folder.write('a', bytesOf('short'));
  const read = async (name: string) =>
    new TextDecoder().decode(await new BrowserCacheFolder(`test of ${who}`).read(name));
  expect([await read('a'), await read('b')]).toEqual(['short', '照片']);
  expect((await folder.list()).map(({ name, size }) => `${name} ${size}`).sort()).toEqual(['a 5', 'b 6']);
});
