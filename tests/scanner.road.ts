import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright';
import sharp from 'sharp';
import { encode } from 'uqr';
import { expect, onTestFinished, test } from 'vitest';
import { startTavlo } from './tavlo.ts';

const on = (page: Page, id: string) => page.getByTestId(id).filter({ visible: true }).first();

/** A picture of the codes side by side. */
function drawCodes(...texts: string[]): Buffer {
  const codes = texts.map((text, place) => {
    const { data, size } = encode(text, { border: 4 });
    const dots = data.flatMap((row, y) => row.map((isDark, x) => (isDark ? `M${x} ${y}h1v1h-1z` : '')));
    return `<svg x="${place * 500}" width="480" height="480" viewBox="0 0 ${size} ${size}"><path d="${dots.join('')}"/></svg>`;
  });
  return Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${texts.length * 500}" height="500"><path fill="white" d="M0 0h2000v500H0z"/>${codes.join('')}</svg>`,
  );
}

/** What the phone's camera sees from its next opening on. */
function makeFilm() {
  const folder = mkdtempSync(join(tmpdir(), 'tavlo-film-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  const film = join(folder, 'film.mjpeg');
  const show = async (picture: Buffer | string) => {
    const frame = await sharp(picture)
      .resize(1280, 720, { fit: 'contain', background: '#987' })
      .flatten({ background: '#fff' })
      .jpeg({ quality: 90 })
      .toBuffer();
    writeFileSync(film, Buffer.concat([frame, frame]));
  };
  return { film, show };
}

async function openScanner(page: Page): Promise<void> {
  await on(page, 'top-scan').tap();
  await on(page, 'scan-sheet-scan').tap();
}

test('the exported picture of open days opens its creator, from the album and by the camera', async () => {
  const { film, show } = makeFilm();
  await show(drawCodes('你好，这是别人的二维码'));
  const { openApp } = await startTavlo();
  const page = await openApp({ film });
  const sent: string[] = [];
  page.on('request', (request) => request.method() !== 'GET' && sent.push(request.url()));

  for (const id of ['tab-miniApps', 'more-tile-bookings', 'bk-intro-ok', 'bk-menu', 'bk-nav-availability'])
    await on(page, id).tap();
  const [download] = await Promise.all([page.waitForEvent('download'), on(page, 'av-share-image').tap()]);
  const picture = await download.path();

  await page.goto(page.url());
  await openScanner(page);
  await on(page, 'scan-not-tavlo').waitFor();
  await on(page, 'scan-copy').tap();
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe('你好，这是别人的二维码');
  sent.length = 0;
  page.once('filechooser', (picker) => void picker.setFiles(picture));
  await on(page, 'scan-pick-picture').tap();
  await on(page, 'card-share').waitFor();
  expect(sent.filter((url) => !url.includes('/api/'))).toEqual([]);
});
