/*
 * Makes two posts in one page without a restart, and checks what the second takes over from the
 * first. Each post goes through the same steps: choose pictures, edit them, add words, save all to
 * the album. The helpers wait for the visible result of a step before they return, so that the
 * next one finds the page ready.
 */
import type { Page } from 'playwright';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { seen, startTavlo } from './tavlo.ts';

/**
 * Chains the taps, so that each begins when the one before it is done. A failed tap skips the
 * rest.
 */
const tap = (page: Page, ...ids: string[]) =>
  ids.reduce((before, id) => before.then(() => seen(page, id).tap()), Promise.resolve());

/** A photo of one colour. */
const photo = async (name: string, background: string) => ({
  name,
  mimeType: 'image/png',
  buffer: await sharp({ create: { width: 800, height: 600, channels: 3, background } })
    .png()
    .toBuffer(),
});

/**
 * Takes one picture from the works, at the given index, and the others from the device. That one
 * work is why the expected count is one higher: two colours give 3.
 */
async function choose(page: Page, colours: readonly string[], work: number): Promise<void> {
  const photos = await Promise.all(colours.map((colour, index) => photo(`${index}.png`, colour)));
  await tap(page, 'pa-source-works');
  await page.locator('[data-testid^="pa-item-"]').nth(work).tap();
  page.once('filechooser', (picker) => void picker.setFiles(photos));
  await tap(page, 'pa-source-device', 'pc-device-add');
  await expect.poll(() => seen(page, 'pc-count').textContent()).toBe(`已选 ${colours.length + 1} 张`);
  await tap(page, 'pc-next');
}

/**
 * Draws a slanting stroke from 30% to 70% of the canvas in both directions. The canvas is scrolled
 * into view first, since touches are placed by screen position. The undo button shows that the
 * stroke was taken.
 */
async function coverMiddle(page: Page): Promise<void> {
  const canvas = seen(page, 'pe-canvas');
  await canvas.scrollIntoViewIfNeeded();
  const { x, y, width, height } = (await canvas.boundingBox())!;
  const client = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', share?: number) =>
    client.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: share === undefined ? [] : [{ x: x + width * share, y: y + height * share }],
    });
  await touch('touchStart', 0.3);
  for (const share of [0.5, 0.7]) await touch('touchMove', share);
  await touch('touchEnd');
  await seen(page, 'pe-undo-n').waitFor();
}

/**
 * The message may come before the last download event, so the count is polled. The listener is
 * removed at the end, or it would go on counting in the next call.
 */
async function saveAll(page: Page, count: number): Promise<void> {
  let files = 0;
  const note = () => void files++;
  page.on('download', note);
  await tap(page, 'pcp-save');
  await page.getByText(`已保存 ${count} 张到相册`).waitFor();
  await expect.poll(() => files).toBe(count);
  page.off('download', note);
}

test('two posts, one after the other: the second has nothing of the first, and no slip loses either', async () => {
  const page = await (await startTavlo()).openApp();
  await tap(page, 'tab-miniApps', 'more-tile-publish');
  await choose(page, ['#c52', '#7ab'], 0);
  const back = () => page.keyboard.press('Escape');
  await back();
  await page.getByText('离开后，这里的选图就没有了。要离开吗？').waitFor();
  await tap(page, 'confirm-cancel');

  // One picture is masked, and a collage is laid out but not made.
  await tap(page, 'pe-tool-mask', 'pe-thumb-1');
  await seen(page, 'pe-loading').waitFor({ state: 'hidden' });
  await coverMiddle(page);
  await tap(page, 'pe-tool-collage', 'pe-tpl-r11_4', 'pe-next');
  await seen(page, 'pe-collage-make').waitFor();
  await back();
  expect(await seen(page, 'pe-count').textContent()).toBe('3 张');
  await tap(page, 'pe-next', 'pe-collage-make');
  // Outputs count from 0: three pictures and the collage make four, the last being 3.
  await seen(page, 'pcp-out-3').waitFor();
  await seen(page, 'pc-note').fill('给林夏的');
  await seen(page, 'pc-credit-出镜').fill('林夏');
  await seen(page, 'pc-credit-摄影').fill('我');
  await saveAll(page, 4);

  // Everything was saved to the album, so that leaving asks nothing.
  await tap(page, 'pa-step-1', 'pc-cancel');
  await expect.poll(() => seen(page, 'pc-count').textContent()).toBe('先选图');
  await choose(page, ['#383'], 1);
  await expect.poll(() => seen(page, 'pe-count').textContent()).toBe('2 张');
  await tap(page, 'pe-next');
  const words = ['pc-note', 'pc-credit-出镜', 'pc-credit-摄影'].map((id) => seen(page, id).inputValue());
  // The photographer's name stays for the next post, while the note and the model's name are gone.
  expect(await Promise.all(words)).toEqual(['', '', '我']);
  await saveAll(page, 2);
  await back();
  await seen(page, 'more-tile-publish').waitFor();
});
