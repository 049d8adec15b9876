/*
 * Checks which of a work's files gets saved and which preview the picture list shows, using a real
 * session whose files are texts naming their own size. Plans come from session.sources.plan, and
 * textOf turns each into a string that tells which file was picked. The first tests plan bare
 * snapshots, the next ones change the service's replies beneath a picture already in the list, and
 * the last ones follow previews through failures, late results and an unseen editor. Replies are
 * looked up at each request, so writing to a test's files or details object changes what the
 * session hears next.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { deferred } from '../../platform/test-dependencies.ts';
import type { JsonObject } from '../../values/json.ts';
import type { MaskMark } from '../pixels/mask-mark.ts';
import type { PicturePlan } from '../pixels/picture-plan.ts';
import type { ScreenPicture } from '../pixels/screen-picture.ts';
import type { EditorImage } from './editor-image.ts';
import type { EditorSession } from './editor-session.ts';
import { unreadableText } from './picture-previews.ts';
import { beforeMarks } from './recipes.ts';
import { photo, pickedWork, screenPicture, testSession } from './test-session.ts';

/**
 * A plan that isn't a file yields its kind, so a wrong kind fails the comparison with a readable
 * word instead of throwing.
 */
const textOf = async (plan: PicturePlan) => (plan.kind === 'file' ? plan.file.text() : plan.kind);
const work: JsonObject = {
  image_url: '/small',
  media_sources: { high: '/high' },
  original_url: '/large',
  original_viewable: true,
};
/**
 * The three sizes have the same shape apart from rounding: 1080/720 is 1.5, 2560/1707 and
 * 4000/2667 are just below it. They therefore count as one picture at different sizes, and a test
 * that needs another picture has to change the shape.
 */
const small = '1080x720';
const high = '2560x1707';
const large = '4000x2667';

// The third column is what the link of the original replies with. The original is saved if it is
// allowed, readable and shaped like the shown picture. 4000x3000 has a ratio of 1.33 instead of
// 1.5, and 2667x4000 is upright, so both give way to the high file. A permission of 1 doesn't
// count, as it isn't true. In the last case the high and large files exist, but the details don't
// link to them.
test.each<[string, JsonObject, string | number, string]>([
  ['the original', work, large, large],
  [
    'it is shown at its largest, when the original may not be seen',
    { ...work, original_viewable: 1 },
    large,
    high,
  ],
  ['the same, when no browser reads it', { ...work, original_browser_viewable: false }, large, high],
  ['the same, when the original shows more', work, '4000x3000', high],
  ['the same, when the original lies on its side', work, '2667x4000', high],
  ['the same, when the original is gone', work, 404, high],
  ['the same, when the original is no picture', work, 'text', high],
  ['it is usually shown, when there is nothing larger', { image_url: '/small' }, large, small],
])('a work is saved as %s', async (_, detail, original, saved) => {
  const files = { '/small': small, '/high': high, '/large': original };
  const { session } = testSession({ details: { a: detail }, files });
  const snapshot = { pictureId: 'w:a', source: pickedWork('a').source, recipe: undefined };
  expect(await textOf(await session.sources.plan(snapshot))).toBe(saved);
});

// The shapes decide here too. 960/69 is 13.91, 9540/686 is 13.91 and 15000/1080 is 13.89, which is
// close enough to be the same picture. In the last case 960/70 and 9476/691 are both 13.71, so the
// original is taller for its width and shows something more.
test.each([
  ['large enough to be read', '69x960', '686x9540', 404, '686x9540'],
  ['as the original', '69x960', '686x9540', '1080x15000', '1080x15000'],
  ['without what the original shows above it', '70x960', '691x9476', '1080x15000', '691x9476'],
])('a long work is saved %s', async (_, shown, high, original, saved) => {
  const files = { '/small': shown, '/high': high, '/large': original };
  const { session } = testSession({ details: { a: work }, files });
  const snapshot = { pictureId: 'w:a', source: pickedWork('a').source, recipe: undefined };
  expect(await textOf(await session.sources.plan(snapshot))).toBe(saved);
});

