import { signal } from '@preact/signals';
import { expect, test } from 'vitest';
import { ChromiumCacheFolder } from '../platform/cache-folder.ts';
import { showView } from '../ui/layers/show-view.ts';
import { connectImages, RemoteImage } from '../ui/pictures/images.tsx';
import { ImageLoader } from './image-loader.ts';

const errorPage = new TextEncoder().encode('<h1>Sign in to this network</h1>');

async function drawPicture(): Promise<Uint8Array<ArrayBuffer>> {
  const canvas = new OffscreenCanvas(3, 2);
  canvas.getContext('2d')?.fillRect(0, 0, 1, 1);
  return new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer());
}

test('an error page in place of a picture is fetched once more, and again by the next view', async () => {
  const replies = [errorPage, errorPage, errorPage, await drawPicture()];
  let fetched = 0;
  const folder = new ChromiumCacheFolder('test_images');
  const loader = new ImageLoader(async () => replies[fetched++] ?? errorPage, folder);
  connectImages({
    addressInMemory: (url) => loader.addressInMemory(url),
    load: (url, priority) => loader.load(url, priority),
    retain: (url) => loader.retain(url),
    release: (url) => loader.release(url),
    drop: (url, address) => loader.drop(url, address),
    resolveLink: () => undefined,
    isGuest: signal(false),
    lowDataMode: signal(false),
  });
  const view = () => showView(<RemoteImage url={new URL('https://tavlo.test/a.jpg')} />);
  view();
  await expect.poll(() => fetched).toBe(2);
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(fetched).toBe(2);

  const next = view();
  await expect.poll(() => next.querySelector('img')?.naturalWidth).toBe(3);
  expect(fetched).toBe(4);
  await loader.clearAll();
});
