import sharp from 'sharp';
import { longestStep } from '../bench-steps.mjs';

/** The colours of a photo as a camera of 48 megapixels makes it. */
export async function measure({ openSignedIn, report }) {
  const page = await openSignedIn({ slowdown: 1 });
  const seen = (testId) => page.getByTestId(testId).filter({ visible: true });
  await seen('tab-miniApps').tap();
  await seen('more-tile-shooting_tools').tap();
  await seen('mtab-palette').tap();
  for (const [type, buffer] of Object.entries(await takePhoto())) {
    const file = { name: `IMG_1.${type}`, mimeType: `image/${type}`, buffer };
    const started = Date.now();
    const reading = await longestStep(page, async () => {
      page.once('filechooser', (picker) => void picker.setFiles(file));
      await seen('st-file').tap();
      await seen('st-reading').waitFor({ state: 'attached' });
      await seen('st-reading').waitFor({ state: 'detached', timeout: 60_000 });
      await seen('st-palette-result').waitFor();
    });
    report(`tools: longest step while a ${type} of 48 megapixels is read`, reading, 'ms', 50);
    report(`tools: until the colours of that ${type} show`, Date.now() - started, 'ms');
  }
  await page.context().close();
}

async function takePhoto() {
  const noise = { type: 'gaussian', mean: 128, sigma: 24 };
  const grain = { create: { width: 2000, height: 1500, channels: 3, background: '#888', noise } };
  const photo = sharp(
    await sharp(grain).resize(8000, 6000, { kernel: 'nearest' }).png({ compressionLevel: 1 }).toBuffer(),
  );
  return {
    jpeg: await photo.clone().jpeg({ quality: 90 }).toBuffer(),
    png: await photo.clone().png({ compressionLevel: 1 }).toBuffer(),
  };
}
