/*
 * Uploads three photos while answers get lost, a transfer is cut and the page is reloaded in the
 * middle of publishing. The number of works in the profile is read before and after, and must grow
 * by exactly three. Faults are queued just before the step they are meant to hit.
 */
import { expect, test } from 'vitest';
import { takePhoto } from '../service/uploads/test-uploads.ts';
import { addPhotos } from './add-photos.ts';
import { seen, startTavlo } from './tavlo.ts';

test('three photos become three works, whatever the network and the phone do meanwhile', async () => {
  const { openApp, faults } = await startTavlo();
  const page = await openApp();
  const on = (id: string | RegExp) => seen(page, id);
  const works = async () => Number.parseInt((await on('profile-stat-works').textContent()) ?? '', 10);
  await on('top-menu').tap();
  await on('drawer-who').tap();
  const before = await works();

  const photos = await Promise.all(
    [1, 2, 3].map(async (one) => ({
      name: `${one}.jpg`,
      mimeType: 'image/jpeg',
      buffer: await takePhoto({ size: [900 + one, 700] }),
    })),
  );
  // One answer never comes, and one photo is cut off on its way to the storage.
  faults.push({ path: '/api/upload-drafts', method: 'POST', kind: 'unanswered', times: 1 });
  faults.push({ path: '/storage/uploads', method: 'POST', kind: 'cut', after: 900, times: 1 });
  await addPhotos(page, photos);
  await on('upload-rotate-right').tap();

  // The phone ends the app while the first works are being published.
  faults.push({ path: '/api/upload', method: 'POST', kind: 'unanswered', times: 1 });
  // The pattern ends after upload, so requests for drafts do not match. Waiting for this request
  // puts the reload after publishing has begun.
  const sent = page.waitForRequest((request) => /\/api\/upload$/.test(request.url()));
  await on('upload-submit-all').tap();
  await sent;
  page.on('dialog', (dialog) => void dialog.accept());
  await page.reload();
  await on('tab-upload').tap();
  // After the reload the batch may be waiting or already complete, and both are fine. What is left
  // decides which submit button is there.
  await on('upload-resume-continue').or(on('upload-complete')).first().waitFor();
  if (await on('upload-resume-continue').isVisible()) {
    await on('upload-resume-continue').tap();
    await on('upload-submit-all').or(on('upload-submit')).first().tap();
  }
  await on('upload-complete').waitFor();
  await on('feature-back').tap();
  await on('top-menu').tap();
  await on('drawer-who').tap();
  // A higher number would mean a photo published twice.
  await expect.poll(works).toBe(before + 3);
});
