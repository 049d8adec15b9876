/*
 * Tests the viewer in a real browser, with fingers, taps and pictures that arrive only when a test
 * says so. connectPictures puts its own source behind the image components, and openFirst uses it
 * to open work a of a list of two. The tests then look at the document itself: which picture is
 * current, how many images it holds and how far it is enlarged. Since pictures and movements take
 * time, most states are polled for rather than read once.
 */
import { signal } from '@preact/signals';
import { expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { deferred } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import { layers } from '../../ui/layers/layer-stack.ts';
import { LayerHost } from '../../ui/layers/layers.tsx';
import { connectImages } from '../../ui/pictures/images.tsx';
import { dragFinger, moveFingers, showView } from '../../ui/test-view.ts';
import { worksOf } from '../work-store.ts';
import { openImageViewer } from './open-image-viewer.tsx';

/** A picture file of 300 × 200 pixels. */
async function drawPicture(): Promise<string> {
  const canvas = new OffscreenCanvas(300, 200);
  canvas.getContext('2d')!.fillRect(0, 0, 300, 200);
  return URL.createObjectURL(await canvas.convertToBlob());
}

/** Pictures of lists are in memory. All others load or fail when the test says so. */
async function connectPictures(listed: readonly string[]) {
  // The keys are path names, as both functions below get a resolved address and look at its path
  // alone.
  const held = new Map(await Promise.all(listed.map(async (link) => [link, await drawPicture()] as const)));
  // Loads that have been asked for, each waiting until `arrive` or `fail` settles it.
  const coming = new Map<string, ReturnType<typeof deferred<void>>>();
  connectImages({
    addressInMemory: ({ pathname }) => held.get(pathname),
    load: ({ pathname }) => {
      const load = deferred<void>();
      coming.set(pathname, load);
      return load.promise;
    },
    retain: () => {},
    release: () => {},
    drop: () => {},
    resolveLink: (link) => new URL(link, 'https://tavlo.test'),
    isGuest: signal(false),
    lowDataMode: signal(false),
  });
  // A test may be ahead of the viewer, so both functions first wait until the link has been asked
  // for.
  const isWanted = (link: string) => expect.poll(() => coming.has(link)).toBe(true);
  return {
    async arrive(link: string) {
      await isWanted(link);
      // The file has to be in memory before the load resolves, because addressInMemory is where it
      // is then found.
      held.set(link, await drawPicture());
      coming.get(link)!.resolve();
    },
    async fail(link: string) {
      await isWanted(link);
      coming.get(link)!.reject(new Error('No network'));
      // Forgetting the failed load makes a later `arrive` wait for the new request of a retry
      // instead of settling the old one again.
      coming.delete(link);
    },
  };
}

/** The first of two works in a list that has shown small pictures of both. */
async function openFirst() {
  const pictures = await connectPictures(['/a-small', '/b-small']);
  const { app } = await testApp(({ url }) => {
    const id = url.pathname.split('/').at(-2);
    // a has only a next work and b only a previous one.
    const beside = id === 'a' ? { next_id: 'b' } : { prev_id: 'a' };
    return { json: { image_id: id, ...beside, image: { display_url: `/${id}-large` } } };
  });
  const works = worksOf(app.api);
  // Both works are stored with their small files, so b too has a picture at once when one turns to
  // it.
  const [work] = ['a', 'b'].map((id) => works.put({ image_id: id, thumb_url: `/${id}-small` }, works.asking));
  showView(<LayerHost>{null}</LayerHost>);
  onTestFinished(() => layers.closeAll());
  const closing = openImageViewer(app, { work: work!, source: 'search' });
  await expect.element(page.getByTestId('viewer-share')).toBeVisible();
  // Taps are ignored for a moment after the viewer has opened.
  await expect.poll(() => document.querySelector('[class*="shield"]')).toBeNull();
  // `closing` is handed on without waiting, as it resolves only when the viewer is closed.
  return { ...pictures, closing };
}

/**
 * Looked up anew at each call, because the mark moves to another element when one turns.
 */
const inView = () => document.querySelector('[data-current]')!;
/**
 * The `a` of the matrix is its horizontal scale: 1 as the picture fits, 3 at three times that
 * size.
 */
const scale = () =>
  new DOMMatrix(getComputedStyle(inView().querySelector('[data-testid="zoomed"]')!).transform).a;
/**
 * The fingers move from 80 to 240 pixels apart around x = 200, which makes the picture three times
 * as large.
 */
const pinch = () =>
  moveFingers(
    ...[40, 60, 80, 100, 120].map((span) => [[200 - span, 400] as const, [200 + span, 400] as const]),
  );

test('the picture from the list stands at once, and a sharper one moves nothing that is zoomed', async () => {
  const { arrive, fail, closing } = await openFirst();
  // Only the small file from the list is there; the large one is still held back.
  expect(inView().querySelectorAll('img')).toHaveLength(1);
  await pinch();
  await expect.poll(scale).toBeCloseTo(3, 1);
  const former = inView().querySelector('img')!;
  await fail('/a-large');
  await userEvent.click(page.getByTestId('viewer-retry'));
  await arrive('/a-large');
  await expect.poll(() => former.isConnected).toBe(false);
  // The sharper image has replaced the former one, and the zoom has survived the exchange.
  expect([inView().querySelectorAll('img').length, Math.round(scale())]).toEqual([1, 3]);
  await userEvent.click(page.getByTestId('viewer-close'));
  await closing;
});

test('a finger leads to the next picture and back; a zoomed one it moves', async () => {
  await openFirst();
  // Kept to compare by identity: the last check passes only if the same element is current again.
  const first = inView();
  await dragFinger([300, 400], [100, 400]);
  await expect.poll(() => inView() === first).toBe(false);
  expect(inView().querySelectorAll('img')).toHaveLength(1);
  await pinch();
  await dragFinger([100, 400], [300, 400]);
  // The picture is enlarged, so the same drag that would otherwise lead back moves the picture
  // within the stage.
  expect(inView() === first).toBe(false);
  // The fingers close from 300 to 20 pixels apart. That would shrink the picture from 3 to 0.2,
  // but it stops at 1, and a single finger can turn again.
  await moveFingers(
    [
      [100, 400],
      [300, 400],
    ],
    [
      [190, 400],
      [210, 400],
    ],
  );
  await expect.poll(scale).toBe(1);
  await dragFinger([100, 400], [300, 400]);
  await expect.poll(() => inView() === first).toBe(true);
});
