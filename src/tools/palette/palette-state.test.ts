/*
 * Checks the palette's state with a faked album, network and colour reader, while the image loader
 * and the list of works are the real ones. Pictures are short texts, so a test can tell by a
 * single number which one is shown. The download is answered by hand, which lets a test finish a
 * slow picture after a quick one.
 */
import { expect, test, vi } from 'vitest';
import { fetchImageBytes } from '../../images/fetch-image.ts';
import { ImageLoader } from '../../images/image-loader.ts';
import type { Rgb } from '../../images/pixels/rgb.ts';
import type { PickedImage } from '../../platform/dependencies.ts';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import { PaletteState } from './palette-state.ts';

/** A picture is a text here, which begins with the red of its only colour; other texts can't be read. */
async function openPalette(works?: () => TestAnswer) {
  // Any request but the one for the works waits for this promise, until the test resolves it.
  const download = deferred<TestAnswer>();
  const { app } = await testApp(({ url }) =>
    url.pathname === '/api/profile/works' ? works!() : download.promise,
  );
  // Texts waiting to be picked: `pick` adds one at the end just before the state asks, and
  // `pickImages` takes the first.
  const picks: string[] = [];
  const pickImages = async () => [{ blob: new Blob([picks.shift()!]) } as PickedImage];
  const images = new ImageLoader((url, signal) => fetchImageBytes(app.api, url, signal));
  const state = new PaletteState({ ...app, images, deps: { ...app.deps, pickImages } }, async (picture) => {
    const red = Number.parseInt(await picture.text(), 10);
    if (Number.isNaN(red)) throw new Error('no picture');
    return { colours: red ? [[red, 0, 0] as Rgb] : [], preview: picture };
  });
  const pick = (text: string) => {
    picks.push(text);
    return state.pickAlbumImage();
  };
  // The red of the first colour and the error text; red is undefined without a picture and for one
  // without colours.
  const shown = () => [state.picture.value?.colours[0]?.[0], state.errorText.value];
  return { state, download, pick, shown };
}

/**
 * The second work is taken down, so the list may offer just `a`.
 */
const items = [
  { image_id: 'a', thumb_url: '', image_url: '/a.webp' },
  { image_id: 'b', taken_down: true },
];

test('a file that cannot be read says so and leaves the former colours', async () => {
  const { state, pick, shown } = await openPalette();
  await pick('9');
  await pick('text');
  expect(shown()).toEqual([9, '这张图读不出来，换一张试试。']);
  await pick('7');
  expect([...shown(), state.isReading.value]).toEqual([7, '', false]);
  // A fully transparent picture has no colours.
  await pick('0');
  // Unlike the unreadable file above, this picture was read, so it replaces the former one and 7
  // is gone.
  expect(shown()).toEqual([undefined, '这张图读不出来，换一张试试。']);
});

test('of two quick choices the last one counts, however slow the first is', async () => {
  const { state, download, pick, shown } = await openPalette(() => ({ json: { ok: true, items } }));
  state.toggleWorks();
  await vi.waitFor(() => expect(state.works.reply.value?.map(({ imageId }) => imageId)).toEqual(['a']));
  // Not awaited: the download is still open, and the list must close before it ends.
  const first = state.chooseWork(state.works.reply.value![0]!);
  expect(state.areWorksShown.value).toBe(false);
  await pick('7');
  download.resolve({ text: '9' });
  await first;
  expect([...shown(), state.isReading.value]).toEqual([7, '', false]);
});

test('works that did not come can be asked for again, and a lost picture says why', async () => {
  // The handler reads this variable at each request, so a new value here changes the next answer.
  let answer: TestAnswer = { status: 503, json: { ok: false, message: '忙' } };
  const { state, download, shown } = await openPalette(() => answer);
  state.toggleWorks();
  await vi.waitFor(() => expect(state.works.loadError.value).toBe('忙'));
  answer = { json: { ok: true, items } };
  await state.works.load();
  download.resolve({ fault: 'socket' });
  await state.chooseWork(state.works.reply.value![0]!);
  expect(shown()).toEqual([undefined, expect.stringContaining('网络')]);
});
