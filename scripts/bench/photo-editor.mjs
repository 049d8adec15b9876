/*
 * Drives the photo editor on three pages: one takes nine photos through masking, selecting,
 * cutting and joining, the others save three and nine larger ones. The photos are files in a
 * temporary folder that has to last while pages pick from it, and it is removed even when a step
 * fails. pickPhotos, openEditor and openTexts go in that order, as each starts on the screen that
 * the one before leaves. Drawing and selecting rest on nextPictures, which tells when the canvas
 * has loaded a new image.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { longestStep, processorTime, seenOn, watchMemory } from '../bench-steps.mjs';
import { median } from './first-screen.mjs';
import { takePhotos } from './uploads.mjs';

/** Masking, cutting and joining photos of 12 megapixels, and saving photos of 50. */
export async function measure({ openSignedIn, report }) {
  const folder = mkdtempSync(join(tmpdir(), 'tavlo-editor-'));
  try {
    const photos = await takePhotos(folder, 9, 4000, 3000);
    await measureEditing(await openSignedIn({ slowdown: 1 }), photos, report);
    const large = await takePhotos(folder, 9, 8160, 6120);
    for (const count of [3, 9]) {
      // A new page for each count, so that the memory of the first saving is not in the starting
      // value of the second.
      const page = await openSignedIn({ slowdown: 1 });
      await measureSaving(page, large.slice(0, count), report);
    }
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

/**
 * An element that is missing counts as hidden, so this returns at once if loading has not begun
 * yet. That is why a pause stands before it where a tool is first opened.
 */
const ready = (page) => seenOn(page, 'pe-loading').waitFor({ state: 'hidden', timeout: 300_000 });

async function pickPhotos(page, photos) {
  await seenOn(page, 'tab-miniApps').tap();
  await seenOn(page, 'more-tile-publish').tap();
  await seenOn(page, 'pa-source-device').tap();
  // The listener has to be there before the tap that opens the file chooser. The handler's promise
  // is not awaited; the first picture in the list shows that the files arrived.
  page.once('filechooser', (picker) => void picker.setFiles(photos));
  await seenOn(page, 'pc-device-add').tap();
  await seenOn(page, 'pc-device-0').waitFor();
}

async function openEditor(page) {
  await seenOn(page, 'pc-next').tap();
  await seenOn(page, 'pe-canvas').waitFor();
  await ready(page);
}

async function measureEditing(page, photos, report) {
  const memory = await watchMemory(page, 'renderer');
  // Taken before any photo is picked: the figure for 18 pictures is what was added since.
  const before = await memory.held();
  await pickPhotos(page, photos);
  const opening = await longestStep(page, () => openEditor(page));
  report('photo editor: longest step while 9 photos are opened', opening, 'ms', 50);

  await seenOn(page, 'pe-tool-mask').tap();
  await page.waitForTimeout(300);
  await ready(page);
  await seenOn(page, 'pe-canvas').scrollIntoViewIfNeeded();
  const masking = await longestStep(page, () => drawFace(page, 0.1));
  report('photo editor: longest step while a face is masked', masking, 'ms', 50);
  const marks = [];
  // A stroke spans a fifth of the width, so these start where the one before ended: 0.1 to 0.3
  // above, then up to 0.5, 0.7 and 0.9.
  for (const place of [0.3, 0.5, 0.7]) marks.push(await processorTime(page, () => drawFace(page, place)));
  report('photo editor: until a mark on a face shows', median(marks), 'ms', 400);

  const sharp = [];
  // Neighbours in this order differ, so that there is another picture for the canvas to load.
  for (const place of [3, 1, 4]) {
    sharp.push(await processorTime(page, () => selectPicture(page, place)));
    await page.waitForTimeout(300);
  }
  report('photo editor: until another picture is sharp', median(sharp), 'ms', 600);

  // One picture is cut into nine, then a collage is added: 18 pictures are the most that the editor takes.
  await seenOn(page, 'pe-tool-slice').tap();
  await seenOn(page, 'pe-slice-mode-grid9').tap();
  await ready(page);
  await seenOn(page, 'pe-slice-apply').tap();
  // Nine photos, less the one that was cut, plus its nine pieces.
  await page.getByText('17 张', { exact: true }).waitFor();
  await seenOn(page, 'pe-tool-collage').tap();
  await ready(page);
  await seenOn(page, 'pe-collage-apply').tap();
  await page.getByText('18 张', { exact: true }).waitFor({ timeout: 60_000 });
  await ready(page);
  report('photo editor: memory for a list of 18', (await memory.held()) - before, 'MB', 300);
  memory.stop();
  const writing = await longestStep(page, () => openTexts(page));
  report('photo editor: longest step while the texts for 18 pictures open', writing, 'ms', 50);
  await page.context().close();
}

async function openTexts(page) {
  await seenOn(page, 'pe-next').tap();
  await seenOn(page, 'pc-go').waitFor();
  // Part of the measured step: work that goes on after the button shows is still caught.
  await page.waitForTimeout(1000);
}

/** Resolves when the canvas has shown so many more pictures. */
const nextPictures = (page, count) =>
  page.evaluate((count) => {
    const canvas = document.querySelector('[data-testid="pe-canvas"]');
    return new Promise((resolve) => {
      // With a count of 1 the first load brings it to 0 and resolves in the next frame. Later
      // loads go below 0 and do nothing.
      const follow = () => --count === 0 && requestAnimationFrame(resolve);
      // Load events do not bubble; capturing is what lets the canvas element hear those of images
      // inside it.
      canvas.addEventListener('load', follow, true);
    });
  }, count);

/** Draws a mask over some 800 pixels of the photo, and waits until it shows. */
async function drawFace(page, place) {
  const box = await seenOn(page, 'pe-canvas').boundingBox();
  const at = (x, y) => ({ x: box.x + box.width * x, y: box.y + box.height * y });
  const client = await page.context().newCDPSession(page);
  const touch = (type, point) =>
    client.send('Input.dispatchTouchEvent', { type, touchPoints: point ? [point] : [] });
  // Starts listening before the finger moves, or a quick load could be missed and the wait would
  // not end.
  const shown = nextPictures(page, 1);
  await touch('touchStart', at(place, 0.3));
  for (const way of [0.05, 0.1, 0.15, 0.2]) await touch('touchMove', at(place + way, 0.3 + way * 1.3));
  await touch('touchEnd');
  await shown;
}

/** Selects another picture, and waits until the canvas shows it. */
async function selectPicture(page, place) {
  const shown = nextPictures(page, 1);
  // A click from within the page skips the scrolling and checks of a Playwright tap, which would
  // add to the time.
  await page.getByTestId(`pe-thumb-${place}`).evaluate((button) => button.click());
  await shown;
}

async function measureSaving(page, photos, report) {
  await pickPhotos(page, photos);
  await openEditor(page);
  await openTexts(page);
  const memory = await watchMemory(page, 'renderer');
  // Taken with the photos open and the texts shown, so the figure is what saving adds on top of
  // them.
  const before = await memory.held();
  await seenOn(page, 'pcp-save').tap();
  await page.getByText(`已保存 ${photos.length} 张到相册`).waitFor({ timeout: 300_000 });
  const most = memory.most() - before;
  report(`photo editor: memory while ${photos.length} photos of 50 megapixels are saved`, most, 'MB', 450);
  memory.stop();
  await page.context().close();
}
