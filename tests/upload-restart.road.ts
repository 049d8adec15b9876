import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright';
import sharp from 'sharp';
import { expect, onTestFinished, test } from 'vitest';
import { seen, startTavlo } from './tavlo.ts';

const photoOf = async (colour: string) => {
  const create = { width: 1600, height: 1200, channels: 3, background: colour } as const;
  const buffer = await sharp({ create }).jpeg().toBuffer();
  return { name: `${colour}.jpg`, mimeType: 'image/jpeg', buffer };
};

const on = (page: Page, id: string | RegExp) => seen(page, id).first();

test('a batch whose app is closed again and again becomes one work of each photo, as it was described', async () => {
  const { openApp, faults, dataFolder } = await startTavlo();
  const folder = mkdtempSync(join(tmpdir(), 'tavlo-phone-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
  const started = Date.now();
  const published = (): { createdAt: number; picture: { turns: number }; areParamsPublic: boolean }[] => {
    const { works = [] } = JSON.parse(readFileSync(join(dataFolder, 'service.json'), 'utf8'));
    return works.filter(({ createdAt }: { createdAt: number }) => createdAt > started);
  };
  let page = await openApp({ folder });
  const tap = (id: string | RegExp) => on(page, id).tap();
  const resume = async () => {
    page = await openApp({ folder, as: 'known' });
    await tap('tab-upload');
    await tap('upload-resume-continue');
    await on(page, 'upload-list').waitFor();
  };

  const photos = await Promise.all(['red', 'green', 'blue'].map(photoOf));
  // The page asks for the settings before or after the photos, whichever it knows first.
  page.once('filechooser', (picker) => void picker.setFiles(photos));
  await tap('tab-upload');
  await tap('first-upload-confirm');
  await on(page, 'upload-list').waitFor();
  await tap('upload-rotate-right');
  await tap('upload-shooting-public');
  // The app writes its queue to the phone's storage when it is idle.
  await page.evaluate(() => new Promise((done) => requestIdleCallback(() => done(true))));
  await page.context().close();
  await resume();

  // The service publishes the first one, but the reply is lost and the app is closed.
  faults.push(
    { path: '/api/upload', method: 'POST', kind: 'unanswered' },
    { path: '/api/upload-idempotency', kind: 'drop' },
  );
  await tap('upload-submit-all');
  await expect.poll(() => published().length).toBe(1);
  await page.context().close();
  faults.length = 0;
  await resume();
  await tap('upload-submit-all');
  await on(page, 'upload-complete').waitFor();
  // For each work its rotation, and whether the camera's settings are public.
  const described = () => published().map(({ areParamsPublic, picture }) => [picture.turns, areParamsPublic]);
  await expect
    .poll(() => described().sort())
    .toEqual([
      [0, true],
      [0, true],
      [1, false],
    ]);
});
