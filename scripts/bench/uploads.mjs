import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { longestStep, seenOn, watchMemory } from '../bench-steps.mjs';
import { median } from './first-screen.mjs';

const photos = 50;

/** A batch of photos as a camera of 24 megapixels makes them. */
export async function measure({ openSignedIn, report }) {
  const folder = mkdtempSync(join(tmpdir(), 'tavlo-photos-'));
  const files = await takePhotos(folder, photos, 6000, 4000);
  const page = await openSignedIn({ slowdown: 1 });
  // What the start still does is over by then. Half a minute after it the browser tidies up the memory of any page in
  // one long step: the photos are there before.
  await page.waitForTimeout(4000);
  const memory = await watchMemory(page, 'renderer');
  try {
    const adding = await longestStep(page, () => addPhotos(page, files));
    report(`uploads: longest step while ${photos} photos are added and stored`, adding, 'ms', 50);
    report('uploads: memory of the page meanwhile, at most', memory.most(), 'MB', 400);
    const session = await page.context().newCDPSession(page);
    await session.send('Emulation.setCPUThrottlingRate', { rate: 4 });
    const shown = [];
    for (const place of [5, 12, 3, 20, 8]) {
      const next = page.evaluate(timeToNextPicture);
      await page.getByTestId(`upload-thumb-${place}`).tap();
      shown.push(await next);
      await page.waitForTimeout(1500);
    }
    report('uploads: from the tap until another picture shows', median(shown), 'ms', 100);
  } finally {
    memory.stop();
    page.on('dialog', (dialog) => void dialog.accept());
    await page.context().close();
    rmSync(folder, { recursive: true, force: true });
  }
}

/** As a camera makes them: with grain, which takes its time to read. */
export async function takePhotos(folder, count, width, height) {
  const grain = { type: 'gaussian', mean: 128, sigma: 24 };
  const noise = await sharp({
    create: { width: 1500, height: 1000, channels: 3, background: '#888', noise: grain },
  })
    .resize(width, height, { kernel: 'nearest' })
    .png({ compressionLevel: 1 })
    .toBuffer();
  const files = [];
  for (let one = 0; one < count; one++) {
    const file = join(folder, `IMG_${width}_${one}.jpg`);
    // Each with a colour of its own: no two are the same picture.
    await sharp(noise)
      .tint({ r: 90 + one * 3, g: 120, b: 200 - one * 2 })
      .jpeg({ quality: 88 })
      .toFile(file);
    files.push(file);
  }
  return files;
}

/** Through the phone's picker, until they are stored. */
export async function addPhotos(page, files) {
  const seen = (testId) => seenOn(page, testId);
  page.once('filechooser', (picker) => void picker.setFiles(files));
  await seen('tab-upload').tap();
  const question = seen('first-upload-confirm');
  const ways = question.or(seen('upload-pick-gallery'));
  for (const list = seen('upload-list'); ; ) {
    await ways.or(list).first().waitFor({ timeout: 300_000 });
    if (await list.isVisible()) return;
    // The question may come up over the way that was seen first.
    const way = (await question.isVisible()) ? question : ways.first();
    await way.tap({ timeout: 2000 }).catch(() => {});
  }
}

/** Milliseconds from the next tap until the large place holds another picture. */
function timeToNextPicture() {
  const find = () => document.querySelector('[data-testid="upload-preview"] img');
  const known = find()?.src;
  return new Promise((resolve) => {
    const begin = ({ timeStamp }) => {
      const look = () => {
        const picture = find();
        if (!picture?.complete || picture.src === known) requestAnimationFrame(look);
        else requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - timeStamp)));
      };
      look();
    };
    document.addEventListener('click', begin, { once: true, capture: true });
  });
}
