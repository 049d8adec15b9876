/*
 * Times how the palette tool reads a 48 megapixel photo, first as JPEG, then as PNG. takePhoto
 * writes both files to a temporary folder, and measure hands them one after the other to the
 * tool's file chooser in a signed-in page. The page's context and the folder go away at the end,
 * even when a step throws.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { longestStep, seenOn } from '../bench-steps.mjs';

/** The colours of a photo as a camera of 48 megapixels makes it. */
export async function measure({ openSignedIn, report }) {
  const folder = mkdtempSync(join(tmpdir(), 'tavlo-photos-'));
  const page = await openSignedIn({ slowdown: 1 });
  const seen = (testId) => seenOn(page, testId);
  try {
    const files = await takePhoto(folder);
    await seen('tab-miniApps').tap();
    await seen('more-tile-shooting_tools').tap();
    await seen('mtab-palette').tap();
    const session = await page.context().newCDPSession(page);
    for (const [type, file] of Object.entries(files)) {
      // What the screens before have left behind would be cleared away meanwhile.
      await session.send('HeapProfiler.collectGarbage');
      let started = 0;
      const reading = await longestStep(page, async () => {
        // Listening starts before the tap, or the event could pass unheard and the wait would time
        // out.
        const picker = page.waitForEvent('filechooser');
        await seen('st-file').tap();
        started = Date.now();
        await (await picker).setFiles(file);
        // Seeing the mark come and go ties the wait to this file: a result left from the JPEG
        // could satisfy the last wait at once.
        await seen('st-reading').waitFor({ state: 'attached' });
        await seen('st-reading').waitFor({ state: 'detached', timeout: 120_000 });
        await seen('st-palette-result').waitFor();
      });
      report(`tools: longest step while a ${type} of 48 megapixels is read`, reading, 'ms', 50);
      report(`tools: until the colours of that ${type} show`, Date.now() - started, 'ms');
    }
  } finally {
    await page.context().close();
    rmSync(folder, { recursive: true, force: true });
  }
}

async function takePhoto(folder) {
  const noise = { type: 'gaussian', mean: 128, sigma: 24 };
  const grain = sharp({ create: { width: 2000, height: 1500, channels: 3, background: '#888', noise } });
  const files = { jpeg: join(folder, 'IMG_1.jpg'), png: join(folder, 'IMG_1.png') };
  // Four times 2000 by 1500 each way gives 8000 by 6000; nearest repeats grain pixels instead of
  // smoothing them.
  const photo = sharp(await grain.png().toBuffer()).resize(8000, 6000, { kernel: 'nearest' });
  await photo.clone().jpeg({ quality: 90 }).toFile(files.jpeg);
  await photo.clone().png({ compressionLevel: 1 }).toFile(files.png);
  return files;
}
