/*
 * Takes a generated collage through the splitter on one page: analysis, a crop by hand, then the
 * cutting. The stages build on one another, so their order is fixed; the crop is cancelled before
 * the cutting is confirmed. Analysis and cutting are timed by the clock of this process, from
 * before the tap until the page shows the result, with the longest step measured beside them. The
 * crop is judged in the browser, where dragCorner compares the box with the finger frame by frame.
 */
import sharp from 'sharp';
import { longestStep, seenOn } from '../bench-steps.mjs';
import { addPhotos } from './uploads.mjs';

/** A collage of 12 megapixels is taken apart, and a part of it chosen by hand. */
export async function measure({ openSignedIn, report }) {
  const page = await openSignedIn({ slowdown: 1, account: '13800138009' });
  // Once a page has a dialog listener, Playwright leaves the answer to it, and an unanswered
  // dialog would hold the page up.
  page.on('dialog', (dialog) => void dialog.accept());
  const seen = (testId) => seenOn(page, testId);
  try {
    await addPhotos(page, [{ name: 'collage.jpg', mimeType: 'image/jpeg', buffer: await takeCollage() }]);
    await page.locator('[data-testid="upload-tool-split"]:not([disabled])').waitFor({ timeout: 60_000 });
    await page.waitForTimeout(1000);
    let began = Date.now();
    await seen('upload-tool-split').tap();
    await seen('split-collage-page').waitFor();
    // Begins when the splitter's page is there, so opening it counts in the time reported below
    // but not in this step.
    const analysing = await longestStep(page, () => seen('split-detected').waitFor({ timeout: 60_000 }));
    report('collage: until it is analysed and its frames are off', Date.now() - began, 'ms');
    report('collage: longest step of the page meanwhile', analysing, 'ms', 50);
    if (!(await seen('split-status').isVisible())) await seen('split-preview').tap();

    await seen('split-crop-0').tap();
    await seen('crop-handle-se').waitFor();
    await page.waitForTimeout(500);
    const session = await page.context().newCDPSession(page);
    // Slows the drag alone: the rate goes back to 1 before the cutting is timed.
    await session.send('Emulation.setCPUThrottlingRate', { rate: 4 });
    const behind = await dragCorner(page, session, seen('crop-handle-se'));
    report('crop: frames in which the box is not where the finger is', behind, 'frames', 0);
    await session.send('Emulation.setCPUThrottlingRate', { rate: 1 });
    // No finger gets from the corner to the button at once; the browser takes that for the same touch.
    await page.waitForTimeout(300);
    await seen('crop-cancel').tap();

    began = Date.now();
    await seen('split-confirm').tap();
    const cutting = await longestStep(page, () =>
      seen('split-collage-page').waitFor({ state: 'hidden', timeout: 60_000 }),
    );
    report('collage: until its pictures are cut', Date.now() - began, 'ms');
    report('collage: longest step of the page meanwhile', cutting, 'ms', 50);
  } finally {
    await page.context().close();
  }
}

/** Two pictures over three, each with a grain, on white. */
async function takeCollage() {
  // Left, top, width and height, with gutters of 40 pixels: 1980 + 40 = 2020 in the upper row;
  // 1306 + 40 = 1346 and 1346 + 1308 + 40 = 2694 in the lower, which ends at 4000.
  const parts = [
    [0, 0, 1980, 1480],
    [2020, 0, 1980, 1480],
    [0, 1520, 1306, 1480],
    [1346, 1520, 1308, 1480],
    [2694, 1520, 1306, 1480],
  ];
  const pictures = parts.map(async ([left, top, width, height], index) => {
    // Brightness here and red below rise with the index, so the five pictures differ from one
    // another.
    const noise = { type: 'gaussian', mean: 110 + index * 15, sigma: 24 };
    const grain = sharp({ create: { width, height, channels: 3, background: '#888', noise } });
    return {
      left,
      top,
      input: await grain
        .tint({ r: 90 + index * 30, g: 120, b: 180 })
        .png()
        .toBuffer(),
    };
  });
  return sharp({ create: { width: 4000, height: 3000, channels: 3, background: '#fff' } })
    .composite(await Promise.all(pictures))
    .jpeg({ quality: 88 })
    .toBuffer();
}

/** Moves a corner to and fro. Gives how many drawn frames showed it away from the last point that had arrived. */
async function dragCorner(page, session, handle) {
  const box = await handle.boundingBox();
  // The finger takes the handle by its centre, so the two should coincide during the whole drag.
  const start = { x: box.x + box.width / 2, y: box.y + box.height / 2 };
  await page.evaluate((corner) => {
    // Stays undefined until the first move arrives; frames before that are not judged.
    let finger;
    window.framesBehind = 0;
    document.addEventListener('pointermove', ({ clientX, clientY }) => {
      // Keeps the point as the page received it, so a delay in delivery is not charged to the box.
      finger = [clientX, clientY];
    });
    const look = () => {
      const expected = finger;
      // What this frame will draw is settled when the next one begins.
      requestAnimationFrame(look);
      if (!expected) return;
      const { x, y, width, height } = document.querySelector(corner).getBoundingClientRect();
      const away = Math.hypot(x + width / 2 - expected[0], y + height / 2 - expected[1]);
      // Two pixels are allowed: 1 across and 1 down is 1.4 and passes, 2 and 1 is 2.2 and counts.
      if (away > 2) window.framesBehind++;
    };
    requestAnimationFrame(look);
  }, '[data-testid="crop-handle-se"]');
  const touch = (type, ...touchPoints) => session.send('Input.dispatchTouchEvent', { type, touchPoints });
  await touch('touchStart', start);
  for (let step = 0; step < 90; step++) {
    // Runs from 0 to 120 pixels and back, starting at 0 so that the first move makes no jump.
    // Taken from both x and y, it pulls the corner up and to the left.
    const way = 60 * (1 - Math.cos(step / 8));
    await touch('touchMove', { x: start.x - way, y: start.y - way });
    await page.waitForTimeout(16);
  }
  await touch('touchEnd');
  return page.evaluate(() => window.framesBehind);
}
