/*
 * Checks that requests whose connection is lost on the way leave no duplicates behind. The page
 * talks to the host through a gateway, and each path pushed to its lost list marks a connection to
 * break. First an order is saved, then two photos are uploaded, and both times the test counts
 * what has arrived.
 */
import { expect, test } from 'vitest';
import { startGateway } from '../host/test-gateway.ts';
import { takePhoto } from '../service/uploads/test-uploads.ts';
import { addPhotos } from './add-photos.ts';
import { seen, startTavlo } from './tavlo.ts';

test('what the browser sends again by itself is done once: an order, and photos on all their ways', async () => {
  const { host, openApp } = await startTavlo({ now: '2026-11-14T10:00:00+08:00' });
  const { address, lost } = await startGateway(host);
  const page = await openApp({ address });
  const on = (id: string) => seen(page, id).first();
  const tap = (id: string) => on(id).tap();

  await tap('tab-miniApps');
  await tap('more-tile-bookings');
  await tap('bk-intro-ok');
  await tap('bk-fab');
  await tap('bk-fab-shoot');
  await page.getByLabel('CN', { exact: true }).fill('阿狸');
  // Named only now, just before the save, so that the steps before it run undisturbed.
  lost.push('/api/bookings/orders');
  await tap('bk-order-save');
  await on('bk-order-save').waitFor({ state: 'detached' });
  await on('cal-day-2026-11-14').getByText('阿狸').first().waitFor();
  expect(await on('cal-day-2026-11-14').getByText('阿狸').count()).toBe(1);
  await page.keyboard.press('Escape');

  const photos = await Promise.all(
    [1, 2].map(async (one) => ({
      name: `${one}.jpg`,
      mimeType: 'image/jpeg',
      buffer: await takePhoto({ size: [900 + one, 700] }),
    })),
  );
  lost.push('/storage/uploads', '/api/upload-drafts', '/api/upload');
  await addPhotos(page, photos);
  await tap('upload-submit-all');
  await on('upload-complete').waitFor();
  // An empty list shows that each loss really took place; without this the test could pass on a
  // sound connection.
  expect(lost).toEqual([]);
  // A photo that came twice would be waiting there.
  const left = page.waitForResponse((reply) => /upload-drafts$/.test(reply.url()) && reply.ok());
  await page.reload();
  expect(await (await left).json()).toMatchObject({ items: [] });
});
