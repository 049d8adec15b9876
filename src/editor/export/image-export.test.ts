/*
 * Tests how pictures get from an editor session, or from finished works, into the album, and what
 * the user is told when some don't. openExport gives an exporter whose album is a list of names
 * and types, and sessionOf a session whose encoder a test can replace. Most cases save, change
 * something and save again, since what an attempt skips depends on what the former one recorded.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { connectionFailed } from '../../net/api-error.ts';
import type { PictureSheetEnd } from '../../platform/dependencies.ts';
import { deferred } from '../../platform/test-dependencies.ts';
import type { MaskMark } from '../pixels/mask-mark.ts';
import type { PicturePlan } from '../pixels/picture-plan.ts';
import type { PictureWork } from '../pixels/picture-work.ts';
import { photo, testSession } from '../session/test-session.ts';
import { exportFormatSpec, exportStamp, sniffImageMime } from './export-format.ts';
import { ImageExport } from './image-export.ts';

/**
 * Months count from 0, so this is 5 December, 09:07, and file names carry 20261205-0907.
 */
const now = new Date(2026, 11, 5, 9, 7);

/** An album that refuses the files in `refused`. `sheetEnds` makes it an iPhone, which saves by a sheet. */
function openExport(refused: Record<string, 'denied' | 'failed'> = {}, sheetEnds?: PictureSheetEnd[]) {
  const album: string[] = [];
  const exporter = new ImageExport({
    clock: { now: () => now.getTime(), elapsed: () => 0 },
    systemServices: {
      async saveImage(_bytes: unknown, name: string, type: string) {
        const short = name.replace('tavlo-20261205-0907-', '');
        // Looked up at each call, so a test can change `refused` between two attempts.
        if (refused[short]) return refused[short];
        album.push(`${short} ${type}`);
        return 'saved';
      },
      openPictureSheet: sheetEnds && (async () => sheetEnds.shift()!),
    } as never,
  });
  onTestFinished(() => exporter.close());
  return { exporter, album, refused };
}

function sessionOf(count: number, encode?: PictureWork['encode']) {
  const { session } = testSession({ work: encode && { encode } });
  // The widths run from 1 to `count`, by which an encoder can tell the pictures apart: width 3 is
  // the third.
  session.syncPickedImages(Array.from({ length: count }, (_, index) => photo(index, `${index + 1}x1`)));
  return session;
}

test('one that fails keeps none back, and the next try saves only what is missing', async () => {
  const { exporter, album, refused } = openExport({ '02.jpg': 'failed' });
  const session = sessionOf(4, async (plan, type) => {
    // Fails while the album has fewer than three entries. In the first attempt it holds just
    // 01.jpg when the third picture's turn comes.
    if ((plan as { width?: number }).width === 3 && album.length < 3) throw new Error('No room.');
    return new Blob(['file'], { type });
  });
  await exporter.saveAllImages(session);
  expect(album).toEqual(['01.jpg image/jpeg', '04.jpg image/jpeg']);
  expect(exporter.errorText.value).toBe('已保存 2 张，有 2 张保存失败（第 2、3 张）。再点保存只补没保存的。');
  refused['03.jpg'] = 'failed';
  // A third entry lets the encoder succeed, so that picture 3 now fails at the album instead.
  album.push('meanwhile');
  await exporter.saveAllImages(session);
  // The same text, though this attempt tried just two pictures and saved none: the two saved
  // before count too, and the numbers are places in the post, not among the missing.
  expect(exporter.errorText.value).toBe('已保存 2 张，有 2 张保存失败（第 2、3 张）。再点保存只补没保存的。');
  for (const name of ['02.jpg', '03.jpg']) delete refused[name];
  // The mark changes the key of the first picture, so its copy in the album no longer counts.
  session.addMark(session.images.peek()[0]!, {} as MaskMark);
  expect(session.images.peek().map((image) => exporter.hasSaved(image))).toEqual([false, false, false, true]);
  // The second call comes while the first is still running. It returns false and adds nothing to
  // the album.
  const all = await Promise.all([exporter.saveAllImages(session), exporter.saveAllImages(session)]);
  expect(all).toEqual([true, false]);
  expect(session.images.peek().every((image) => exporter.hasSaved(image))).toBe(true);
  // The first picture was edited since, and is saved again.
  expect(album.slice(3)).toEqual(['01.jpg image/jpeg', '02.jpg image/jpeg', '03.jpg image/jpeg']);
  expect(exporter.errorText.value).toBe('');
  exporter.setFormat('png');
  await exporter.saveAllImages(session);
  // Six entries came before. The export in JPEG was complete, and the format is a new one, so no
  // picture is skipped.
  expect(album.slice(6)).toHaveLength(4);
});