// Unlike the 404 above, which settles that the original is gone, these statuses leave the question
// open. The plan then fails rather than falling back to a smaller file.
test.each([429, 503])(
  'the file on which something was drawn stays, whatever the service has after a %i',
  async (status) => {
    const files: Record<string, string | number> = { '/small': small, '/large': status };
    const { session, asked } = testSession({ details: { a: work }, files });
    const snapshot = { pictureId: 'w:a', source: pickedWork('a').source, recipe: undefined };
    // Without a reply it isn't clear which file will be saved.
    await expect(session.sources.plan(snapshot)).rejects.toThrow('图片加载失败。');
    files['/large'] = large;
    const first = await session.sources.plan(snapshot);
    // If the file were fetched again, its text would now differ by one pixel of height.
    files['/large'] = '4000x2668';
    expect(await session.sources.plan(snapshot, false)).toBe(first);
    // The second plan asks again just for the original, whose request had failed. The third asks
    // for the details once more but loads no file, and returns the very object it gave before.
    expect(asked).toEqual(['a', '/small', '/large', '/large', 'a']);
  },
);

/**
 * The cast leaves out the other fields of a mark. That is enough here because the pixel work in
 * these tests doesn't look at marks.
 */
const mark = { rect: [0, 0, 1, 1], width: 0 } as unknown as MaskMark;

/**
 * Plans are asked for the picture without its marks, as the file beneath them is what matters. The
 * work has to stay first in the list for this to find it.
 */
const untouched = (session: EditorSession) => beforeMarks(session.images.peek()[0]!.capture());
const open = (session: EditorSession) => session.sources.plan(untouched(session));
/**
 * Inserts a collage made from the first picture behind it, so that the work is still at index 0
 * afterwards.
 */
const addCollage = (session: EditorSession) => {
  const inputs = [session.images.peek()[0]!.capture()];
  const { template, settings } = session.collage;
  const recipe = { kind: 'collage', inputs, template: template.peek(), settings: settings.peek() } as const;
  const collage = session.newDerivedImage({ kind: 'collage', recipe });
  session.replaceImages(1, [collage], 0);
  session.markEdited(collage, 'collage');
  return collage;
};

// Opening a work isn't enough to tie it to its file. A mark does that, and so does being part of a
// collage for as long as the collage is in the list.
test.each<[string, (session: EditorSession) => unknown, string]>([
  ['is saved as it is now, and shows so', () => {}, '2667x4000'],
  ['was opened for editing, with nothing drawn on it, is too', open, '2667x4000'],
  [
    'was in a collage that is gone again is too',
    async (session) => {
      await open(session);
      session.removeImage(addCollage(session));
    },
    '2667x4000',
  ],
  [
    'on which something was drawn before stays as it was then',
    async (session) => {
      await open(session);
      session.addMark(session.images.peek()[0]!, mark);
    },
    large,
  ],
  [
    'is in a collage stays as it was then, as a mark on it is one on the collage',
    async (session) => {
      await open(session);
      addCollage(session);
    },
    large,
  ],
])('a work that was turned since it was chosen: one that %s', async (_, use, saved) => {
  const details = { a: work };
  const files: Record<string, string | number> = { '/small': small, '/high': high, '/large': large };
  // Makes a new object for each call, so that the test can tell by identity whether a preview was
  // drawn again.
  const preview = async (file: PicturePlan) => screenPicture(1, 1, await textOf(file));
  const { session } = testSession({ details, files, work: { preview } });
  session.syncPickedImages([pickedWork('a')]);
  onTestFinished(session.previews.follow());
  const shown = () => session.images.peek()[0]!.preview.peek()?.picture;
  await vi.waitFor(() => expect(shown()).toBeDefined());
  const former = shown();
  await use(session);
  // The old links have to fail before the new ones are added, or the loop would break those too.
  // From here on, 4000x2667 can come just from what the session has kept.
  for (const link of Object.keys(files)) files[link] = 404;
  details.a = { image_url: '/small2', original_url: '/large2', original_viewable: true };
  Object.assign(files, { '/small2': '720x1080', '/large2': '2667x4000' });
  expect(await textOf(await session.sources.plan(untouched(session), false))).toBe(saved);
  await vi.waitFor(() => expect(shown()).toBeDefined());
  // If the turned file is saved, the list must show a preview drawn anew. Otherwise the user would
  // see the picture lying the old way.
  if (saved !== large) expect(shown()).not.toBe(former);
  // What is drawn on it from now on is drawn on the same file.
  expect(await textOf(await open(session))).toBe(saved);
});

