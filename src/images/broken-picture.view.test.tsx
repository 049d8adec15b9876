/*
 * Runs the image loader and the picture views in a browser, with downloads that fail, bring no
 * picture or arrive out of sight. Each test connects a new `ImageLoader` to the views, shows one
 * and then watches the number of downloads or what is drawn. The loaders share one cache folder
 * name, so the tests that draw a picture end with `clearAll`.
 */
import { signal } from '@preact/signals';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { ApiError } from '../net/api-error.ts';
import { BrowserCacheFolder } from '../platform/cache-folder.ts';
import { connectImages, MediaImageView, RemoteImage } from '../ui/pictures/images.tsx';
import { useToldFailure } from '../ui/pictures/told-failure.tsx';
import { showView } from '../ui/test-view.ts';
import { ImageLoader } from './image-loader.ts';

/**
 * The download of these bytes succeeds; it is the decoding as a picture that fails.
 */
const errorPage = new TextEncoder().encode('<h1>Sign in to this network</h1>');

async function drawPicture(): Promise<Uint8Array<ArrayBuffer>> {
  // The width of 3 is what the tests look for in `naturalWidth`, as proof that this picture was
  // decoded.
  const canvas = new OffscreenCanvas(3, 2);
  canvas.getContext('2d')?.fillRect(0, 0, 1, 1);
  return new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer());
}

/** Each download brings what `fetch` gives. */
function connectLoader(fetch: () => Promise<Uint8Array<ArrayBuffer>>): ImageLoader {
  const loader = new ImageLoader(fetch, new BrowserCacheFolder('test_images'));
  connectImages({
    addressInMemory: (url) => loader.addressInMemory(url),
    load: (url, priority) => loader.load(url, priority),
    retain: (url) => loader.retain(url),
    release: (url) => loader.release(url),
    drop: (url, address) => loader.drop(url, address),
    // A link to any other host resolves to `undefined`, which is how a link that may not be
    // followed is played below.
    resolveLink: (link) => (link.startsWith('https://tavlo.test/') ? new URL(link) : undefined),
    isGuest: signal(false),
    lowDataMode: signal(false),
  });
  return loader;
}

test('an error page in place of a picture is fetched once more, and again by the next view', async () => {
  // The first view uses up two error pages; the second gets the third one and then the picture,
  // which makes four downloads.
  const replies = [errorPage, errorPage, errorPage, await drawPicture()];
  let fetched = 0;
  const loader = connectLoader(async () => replies[fetched++] ?? errorPage);
  const view = () => showView(<RemoteImage url={new URL('https://tavlo.test/a.jpg')} />);
  view();
  await expect.poll(() => fetched).toBe(2);
  // The poll ends as soon as the count is 2, so this leaves time for an unwanted third download to
  // show.
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(fetched).toBe(2);

  const next = view();
  await expect.poll(() => next.querySelector('img')?.naturalWidth).toBe(3);
  expect(fetched).toBe(4);
  await loader.clearAll();
});

/**
 * A hook needs a component to run in, so this one spreads the result of `useToldFailure` into the
 * picture.
 */
const Told = (props: { link: string; height?: number }) => (
  <MediaImageView {...props} {...useToldFailure()} />
);

test.each([
  ['a picture', (link: string) => <MediaImageView link={link} />],
  ['one whose place says so', (link: string) => <Told link={link} />],
])('%s that the service could not give for a moment comes without being scrolled away', async (_, draw) => {
  // Only timeouts are faked: a delayed retry can be brought forward, while dates and other timers
  // run on.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Runs after a failed test too, so the fake clock doesn't reach the next one.
  onTestFinished(() => void vi.useRealTimers());
  let fetched = 0;
  const loader = connectLoader(async () => {
    // The count is compared before it grows, so just the first download fails.
    if (fetched++ === 0) throw new ApiError(502, 'http_502', '图片加载失败。');
    return drawPicture();
  });
  const view = showView(draw('https://tavlo.test/c.jpg'));
  // Each attempt moves the clock on by a second, so the test needn't know how long the wait before
  // a new download is.
  await vi.waitFor(() => {
    vi.advanceTimersByTime(1_000);
    expect(view.querySelector('img')?.naturalWidth).toBe(3);
  });
  await loader.clearAll();
});

test('the place of a picture whose link may not be followed says so, and offers nothing in vain', async () => {
  // This download would succeed, so the message can only come from the refused link.
  connectLoader(drawPicture);
  const view = showView(<Told link="https://elsewhere.test/c.jpg" height={9000} />);
  await expect.poll(() => view.textContent).toBe('图片加载失败。');
  // In sight, though the picture would be higher than the screen.
  await expect.element(page.getByText('图片加载失败。')).toBeInViewport();
});

test('a picture that arrives behind another screen is told as shown, though nothing fades there', async () => {
  const loader = connectLoader(drawPicture);
  const onShown = vi.fn();
  const url = new URL('https://tavlo.test/b.jpg');
  // Hidden content isn't rendered, so no transition would run to its end in here; `onShown` must
  // come without one.
  showView(
    <div style={{ contentVisibility: 'hidden' }}>
      <RemoteImage url={url} onShown={onShown} />
    </div>,
  );
  await expect.poll(() => onShown.mock.calls.length).toBe(1);
  await loader.clearAll();
});
