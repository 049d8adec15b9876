/*
 * Uses the shooting tools on a phone without a network, closes it, and opens a second app on the
 * same folder to see that the settings are still there. The folder is what links the two sessions.
 * The second session is online, so that the requests made while a picture is picked can be
 * measured.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright';
import sharp from 'sharp';
import { expect, onTestFinished, test } from 'vitest';
import { signIn, startTavlo } from './tavlo.ts';

const skyBlue = { width: 900, height: 600, channels: 4, background: '#12abff' } as const;

async function pickSky(page: Page) {
  const buffer = await sharp({ create: skyBlue }).png().toBuffer();
  // Listening begins before the tap, so that the file chooser cannot open unnoticed.
  const picked = page.waitForEvent('filechooser');
  await page.getByTestId('st-file').tap();
  await (await picked).setFiles({ name: 'sky.png', mimeType: 'image/png', buffer });
  await page.getByTestId('st-color-0').getByText('#12ABFF').waitFor();
}

test('on the set the tools work without a network, and the next day all is as it was left', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tavlo-phone-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
  const { openApp } = await startTavlo();
  const page = await openApp({ folder, width: 360, as: 'login' });
  const on = (id: string) => page.getByTestId(id);
  // The app loads the tools' code ahead while the first screen is idle; this worker comes last.
  const loadedAhead = page
    .waitForEvent('worker', {
      predicate: (worker) => worker.url().includes('palette-worker'),
      timeout: 60_000,
    })
    .then((worker) => worker.waitForEvent('close'));
  await signIn(page);
  await loadedAhead;
  // Going offline any earlier could cut off the worker's code while it is still loading.
  await page.context().setOffline(true);

  await on('tab-miniApps').tap();
  await on('more-tile-shooting_tools').tap();
  await on('mtab-temp').tap();
  await on('st-preset-3200').tap();
  await on('st-gel-cto-full').tap();
  // The gel takes 3200 K, or 312.5 mired, to about 471.5 mired, and 1,000,000 / 471.5 gives 2121
  // K.
  await on('st-result-kelvin').getByText('2121 K').waitFor();
  await on('mtab-ratio').tap();
  // This is the typographic minus sign, not a hyphen. Two stops less light make 2 × 2 = 4, hence
  // the ratio 1:4.
  await on('st-ambient').fill('−2');
  await on('st-ratio-result').getByText('1:4').nth(1).waitFor();
  await on('mtab-palette').tap();
  await pickSky(page);
  await page.context().close();

  const next = await openApp({ folder, as: 'known' });
  await next.getByTestId('tab-miniApps').tap();
  await next.getByTestId('more-tile-shooting_tools').tap();
  const sent: number[] = [];
  // A request without a body counts as 0.
  next.on('request', (request) => sent.push(request.postDataBuffer()?.length ?? 0));
  await next.getByTestId('mtab-palette').tap();
  await pickSky(next);
  // No picture leaves the phone: what the shell sends by itself is far smaller.
  expect(Math.max(0, ...sent)).toBeLessThan(500);
  await next.getByTestId('mtab-temp').tap();
  await next.getByTestId('st-stack-cto-full').waitFor();
  expect(await next.getByTestId('st-kelvin').inputValue()).toBe('3200');
});