test('a work that was opened for editing is saved as it is shown when nothing is to be heard of it', async () => {
  const details: Record<string, typeof work> = { a: work };
  const { session } = testSession({ details, files: { '/small': small, '/large': large } });
  session.syncPickedImages([pickedWork('a')]);
  await open(session);
  // The details now come back as undefined, so the answer has to rest on what was learnt when the
  // work was opened.
  delete details.a;
  expect(await textOf(await session.sources.plan(untouched(session), false))).toBe(large);
});

test('one picture that cannot be read leaves the others alone, and can be tried again', async () => {
  const files: Record<string, string | number> = { '/small': 500 };
  const { session } = testSession({ details: { a: { image_url: '/small' } }, files });
  // Three outcomes side by side: "HEIC" isn't a size and so can't be read, the work fails with a
  // 500 and shows the service's message, and the last photo loads.
  session.syncPickedImages([photo(1, 'HEIC'), pickedWork('a'), photo(2)]);
  const undo = session.previews.follow();
  await vi.waitFor(() => expect(session.previews.isLoading.value).toBe(false));
  const problems = () => session.images.peek().map(({ problem }) => problem.peek());
  expect(problems()).toEqual([unreadableText, '图片加载失败。', '']);
  files['/small'] = small;
  session.previews.retry();
  // Trying again helps the work, whose file now loads, but not the photo, whose content is still
  // the same.
  await vi.waitFor(() => expect(problems()).toEqual([unreadableText, '', '']));
  undo();
});

test('a picture without its mark that arrives late does not show instead of the one with it', async () => {
  const late = deferred<ScreenPicture>();
  // Both photos wait for the same promise, so the test decides when their previews arrive.
  const preview = vi.fn(() => late.promise);
  const { session } = testSession({ work: { preview } });
  session.syncPickedImages([photo(1), photo(2)]);
  const [image, next] = session.images.peek() as [EditorImage, EditorImage];
  await session.sources.plan(image.capture());
  onTestFinished(session.previews.follow());
  await vi.waitFor(() => expect(preview).toHaveBeenCalled());
  // Meanwhile the user has selected and marked the picture.
  session.previews.leaveOut(() => image);
  session.addMark(image, mark);
  const marked = screenPicture();
  image.show({ picture: marked, recipe: image.recipe.peek(), side: 960 });
  late.resolve(screenPicture());
  // The second picture's preview comes from the same promise. Once it is there, the late result
  // has arrived, and the check below isn't made too early.
  await vi.waitFor(() => expect(next.preview.peek()).toBeDefined());
  expect(image.preview.peek()?.picture).toBe(marked);
});

test('a picture that cannot be drawn with its new mark no longer shows without it', async () => {
  const preview = vi.fn(async () => screenPicture());
  const { session } = testSession({ work: { preview } });
  session.syncPickedImages([photo(1)]);
  const [image] = session.images.peek() as [EditorImage];
  onTestFinished(session.previews.follow());
  await vi.waitFor(() => expect(image.preview.peek()).toBeDefined());
  // The first preview has to be there before drawing starts to fail, as the test is about an old
  // preview being taken away.
  preview.mockRejectedValue(new Error('No room.'));
  session.addMark(image, mark);
  await vi.waitFor(() => expect(image.problem.peek()).toBe(unreadableText));
  expect(image.preview.peek()).toBeUndefined();
});

test('an editor that nobody sees holds no pictures, but for what still runs', async () => {
  let ended = 0;
  const { session } = testSession({ work: { end: () => void ended++ } });
  session.syncPickedImages([photo(1), photo(2)]);
  session.previews.follow();
  const shown = () => session.images.peek().filter(({ preview }) => preview.peek()).length;
  await vi.waitFor(() => expect(shown()).toBe(2));
  // While the callback runs, hiding the editor frees nothing: both previews stay and the work
  // hasn't ended. Both happen once it has finished, and showing the editor again brings the
  // previews back.
  await session.hold(async () => {
    session.setSeen(false);
    expect([shown(), ended]).toEqual([2, 0]);
  });
  expect([shown(), ended]).toEqual([0, 1]);
  session.setSeen(true);
  await vi.waitFor(() => expect(shown()).toBe(2));
});
