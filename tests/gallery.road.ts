/*
 * Picks photos first through the system's file chooser and then, once the folder is switched on in
 * the settings, through the app's own gallery. fillFolder puts four images into the browser's
 * private file system, which serves as the photo folder. One of them is deleted after it was
 * ticked, so the upload list must come up short and say so.
 */
import { expect, test } from 'vitest';
import { uploadsAreReady } from './add-photos.ts';
import { inFront, seen, startTavlo } from './tavlo.ts';

test('photos of a folder that was chosen in the settings come in as they were picked; what was deleted is told', async () => {
  const { openApp } = await startTavlo();
  const page = await openApp({ hasPhotoLibrary: true });
  const on = (id: string | RegExp) => seen(page, id).first();
  const tap = (id: string) => inFront(page, id).tap();
  // Playwright sends the function to the page as text, so fillFolder can use nothing declared
  // outside itself.
  await page.evaluate(fillFolder);
  await uploadsAreReady(page);
  // Until then the system's picker opens.
  const picker = page.waitForEvent('filechooser');
  // The wait for the chooser has begun before these taps; started after them, it could miss the
  // event.
  for (const id of ['tab-upload', 'first-upload-confirm']) await tap(id);
  await (await picker).setFiles([]);
  await on('upload-page').waitFor({ state: 'detached' });
  // The tap is the same both ways. `checked` only names the state to wait for afterwards.
  const switchFolder = async (checked: boolean) => {
    for (const id of ['top-menu', 'drawer-settings', 'settings-tab-pref', 'set-photo-folder']) await tap(id);
    await on('set-photo-folder').getByRole('switch', { checked }).waitFor();
  };
  await switchFolder(true);
  for (const id of ['settings-back', 'settings-back', 'tab-upload']) await tap(id);
  await tap('gallery-album-switch');
  await tap('gallery-album-name-DCIM/Camera');
  for (const name of ['3.png', '1.png', '2.png']) await tap(`gallery-check-DCIM/Camera/${name}`);
  await page.evaluate(async () => {
    const root = await navigator.storage.getDirectory();
    const camera = await (await root.getDirectoryHandle('DCIM')).getDirectoryHandle('Camera');
    await camera.removeEntry('1.png');
  });
  await tap('gallery-open-DCIM/Camera/2.png');
  // 2.png was ticked last of 3, 1, 2, so it bears the number 3: the place in the order of picking,
  // not in the folder.
  await on('gallery-preview-check').getByText('3').waitFor();
  await tap('gallery-next');
  await page.getByText('有 1 张图片读不到了').waitFor();
  await on('upload-list').waitFor();
  // Three were ticked and 1.png is gone, which leaves two.
  expect(await page.getByTestId(/^upload-thumb-/).count()).toBe(2);

  // The second time the folder opens without being chosen.
  await tap('upload-add-more');
  await on('gallery-tile-DCIM/4.png').waitFor();
  await page.keyboard.press('Escape');
  await on('gallery-picker').waitFor({ state: 'detached' });
  await tap('feature-back');
  await switchFolder(false);
});

/** Three photos in an album, and one beside it. */
async function fillFolder(): Promise<void> {
  const root = await navigator.storage.getDirectory();
  const photos = await root.getDirectoryHandle('DCIM', { create: true });
  const camera = await photos.getDirectoryHandle('Camera', { create: true });
  for (const [folder, name, colour] of [
    [camera, '1.png', 'red'],
    [camera, '2.png', 'green'],
    [camera, '3.png', 'blue'],
    [photos, '4.png', 'black'],
  ] as const) {
    const canvas = new OffscreenCanvas(300, 200);
    const pen = canvas.getContext('2d')!;
    pen.fillStyle = colour;
    pen.fillRect(0, 0, 300, 200);
    const writer = await (await folder.getFileHandle(name, { create: true })).createWritable();
    await writer.write(await canvas.convertToBlob());
    // What was written reaches the file only when the writer is closed.
    await writer.close();
  }
}