test('what is done while the files are written belongs to the next time', async () => {
  const { exporter } = openExport();
  const gate = deferred<void>();
  const plans: PicturePlan[] = [];
  const session = sessionOf(2, async (plan, type) => {
    plans.push(plan);
    await gate.promise;
    return new Blob(['file'], { type });
  });
  const [, second] = session.images.peek() as [never, never];
  session.addMark(second, { rect: [0, 0, 1, 1] } as unknown as MaskMark);
  // The pictures are captured before this call first waits, so the mark belongs to this export.
  const saving = exporter.saveAllImages(session);
  await vi.waitFor(() => expect(exporter.progress.value).toEqual({ done: 0, total: 2 }));
  // Takes the mark back while the first file is held at the gate. The second plan is made only
  // afterwards, yet from the captured state, so it still has one mark.
  session.stepMarks(second, -1);
  session.setSeen(false);
  gate.resolve();
  await saving;
  expect(plans[1]).toMatchObject({ kind: 'mask', marks: [{}] });
});

// The names end in .png although WebP is chosen, because they follow the type that the encoder
// returned. A denial for the first file doesn't keep the second from being tried.
test.each([
  [{ '01.png': 'denied' }, '已保存 1 张，其余没有保存。没有存储权限，无法保存。可以在系统设置里允许后再试。'],
  [{ '01.png': 'failed', '02.png': 'failed' }, '保存失败，请稍后重试。'],
] as const)('files that were refused: %j', async (refused, text) => {
  const { exporter, album } = openExport(refused);
  // This browser can only write PNG.
  const session = sessionOf(2, async () => new Blob(['file'], { type: 'image/png' }));
  exporter.setFormat('webp');
  await exporter.saveAllImages(session);
  expect([exporter.errorText.value, album.length]).toEqual([text, 2 - Object.keys(refused).length]);
});

test('saving can be stopped; what was broken off has not failed', async () => {
  const { exporter, album } = openExport();
  const session = sessionOf(3, async (_plan, type) => {
    // Stops during the second picture. That one and the third, which is never begun, count as left
    // and not as failed.
    if (album.length === 1) exporter.cancel();
    return new Blob(['file'], { type });
  });
  await exporter.saveAllImages(session);
  expect(exporter.errorText.value).toBe('已保存 1 张，还有 2 张没有保存。再点保存只补没保存的。');
});

test("pictures are not saved before the user has done so in the phone's own sheet", async () => {
  // Each attempt uses up one end of the sheet. After 'closed' no picture is recorded as saved, so
  // the second attempt offers both again.
  const { exporter } = openExport({}, ['closed', 'done']);
  const session = sessionOf(2);
  const isSaved = () => session.images.peek().map((image) => exporter.hasSaved(image));
  expect([await exporter.saveAllImages(session), isSaved()]).toEqual([false, [false, false]]);
  expect(exporter.errorText.value).toBe('还有 2 张没有保存。再点保存只补没保存的。');
  expect([await exporter.saveAllImages(session), isSaved()]).toEqual([true, [true, true]]);
  expect(exporter.errorText.value).toBe('');
});

test('a download that hangs can be stopped too', async () => {
  const { exporter } = openExport();
  const saving = exporter.saveWorkImages([{ workId: 'a', imageUrl: '/a' }], () => new Promise(() => {}));
  // The progress appears after the attempt has made its own AbortController. An earlier cancel()
  // would abort the former one, and this download would hang on.
  await vi.waitFor(() => expect(exporter.progress.value).toBeDefined());
  exporter.cancel();
  await saving;
  expect(exporter.errorText.value).toContain('还有 1 张没有保存');
});

test('works are saved as the service has them, those without a picture left out', async () => {
  const { exporter, album } = openExport();
  const works = ['/a', '', '/lost', '/b'].map((imageUrl, id) => ({ workId: `w${id}`, imageUrl }));
  const fetchFile = async (workId: string) => {
    if (workId === 'w2') throw connectionFailed();
    return new Blob([workId === 'w0' ? 'GIF89a' : 'xxxx']);
  };
  await exporter.saveWorkImages(works, fetchFile);
  expect(album).toEqual(['tavlo-w0.gif image/gif', 'tavlo-w3.jpg image/jpeg']);
  // The work without a picture is dropped before counting, so w2 is the second and not the third.
  expect(exporter.errorText.value).toContain('有 1 张保存失败（第 2 张）');
});

test('formats and names', () => {
  expect(exportFormatSpec('tiff')).toEqual({ type: 'image/jpeg', quality: 0.9 });
  expect(exportStamp(now)).toBe('20261205-0907');
  // Four zero bytes match no known picture type, and JPEG is the fallback.
  expect(sniffImageMime(new Uint8Array(4))).toBe('image/jpeg');
});
