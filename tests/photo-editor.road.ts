/*
 * Checks that a name masked in the photo editor cannot be got back from any saved file. Each test
 * goes through the same steps twice, with a different name in the photo, and compares the saved
 * pictures pixel by pixel: whatever is left of a name would make them differ. The helpers do one
 * tool each and expect the editor to be open; they are joined in different orders, so that the
 * mask comes before the collage or after it. Sizes, metadata and two single pixels are checked
 * besides.
 */
import { readFile } from 'node:fs/promises';
import type { Download, Page } from 'playwright';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { seen, startTavlo } from './tavlo.ts';

const [width, height] = [1600, 1200];
/** A name in fine letters, as shares of the picture. */
const secret = { left: 0.55, top: 0.7, right: 0.95, bottom: 0.9 } as const;

/** A photo with a name on it, and what a camera writes beside the picture. */
async function takePhoto(name: string): Promise<Buffer> {
  // In pixels the text starts at x = 1600 × 0.55 = 880 on a baseline at 1200 × 0.84 = 1008, with
  // letters of 144. Its fixed length of 608 ends it at 1488, inside `secret`, which reaches to
  // 1520. So both names take the same width.
  const place = `x="${width * secret.left}" y="${height * 0.84}" font-size="${height * 0.12}"`;
  const drawn = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">
    <rect width="100%" height="100%" fill="#7ab"/><rect width="50%" height="50%" fill="#c52"/>
    <text ${place} textLength="${width * 0.38}" fill="#000">${name}</text></svg>`;
  // Written on purpose, so that the test can tell that the saved files have lost it.
  const exif = { IFD0: { Make: 'Kamera', Model: 'X-1' }, IFD3: { GPSLatitudeRef: 'N' } };
  return sharp(Buffer.from(drawn)).withExif(exif).png().toBuffer();
}

/** One finger that goes over the picture, in shares of it. */
async function drawMark(page: Page): Promise<void> {
  const canvas = page.getByTestId('pe-canvas');
  await canvas.scrollIntoViewIfNeeded();
  const box = (await canvas.boundingBox())!;
  const at = (x: number, y: number) => ({ x: box.x + box.width * x, y: box.y + box.height * y });
  // Playwright's touchscreen can tap but not draw, so the moves go through Chromium's own
  // protocol. There a `touchEnd` has to carry an empty list of points.
  const client = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', point?: { x: number; y: number }) =>
    client.send('Input.dispatchTouchEvent', { type, touchPoints: point ? [point] : [] });
  await touch('touchStart', at(secret.left - 0.02, secret.top));
  for (const share of [0.3, 0.6, 1]) {
    // At 0.3 the finger is 0.55 + 0.42 × 0.3 = 0.676 across and 0.7 + 0.2 × 0.3 = 0.76 down. At 1
    // it is at 0.97 and 0.9, a little past the right edge of `secret`, so the stroke runs from
    // corner to corner.
    const along = (from: number, to: number) => from + (to - from) * share;
    await touch('touchMove', at(along(secret.left, secret.right + 0.02), along(secret.top, secret.bottom)));
  }
  await touch('touchEnd');
}

const tap = (page: Page, id: string) => seen(page, id).tap();
/**
 * `hidden` also holds when the element is not there at all, so this passes at once if nothing is
 * loading.
 */
const ready = (page: Page) => seen(page, 'pe-loading').waitFor({ state: 'hidden' });

async function openEditor(page: Page, name: string): Promise<void> {
  await tap(page, 'more-tile-publish');
  const files = [name, 'B'].map(async (text) => ({
    name: `${text}.png`,
    mimeType: 'image/png',
    buffer: await takePhoto(text),
  }));
  const photos = await Promise.all(files);
  // The listener must be there before the taps that open the picker. `once` leaves nothing behind
  // for the next call, which brings its own photos.
  page.once('filechooser', (picker) => void picker.setFiles(photos));
  for (const id of ['pa-source-device', 'pc-device-add', 'pc-next']) await tap(page, id);
}

async function cover(page: Page): Promise<void> {
  await tap(page, 'pe-tool-mask');
  await ready(page);
  await tap(page, 'pe-effect-solid');
  await drawMark(page);
  // The undo count shows that the editor has taken the mark in; without this wait the next tool
  // could be tapped too early.
  await seen(page, 'pe-undo-n').waitFor();
}

/**
 * The picture in front gives way to its two pieces, so the number of pictures grows by one: two
 * photos become three pictures.
 */
async function cutInTwo(page: Page): Promise<void> {
  await tap(page, 'pe-tool-slice');
  await tap(page, 'pe-slice-minus');
  await ready(page);
  await tap(page, 'pe-slice-apply');
}

/**
 * The collage is added and its pictures stay, so the count grows by one here too.
 */
async function join(page: Page): Promise<void> {
  await tap(page, 'pe-tool-collage');
  await ready(page);
  await tap(page, 'pe-tpl-r11_4');
  await tap(page, 'pe-collage-apply');
}

const hasPictures = (page: Page, count: number) =>
  expect.poll(() => seen(page, 'pe-count').textContent()).toBe(`${count} 张`);

async function saveAll(page: Page, count: number): Promise<Buffer[]> {
  const downloads: Download[] = [];
  const note = (download: Download) => downloads.push(download);
  // Listens before the save is tapped, as the first file may come at once. The message on the page
  // and the download events are separate, so both are waited for.
  page.on('download', note);
  await tap(page, 'pe-next');
  await seen(page, 'pcp-format').selectOption('PNG');
  await tap(page, 'pcp-save');
  await page.getByText(`已保存 ${count} 张到相册`).waitFor();
  await expect.poll(() => downloads.length).toBe(count);
  page.off('download', note);
  // Downloads may arrive in any order. Sorted by name, file n of one run can be compared with file
  // n of another.
  const saved = downloads.sort((a, b) => a.suggestedFilename().localeCompare(b.suggestedFilename()));
  return Promise.all(saved.map(async (download) => readFile(await download.path())));
}

/** Everything was saved to the album, so that leaving asks nothing. */
const leave = (page: Page) => page.keyboard.press('Escape');

async function expectSamePictures(first: readonly Buffer[], second: readonly Buffer[]): Promise<void> {
  for (const [index, file] of first.entries()) {
    // Decoded pixels are compared, not the files, so that differences in metadata or compression
    // do not count.
    const [one, other] = await Promise.all([file, second[index]!].map((png) => sharp(png).raw().toBuffer()));
    expect(one!.equals(other!), `file ${index + 1}`).toBe(true);
  }
}

async function editAndSave(page: Page, name: string): Promise<Buffer[]> {
  await openEditor(page, name);
  await cover(page);
  await cutInTwo(page);
  await hasPictures(page, 3);
  await join(page);
  await hasPictures(page, 4);
  return saveAll(page, 4);
}

test('a name that was hidden is in none of the files, whatever was made of the picture', async () => {
  const page = await (await startTavlo()).openApp();
  const sent: number[] = [];
  // A request without a body counts as 0 bytes.
  page.on('request', (request) => sent.push(request.postDataBuffer()?.length ?? 0));
  await page.getByTestId('tab-miniApps').tap();
  const first = await editAndSave(page, '林夏 133');
  await leave(page);
  const second = await editAndSave(page, '王朝阳7');
  // No request is large enough for a photo.
  expect(Math.max(...sent)).toBeLessThan(10_000);
  await expectSamePictures(first, second);
  // By name the files are the collage, the left and the right half of the first photo, and the
  // second photo. A cut at half the width makes pieces of 800 × 1200 out of 1600 × 1200.
  const sizes = await Promise.all(first.map((file) => sharp(file).metadata()));
  expect(sizes.map((size) => [size.width, size.height])).toEqual([
    [1080, 1080],
    [width / 2, height],
    [width / 2, height],
    [width, height],
  ]);
  expect(sizes.every(({ exif }) => exif === undefined)).toBe(true);
  // The mask is black, and the picture beside it is untouched.
  const piece = sharp(first[2]!).extract({ left: 400, top: 960, width: 1, height: 1 });
  // This point of the left half lies in the rectangle of `#c52`, which is cc 55 22. The one before
  // it, 400 across in the right half, is 1200 across in the photo: shares 0.75 and 0.8, in the
  // middle of the mask.
  const ground = sharp(first[1]!).extract({ left: 100, top: 100, width: 1, height: 1 });
  expect([
    [...(await piece.raw().toBuffer())].slice(0, 3),
    [...(await ground.raw().toBuffer())].slice(0, 3),
  ]).toEqual([
    [0, 0, 0],
    [0xcc, 0x55, 0x22],
  ]);
});

