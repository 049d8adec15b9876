import { readFile } from 'node:fs/promises';
import type { Download, Page } from 'playwright';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { startTavlo } from './tavlo.ts';

const [width, height] = [1600, 1200];
/** A name in fine letters, as shares of the picture. */
const secret = { left: 0.55, top: 0.7, right: 0.95, bottom: 0.9 } as const;

/** A photo with a name on it, and what a camera writes beside the picture. */
async function takePhoto(name: string): Promise<Buffer> {
  const place = `x="${width * secret.left}" y="${height * 0.84}" font-size="${height * 0.12}"`;
  const drawn = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">
    <rect width="100%" height="100%" fill="#7ab"/><rect width="50%" height="50%" fill="#c52"/>
    <text ${place} textLength="${width * 0.38}" fill="#000">${name}</text></svg>`;
  const exif = { IFD0: { Make: 'Kamera', Model: 'X-1' }, IFD3: { GPSLatitudeRef: 'N' } };
  return sharp(Buffer.from(drawn)).withExif(exif).png().toBuffer();
}

/** One finger that goes over the picture, in shares of it. */
async function drawMark(page: Page): Promise<void> {
  const canvas = page.getByTestId('pe-canvas');
  await canvas.scrollIntoViewIfNeeded();
  const box = (await canvas.boundingBox())!;
  const at = (x: number, y: number) => ({ x: box.x + box.width * x, y: box.y + box.height * y });
  const client = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', point?: { x: number; y: number }) =>
    client.send('Input.dispatchTouchEvent', { type, touchPoints: point ? [point] : [] });
  await touch('touchStart', at(secret.left - 0.02, secret.top));
  for (const share of [0.3, 0.6, 1]) {
    const along = (from: number, to: number) => from + (to - from) * share;
    await touch('touchMove', at(along(secret.left, secret.right + 0.02), along(secret.top, secret.bottom)));
  }
  await touch('touchEnd');
}

async function editAndSave(page: Page, name: string): Promise<Buffer[]> {
  const on = (id: string) => page.getByTestId(id).filter({ visible: true });
  const ready = () => on('pe-loading').waitFor({ state: 'hidden' });
  await on('more-tile-publish').tap();
  const files = [name, 'B'].map(async (text) => ({
    name: `${text}.png`,
    mimeType: 'image/png',
    buffer: await takePhoto(text),
  }));
  const photos = await Promise.all(files);
  page.once('filechooser', (picker) => void picker.setFiles(photos));
  await on('pa-source-device').tap();
  await on('pc-device-add').tap();
  await on('pc-next').tap();

  await on('pe-tool-mask').tap();
  await ready();
  await on('pe-effect-solid').tap();
  await drawMark(page);
  await on('pe-undo-n').waitFor();
  await on('pe-tool-slice').tap();
  await on('pe-slice-minus').tap();
  await ready();
  await on('pe-slice-apply').tap();
  await expect.poll(() => on('pe-count').textContent()).toBe('3 张');
  await on('pe-tool-collage').tap();
  await ready();
  await on('pe-tpl-r11_4').tap();
  await on('pe-collage-apply').tap();
  await expect.poll(() => on('pe-count').textContent()).toBe('4 张');

  const downloads: Download[] = [];
  const note = (download: Download) => downloads.push(download);
  page.on('download', note);
  await on('pe-next').tap();
  await on('pcp-format').selectOption('PNG');
  await on('pcp-save').tap();
  await page.getByText('已保存 4 张到相册').waitFor();
  await expect.poll(() => downloads.length).toBe(4);
  page.off('download', note);
  const saved = downloads.sort((a, b) => a.suggestedFilename().localeCompare(b.suggestedFilename()));
  return Promise.all(saved.map(async (download) => readFile(await download.path())));
}

test('a name that was hidden is in none of the files, whatever was made of the picture', async () => {
  const page = await (await startTavlo()).openApp();
  const sent: number[] = [];
  page.on('request', (request) => sent.push(request.postDataBuffer()?.length ?? 0));
  await page.getByTestId('tab-miniApps').tap();
  const first = await editAndSave(page, '林夏 133');
  // Edits are not dropped by a slip.
  await page.keyboard.press('Escape');
  await page.getByTestId('pc-leave').tap();
  const second = await editAndSave(page, '王朝阳7');
  // No request is large enough for a photo.
  expect(Math.max(...sent)).toBeLessThan(10_000);
  for (const [index, file] of first.entries()) {
    const [one, other] = await Promise.all([file, second[index]!].map((png) => sharp(png).raw().toBuffer()));
    expect(one!.equals(other!), `file ${index + 1}`).toBe(true);
  }
  const sizes = await Promise.all(first.map((file) => sharp(file).metadata()));
  expect(sizes.map((size) => [size.width, size.height])).toEqual([
    [1080, 1080],
    [width / 2, height],
    [width / 2, height],
    [width, height],
  ]);
  expect(sizes.every(({ exif }) => exif === undefined)).toBe(true);
  // The mark is there, and nothing else has gone.
  const piece = sharp(first[2]!).extract({ left: 400, top: 960, width: 1, height: 1 });
  const ground = sharp(first[1]!).extract({ left: 100, top: 100, width: 1, height: 1 });
  expect([
    [...(await piece.raw().toBuffer())].slice(0, 3),
    [...(await ground.raw().toBuffer())].slice(0, 3),
  ]).toEqual([
    [0, 0, 0],
    [0xcc, 0x55, 0x22],
  ]);
});
