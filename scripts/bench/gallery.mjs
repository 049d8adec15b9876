/*
 * Times how the app's picker opens and scrolls over a folder of generated photos. grantFolder and
 * timeToPictures are handed to page.evaluate and so run in the browser, where nothing of this
 * module is in reach: what they need comes as an argument. grantFolder has to finish before the
 * picker is first opened, since it fills the folder and puts its own function in place of the
 * browser's folder dialog. The grid is opened once untimed and closed, then opened again for the
 * timing, and that second grid is the one scrolled.
 */
import { longestStep, seenOn } from '../bench-steps.mjs';

const photos = 2000;

/** The app's own picker over a folder of photos of 12 megapixels. */
export async function measure({ openSignedIn, report }) {
  const page = await openSignedIn({ slowdown: 1 });
  const seen = (testId) => seenOn(page, testId).first();
  try {
    await page.evaluate(grantFolder, photos);
    // Before the app knows of the videos it opens the picker for photos at once.
    await page.waitForFunction(() =>
      performance.getEntriesByType('resource').some(({ name }) => name.includes('/upload/config')),
    );
    await seen('tab-upload').tap();
    const question = seen('first-upload-confirm');
    await question.or(seen('upload-pick-gallery')).first().waitFor();
    // isVisible below answers at once without waiting, so a question that comes a little after the
    // button needs this pause to be noticed.
    await page.waitForTimeout(2000);
    if (await question.isVisible()) await question.tap();

    // The first time brings the browser's question, and the code.
    await seen('upload-pick-gallery').tap();
    await seen('gallery-grid').waitFor();
    await seen('gallery-close').tap();
    await seen('gallery-grid').waitFor({ state: 'detached' });
    // Not awaited yet: the page must be listening for the click before the tap is made. The result
    // is collected in the report.
    const shown = page.evaluate(timeToPictures, 'click');
    await seen('upload-pick-gallery').tap();
    report(
      `gallery: from the tap until the first of ${photos} photos are seen`,
      (await shown).first,
      'ms',
      1000,
    );

    const session = await page.context().newCDPSession(page);
    // A negative distance scrolls down: 20,000 pixels at 12,000 a second take about 1.7 seconds.
    const stroke = { x: 200, y: 600, yDistance: -20_000, speed: 12_000, gestureSourceType: 'mouse' };
    const scrolling = await longestStep(page, () => session.send('Input.synthesizeScrollGesture', stroke));
    report('gallery: longest step while it scrolls', scrolling, 'ms', 50);
    // Without an event the clock starts as soon as this runs, which is after the gesture has
    // ended.
    const { all } = await page.evaluate(timeToPictures);
    report('gallery: from the end of a fast scroll until all photos in view are there', all, 'ms');
  } finally {
    await page.context().close();
  }
}

/** In the browser's private folder, each photo with bytes of its own. */
async function grantFolder(count) {
  const root = await (await navigator.storage.getDirectory()).getDirectoryHandle('DCIM', { create: true });
  const camera = await root.getDirectoryHandle('Camera', { create: true });
  const looks = [];
  // Hues 0 to 320 give nine pictures, encoded once and written many times: photo 10 gets picture
  // 1.
  for (let hue = 0; hue < 360; hue += 40) {
    const canvas = new OffscreenCanvas(4000, 3000);
    const pen = canvas.getContext('2d');
    const light = pen.createLinearGradient(0, 0, 4000, 3000);
    light.addColorStop(0, `hsl(${hue} 70% 60%)`);
    light.addColorStop(1, `hsl(${hue + 60} 60% 25%)`);
    pen.fillStyle = light;
    pen.fillRect(0, 0, 4000, 3000);
    looks.push(await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.5 }));
  }
  const write = async (place) => {
    const file = await camera.getFileHandle(`IMG_${place}.jpg`, { create: true });
    const writer = await file.createWritable();
    await writer.write(looks[place % looks.length]);
    await writer.close();
  };
  // Batches of 50 bound how many files are open at once. The count should be a multiple of 50, as
  // a last batch is written in full: 120 would give 150 files.
  for (let first = 0; first < count; first += 50)
    await Promise.all(Array.from({ length: 50 }, (_, place) => write(first + place)));
  window.showDirectoryPicker = async () => root;
}

/** Milliseconds, from now or from the next event of that kind, until the first row in view has its photos, and all. */
function timeToPictures(event) {
  return new Promise((resolve) => {
    const begin = () => {
      const start = performance.now();
      let first;
      const look = () => {
        const tiles = [...document.querySelectorAll('[data-testid^="gallery-tile-"]')].filter((tile) => {
          // A tile partly in view counts too, if some of it lies between 110 pixels from the top
          // and 80 from the bottom.
          const { top, bottom } = tile.getBoundingClientRect();
          return bottom > 110 && top < innerHeight - 80;
        });
        // An image that failed to load is also complete, but has no natural width.
        const isThere = (tile) =>
          tile.querySelector('img')?.complete && tile.querySelector('img').naturalWidth > 0;
        // The check for tiles is needed because every() is true of an empty list. Once set, the
        // first time is kept while later frames wait for the rest.
        if (tiles.length > 0 && tiles.slice(0, 3).every(isThere)) first ??= performance.now() - start;
        if (tiles.length > 0 && tiles.every(isThere)) resolve({ first, all: performance.now() - start });
        else requestAnimationFrame(look);
      };
      look();
    };
    // Capturing on the document starts the clock before handlers on the button run, so their work
    // is part of the time.
    if (event) document.addEventListener(event, begin, { once: true, capture: true });
    else begin();
  });
}