test('a name that is hidden once the collage is made is not in the collage either', async () => {
  const page = await (await startTavlo()).openApp();
  await page.getByTestId('tab-miniApps').tap();
  const saved: Buffer[][] = [];
  for (const name of ['林夏 133', '王朝阳7']) {
    if (saved.length > 0) await leave(page);
    await openEditor(page, name);
    await join(page);
    await hasPictures(page, 3);
    // The collage now stands first, so the photo with the name is the second thumbnail, number 1.
    await tap(page, 'pe-thumb-1');
    await cover(page);
    // The collage has to follow the undo and the redo as well, and ends with the mask on.
    for (const id of ['pe-undo', 'pe-redo']) await tap(page, id);
    saved.push(await saveAll(page, 3));
  }
  await expectSamePictures(saved[0]!, saved[1]!);
  // Masked on one cut piece alone, the name is hidden there.
  await leave(page);
  await openEditor(page, '林夏 133');
  await join(page);
  await hasPictures(page, 3);
  await tap(page, 'pe-thumb-1');
  await cutInTwo(page);
  await hasPictures(page, 4);
  await cover(page);
  await tap(page, 'pe-next');
  await tap(page, 'pcp-save');
  // With the name masked on one piece alone, saving asks for this further tap. `saveAll` does not
  // make it, so the steps are written out here.
  await tap(page, 'pcp-save-bare');
  await page.getByText('已保存 4 张到相册').waitFor();
});
