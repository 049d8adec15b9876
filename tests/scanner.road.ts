/*
 * Plays a still picture as the phone's camera film and checks what the app's scanner makes of it.
 * `makeFilm` hands out the path of the film and a `show` that rewrites it, so a test has to call
 * `show` before the scanner opens the camera. The first test exports a picture from the app and
 * gives it back, once through the file picker and once through the camera. The second counts live
 * camera tracks while the scanner is opened, hidden and left.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright';
import sharp from 'sharp';
import { encode } from 'uqr';
import { expect, onTestFinished, test } from 'vitest';
import { seen, startTavlo } from './tavlo.ts';

const on = (page: Page, id: string) => seen(page, id).first();

/** A picture of the codes side by side. */
function drawCodes(...texts: string[]): Buffer {
  const codes = texts.map((text, place) => {
    // The four light modules on each side are the quiet zone that readers need to find a code.
    const { data, size } = encode(text, { border: 4 });
    // A dark module at column 3 of row 2 becomes the unit square `M3 2h1v1h-1z`; a light one
    // becomes an empty string and leaves no mark.
    const dots = data.flatMap((row, y) => row.map((isDark, x) => (isDark ? `M${x} ${y}h1v1h-1z` : '')));
    // The view box scales a code of any size to 480 pixels. With a step of 500, the second code
    // starts at x = 500, 20 pixels after the first.
    return `<svg x="${place * 500}" width="480" height="480" viewBox="0 0 ${size} ${size}"><path d="${dots.join('')}"/></svg>`;
  });
  return Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${texts.length * 500}" height="500"><path fill="white" d="M0 0h2000v500H0z"/>${codes.join('')}</svg>`,
  );
}

/**
 * Returned as an unfinished sharp pipeline, so that a caller can lay pictures on it before
 * `toBuffer`.
 */
const wall = () => sharp({ create: { width: 1280, height: 720, channels: 3, background: 'white' } }).png();

/** What the phone's camera sees from its next opening on. */
function makeFilm() {
  const folder = mkdtempSync(join(tmpdir(), 'tavlo-film-'));
  // The hook belongs to the running test, so `makeFilm` has to be called inside one.
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  const film = join(folder, 'film.mjpeg');
  const show = async (picture: Buffer | string) => {
    // The whole picture stays in view: one code of 500 by 500 grows to 720 by 720, with a bar of
    // 280 pixels on either side.
    const frame = await sharp(picture)
      .resize(1280, 720, { fit: 'contain', background: '#987' })
      .flatten({ background: '#fff' })
      .jpeg({ quality: 90 })
      .toBuffer();
    // Motion JPEG is one JPEG after another; two equal frames make a film that stands still.
    writeFileSync(film, Buffer.concat([frame, frame]));
  };
  return { film, show };
}

/**
 * Returns after the second tap without waiting for the camera, so callers wait for the result they
 * expect.
 */
async function openScanner(page: Page): Promise<void> {
  await on(page, 'top-scan').tap();
  await on(page, 'scan-sheet-scan').tap();
}

test('the exported picture of open days opens its creator, from the album and by the camera', async () => {
  const { film, show } = makeFilm();
  await show(drawCodes('你好，这是别人的二维码'));
  const { openApp } = await startTavlo();
  const page = await openApp({ film });
  for (const id of ['tab-miniApps', 'more-tile-bookings', 'bk-intro-ok', 'bk-menu', 'bk-nav-availability'])
    await on(page, id).tap();
  await on(page, 'av-share-image').tap();
  // The wait for the download starts before the tap; an event fired in between would otherwise be
  // missed.
  const [download] = await Promise.all([page.waitForEvent('download'), on(page, 'render-save').tap()]);
  const picture = await download.path();
  // A fresh start leaves the pages opened above and brings back the main screen with its scan
  // button.
  await page.reload();

  await openScanner(page);
  await on(page, 'scan-copy').tap();
  await page.getByText('已复制').waitFor();
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe('你好，这是别人的二维码');
  // Collects every request but GETs from here on. It has to stay empty to the end: neither picture
  // may be sent away to be read.
  const sent: string[] = [];
  // The only other request: a while after the start the app signs in the service's web pages.
  const isOfStart = (url: string) => url.endsWith('/auth/web-session');
  page.on('request', (request) => {
    if (request.method() !== 'GET' && !isOfStart(request.url())) sent.push(request.url());
  });
  // Set before the tap that opens the chooser, and only for that one.
  page.once(
    'filechooser',
    (picker) => void picker.setFiles({ name: 'a.png', mimeType: 'image/png', buffer: readFileSync(picture) }),
  );
  await on(page, 'scan-pick-picture').tap();
  await on(page, 'card-share').waitFor();
  await on(page, 'card-back').tap();

  // Beside a code of somebody else, the second time that the camera opens.
  await show(
    await wall()
      .composite([
        { input: await sharp(picture).resize({ height: 700 }).toBuffer(), gravity: 'east' },
        { input: await sharp(drawCodes('https://evil.test')).resize(300).png().toBuffer(), gravity: 'west' },
      ])
      .toBuffer(),
  );
  // Both codes are in the picture now, and the creator's card has to open all the same.
  await openScanner(page);
  await on(page, 'card-share').waitFor();
  expect(sent).toEqual([]);
});

test('the camera is on only while the scanner is seen', async () => {
  const { film, show } = makeFilm();
  await show(await wall().toBuffer());
  const { openApp } = await startTavlo();
  const page = await openApp({ film });
  // Wrapped before the scanner first opens, so that no track escapes the count. `bind` is needed
  // because the browser's method works only on its own object.
  await page.evaluate(() => {
    const { mediaDevices } = navigator;
    const open = mediaDevices.getUserMedia.bind(mediaDevices);
    const tracks: MediaStreamTrack[] = [];
    mediaDevices.getUserMedia = async (wish) => {
      const picture = await open(wish);
      tracks.push(...picture.getTracks());
      return picture;
    };
    // A stopped track turns to 'ended', so 0 means that each camera track handed out so far was
    // stopped.
    Object.assign(window, { running: () => tracks.filter((track) => track.readyState === 'live').length });
  });
  const isRunning = () => page.evaluate(() => (window as unknown as { running(): number }).running());
  const hide = (isHidden: boolean) =>
    page.evaluate(
      (state) => {
        // An own property hides the browser's getter; `configurable` lets the next call define it
        // again.
        Object.defineProperty(document, 'visibilityState', { value: state, configurable: true });
        document.dispatchEvent(new Event('visibilitychange'));
      },
      isHidden ? 'hidden' : 'visible',
    );
  await openScanner(page);
  await expect.poll(isRunning).toBe(1);
  await hide(true);
  // Read once, not polled: the camera has to be off by the time the page has handled the event.
  // Opening takes a while and is polled.
  expect(await isRunning()).toBe(0);
  await hide(false);
  await expect.poll(isRunning).toBe(1);
  await on(page, 'scan-close').tap();
  expect(await isRunning()).toBe(0);
  // Left before the camera has come.
  await openScanner(page);
  await page.keyboard.press('Escape');
  await on(page, 'scan-page').waitFor({ state: 'detached' });
  // Polled, since a track that arrives late may be live for a moment before it is stopped.
  await expect.poll(isRunning).toBe(0);
});
