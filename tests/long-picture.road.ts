/*
 * Takes a tall drawn screenshot through the picture editor and compares what is saved with what
 * was drawn. The test enlarges the picture with two fingers, covers a single line of text, cuts
 * the picture in two and downloads both pieces. Positions on the screen are converted to pixels of
 * the picture, so that the line under the finger is also the one line that may differ in the end.
 */
import { readFile } from 'node:fs/promises';
import type { Download, Page } from 'playwright';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { seen, startTavlo } from './tavlo.ts';

interface Place {
  readonly x: number;
  readonly y: number;
}

/** Where the fingers are, step by step; then all leave. */
async function touch(page: Page, ...steps: (readonly Place[])[]): Promise<void> {
  const client = await page.context().newCDPSession(page);
  for (const [index, fingers] of steps.entries()) {
    // A step with more fingers than the one before it is a start, otherwise a move. Steps of 1, 2,
    // 2 and 2 fingers give start, start, move, move.
    const type = fingers.length > (steps[index - 1]?.length ?? 0) ? 'touchStart' : 'touchMove';
    // A finger's id is its index, so it must keep its place in the array from step to step.
    const touchPoints = fingers.map((finger, id) => ({ ...finger, id }));
    await client.send('Input.dispatchTouchEvent', { type, touchPoints });
  }
  await client.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
}

const size = { width: 1080, height: 12_960 };
const lineHeight = 60;

/**
 * The 12,960 pixels hold 216 lines of 60. Each text has its baseline 40 pixels into its own band,
 * and the fifth power makes the texts differ, so a shifted or swapped piece shows up.
 */
function drawScreenshot(): Promise<Buffer> {
  const lines = Array.from(
    { length: size.height / lineHeight },
    (_, line) => `<text x="40" y="${line * lineHeight + 40}">${line ** 5}</text>`,
  );
  const drawn = `<svg xmlns="http://www.w3.org/2000/svg" width="${size.width}" height="${size.height}">
    <rect width="100%" height="100%" fill="#fff"/><g font-size="26">${lines.join('')}</g></svg>`;
  return sharp(Buffer.from(drawn)).png().toBuffer();
}

/**
 * One byte is left for each pixel, so an index into the buffer is also the pixel's position.
 */
const levelsOf = (picture: Buffer) => sharp(picture).removeAlpha().greyscale().raw().toBuffer();

test('a long screenshot is enlarged and one of its lines covered; its pieces have all others as they were', async () => {
  const page = await (await startTavlo()).openApp();
  const on = (id: string) => seen(page, id);
  const ready = () => on('pe-loading').waitFor({ state: 'hidden' });
  const buffer = await drawScreenshot();
  // The listener has to be there before the tap that opens the file chooser.
  page.once('filechooser', (picker) => picker.setFiles({ name: '长图.png', mimeType: 'image/png', buffer }));
  for (const id of ['tab-miniApps', 'more-tile-publish', 'pa-source-device', 'pc-device-add', 'pc-next']) {
    await on(id).tap();
  }
  await on('pe-tool-mask').tap();
  await ready();
  await on('pe-effect-solid').tap();

  const canvas = on('pe-canvas');
  const boxOf = async () => (await canvas.boundingBox())!;
  await canvas.scrollIntoViewIfNeeded();
  const fits = await boxOf();
  const middle = { x: fits.x + fits.width / 2, y: fits.y + fits.height / 2 };
  // The fingers start 20 pixels apart and end 180 apart, which is where the factor of 9 below
  // comes from.
  const apart = (by: number) => [-by, by].map((away) => ({ ...middle, y: middle.y + away }));
  await touch(page, apart(10).slice(0, 1), apart(10), apart(50), apart(90));
  await expect.poll(async () => (await boxOf()).width / fits.width).toBeCloseTo(9, 0);
  const { x, y, width } = await boxOf();
  const scale = size.width / width;
  // The distance from the canvas top to the middle, in picture pixels, is divided by 60 and
  // rounded to a line number.
  const covered = Math.round(((middle.y - y) * scale) / lineHeight);
  const at = (left: number, top: number) => [
    { x: x + left / scale, y: y + (covered * lineHeight + top) / scale },
  ];
  // The stroke runs from 5 to 55 within the band of 60, to stay off the neighbouring lines.
  await touch(page, at(300, 5), at(600, 30), at(900, 55));
  await on('pe-undo-n').waitFor();
  await on('pe-tool-slice').tap();
  await on('pe-slice-minus').tap();
  await ready();
  await on('pe-slice-apply').tap();
  await expect.poll(() => on('pe-count').textContent()).toBe('2 张');

  const downloads: Download[] = [];
  page.on('download', (download) => downloads.push(download));
  await on('pe-next').tap();
  // PNG loses nothing, which the comparison of exact levels needs.
  await on('pcp-format').selectOption('PNG');
  await on('pcp-save').tap();
  await expect.poll(() => downloads.length).toBe(2);
  const pieces = await Promise.all(
    downloads.map(async (download) => levelsOf(await readFile(await download.path()))),
  );
  // The pieces are joined in the order of their downloads, so the upper one has to come first.
  const [before, now] = [await levelsOf(buffer), Buffer.concat(pieces)];
  expect(now.length).toBe(before.length);
  const changed = new Set<number>();
  for (const [pixel, level] of now.entries()) {
    if (level !== before[pixel]) changed.add(Math.floor(pixel / size.width / lineHeight));
  }
  expect([...changed]).toEqual([covered]);
});
