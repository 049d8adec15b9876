/*
 * Uploads one collage, splits it, and publishes the pieces as two works. The third piece becomes
 * the lighting diagram of a work and so is no work itself. The first piece is then cropped without
 * a network and has its pose analysed. In the end a second app opens the first published work by
 * its link and must show both tools, which proves that they reached the service.
 */
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { takePhoto } from '../service/uploads/test-uploads.ts';
import { addPhotos } from './add-photos.ts';
import { seen, startTavlo } from './tavlo.ts';

/** One photo over two, on a red frame; the last one stands for a lighting diagram. */
async function takeCollage() {
  // The frame is 24 wide everywhere: 24 + 564 + 24 + 564 + 24 = 1200 across, and 24 + 420 + 24 +
  // 408 + 24 = 900 down.
  const parts = [
    { left: 24, top: 24, size: [1152, 420], colour: '#2f7d3a' },
    { left: 24, top: 468, size: [564, 408], colour: '#b0563a' },
    { left: 612, top: 468, size: [564, 408], colour: '#3a5d9d' },
  ] as const;
  const photos = parts.map(async ({ left, top, ...look }) => ({ left, top, input: await takePhoto(look) }));
  return sharp({ create: { width: 1200, height: 900, channels: 3, background: '#c43c5c' } })
    .composite(await Promise.all(photos))
    .jpeg({ quality: 92 })
    .toBuffer();
}

test('a collage becomes two works, one with its lighting diagram and an analysed pose', async () => {
  const { openApp } = await startTavlo();
  const page = await openApp({ width: 360 });
  const on = (id: string | RegExp) => seen(page, id);
  await addPhotos(page, [{ name: 'trip.jpg', mimeType: 'image/jpeg', buffer: await takeCollage() }]);

  await on('upload-tool-split').tap();
  await on('split-piece-2').waitFor();
  expect(await on('split-count').textContent()).toBe('将分解为 3 张图片');
  await on('split-example-0').tap();
  await on('split-lighting-2').tap();
  await on('split-confirm').tap();
  await on('upload-lighting-card').waitFor();
  expect(await on(/^upload-thumb-\d/).count()).toBe(2);

  // The trial waits until the button can be tapped. After that the network goes, so the crop has
  // to open and work without it.
  await on('upload-tool-crop').tap({ trial: true });
  await page.context().setOffline(true);
  await on('upload-tool-crop').tap();
  await on('crop-handle-se').press('ArrowUp');
  await page.context().setOffline(false);
  const cropped = await on('crop-size').textContent();
  await on('crop-apply').tap();
  // The piece was drawn at 1152 × 420; the pattern leaves a few pixels for where the split sets
  // its edges and for the key press.
  expect(cropped).toMatch(/^裁切尺寸：115\d × 4\d\d$/);
  await on('upload-pose').tap();
  await on('upload-pose-confirm').tap();
  await on('ai-cost-ok').tap();
  await on('upload-pose-panel').waitFor();

  // Waiting starts before the tap and is awaited after it, or a quick answer could be missed.
  const published = page.waitForResponse((response) => /\/api\/upload$/.test(response.url()));
  await on('upload-submit-all').tap();
  const { image_ids: ids } = await (await published).json();
  await on('upload-complete').waitFor();
  const again = await openApp({ path: `?link=https://www.tavlo.test/artwork/${ids[0]}` });
  const tool = (name: string) => seen(again, `tool-${name}`);
  await seen(again, 'detail-expand').tap();
  expect(await tool('lighting').textContent()).toBe('灯位图');
  expect(await tool('pose').textContent()).toBe('动作引导');
});
