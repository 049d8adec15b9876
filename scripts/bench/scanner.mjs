/*
 * Shows a generated QR code to the browser's fake camera, and measures the longest step while the
 * camera runs and the time until the code is found. The film is written before the browser opens,
 * because its path is one of the launch arguments. Between runs leave closes the scanner, so that
 * the next one can start from the same button. timeToFind watches from within the page, and the
 * median of five runs at a CPU rate of 4 is reported.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { encode } from 'uqr';
import { longestStep, seenOn } from '../bench-steps.mjs';
import { median } from './first-screen.mjs';

/** A hand that holds a foreign code before the camera. */
export async function measure({ openSignedIn, report }) {
  const folder = mkdtempSync(join(tmpdir(), 'tavlo-film-'));
  const film = join(folder, 'film.mjpeg');
  const frame = await photoOfCode();
  // An MJPEG film is JPEG pictures one after another; two equal ones make a still scene.
  writeFileSync(film, Buffer.concat([frame, frame]));
  const page = await openSignedIn({
    slowdown: 1,
    permissions: ['camera'],
    args: [
      '--use-fake-device-for-media-stream',
      '--use-fake-ui-for-media-stream',
      `--use-file-for-fake-video-capture=${film}`,
    ],
  });
  const tap = (id) => seenOn(page, id).first().tap();
  try {
    await tap('top-scan');
    await tap('scan-sheet-scan');
    await tap('scan-continue');
    // Between two showings of the sheet there is the camera alone.
    await page.waitForTimeout(300);
    const running = await longestStep(page, () => page.waitForTimeout(1500));
    report('scanner: longest step while the camera runs', running, 'ms', 50);
    await leave(page);

    const session = await page.context().newCDPSession(page);
    await session.send('Emulation.setCPUThrottlingRate', { rate: 4 });
    const found = [];
    for (let time = 0; time < 5; time++) {
      await tap('top-scan');
      // Started before the tap that opens the camera, so that its first picture is not missed.
      const search = page.evaluate(timeToFind);
      await tap('scan-sheet-scan');
      found.push(await search);
      await leave(page);
    }
    report('scanner: from the first picture until its code is found', median(found), 'ms', 1000);
  } finally {
    await page.context().close();
    rmSync(folder, { recursive: true, force: true });
  }
}

/** The sheet about the code comes back as long as the code is in view. */
async function leave(page) {
  const scanner = page.getByTestId('scan-page');
  // One Escape may close just the sheet, which can return, so the key is repeated until the
  // scanner is gone.
  while (await scanner.count()) {
    await page.keyboard.press('Escape');
    await page.waitForTimeout(300);
  }
}

async function photoOfCode() {
  const { data, size } = encode('https://www.example.com/somewhere', { border: 4 });
  // A dark module becomes a square of one unit: column 3 of row 2 gives M3 2h1v1h-1z. The viewBox
  // counts in modules and scales them to 300 pixels.
  const dots = data.flatMap((row, y) => row.map((isDark, x) => (isDark ? `M${x} ${y}h1v1h-1z` : '')));
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="300" height="300" viewBox="0 0 ${size} ${size}"><path fill="white" d="M0 0h${size}v${size}H0z"/><path d="${dots.join('')}"/></svg>`;
  // The grain fills the whole frame; the code is laid over its centre.
  const noise = { type: 'gaussian', mean: 140, sigma: 30 };
  return sharp({ create: { width: 1280, height: 720, channels: 3, background: 'grey', noise } })
    .composite([{ input: Buffer.from(svg) }])
    .jpeg({ quality: 85 })
    .toBuffer();
}

/** Milliseconds from the next live picture until the sheet with its code shows. */
function timeToFind() {
  return new Promise((resolve) => {
    let begin = 0;
    const look = () => {
      // From readyState 2 on the video has a picture to show. The time is set once, as 0 stands
      // for not begun.
      if (!begin && document.querySelector('video')?.readyState >= 2) begin = performance.now();
      if (document.querySelector('[data-testid="scan-not-tavlo"]')) resolve(performance.now() - begin);
      else requestAnimationFrame(look);
    };
    look();
  });
}
