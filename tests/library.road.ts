/*
 * Plays one account's visit to its library in a browser page against a service that startTavlo
 * starts. The first test picks five works and deletes them while faults cut the network, repeats
 * the deletion, then releases a work and looks for it on a second page. The second test uploads a
 * damaged and a good picture through the embedded web page. The counts build on each other, so the
 * steps only hold in this order.
 */
import { readFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { startTavlo } from './tavlo.ts';

test('a member deletes works while the network dies, and releases one that others then find', async () => {
  const { openApp, faults } = await startTavlo();
  const page = await openApp({ account: '13800138009', width: 360 });
  const on = (id: string) => page.getByTestId(id);
  const tiles = on('library-list').locator('[data-testid^=masonry-]');
  // The keys count on from 202609190100, so work(7) is masonry-202609190107.
  const work = (number: number) => on(`masonry-${202609190100 + number}`);
  const deletions: string[] = [];
  page.on('request', (request) => {
    // The last two digits tell the works apart: a request for 202609190103 is noted as 03.
    if (request.method() === 'DELETE') deletions.push(request.url().slice(-2));
  });
  await on('top-menu').click();
  await on('drawer-library').click();
  await on('library-usage').getByText('30 张').waitFor();
  await on('library-more').click();
  await expect.poll(() => tiles.count()).toBe(30);

  await on('library-manage').click();
  for (let number = 1; number <= 5; number++) await work(number).click();
  expect(await work(5).getAttribute('aria-pressed')).toBe('true');
  // The service deletes the third work but its reply is lost, and after that every request fails.
  faults.push({ path: '/api/image/202609190103', kind: 'unanswered' });
  faults.push({ path: '/api/library', kind: 'drop' });
  // Both double clicks must act as one: the list of requests below would show a work twice if the
  // second click started another round.
  await on('library-delete').dblclick();
  await on('library-confirm-ok').dblclick();
  // Five were picked: 01 and 02 are deleted, 03 went unanswered, and 04 and 05 were not even
  // requested.
  await on('snack-message').getByText('已删除 2 张，1 张不确定是否已删除，还有 2 张没有删除。').waitFor();
  expect(deletions).toEqual(['01', '02', '03']);
  await on('library-delete').getByText('删除（3）').waitFor();

  // The array is emptied in place because the service was handed this same one. The event then
  // tells the page that it is online, and the count falls to 27, since 03 was gone after all.
  faults.splice(0);
  await page.evaluate(() => dispatchEvent(new Event('online')));
  await on('library-usage').getByText('27 张').waitFor();
  await on('library-delete').click();
  await on('library-confirm-ok').click();
  await on('library-usage').getByText('25 张').waitFor();
  // The keyboard's focus stays in the same bar.
  await page.keyboard.press('Tab');
  expect(await on('library-pick-all').evaluate((one) => one === document.activeElement)).toBe(true);
  expect(await tiles.count()).toBe(24);

  await work(7).click();
  await on('library-release').click();
  await on('library-confirm-ok').click();
  await on('snack-message').getByText('已释放到公共图库').waitFor();
  await on('library-usage').getByText('24 张').waitFor();

  const other = await openApp();
  await other.getByTestId('tab-search').click();
  await other.getByTestId('sort-time').click();
  await other.getByTestId('search-grid').getByTestId('masonry-202609190107').waitFor();
  // The wait for 107 comes first; on a grid still loading, a count of zero would prove nothing.
  expect(await other.getByTestId('masonry-202609190108').count()).toBe(0);
});

test('pictures that are uploaded from the library arrive in it', async () => {
  const { openApp } = await startTavlo();
  const page = await openApp({ account: '13800138009' });
  const on = (id: string) => page.getByTestId(id);
  await on('top-menu').click();
  await on('drawer-library').click();
  await on('library-upload-top').click();
  const web = page.frameLocator('[data-web-view]');
  const damaged = { name: '坏.jpg', mimeType: 'image/jpeg', buffer: Buffer.from('ffd8ffe000', 'hex') };
  const sample = await readFile('service/samples/202609180001-standard.webp');
  await web
    .getByLabel('选择图片')
    .setInputFiles([damaged, { name: '好.webp', mimeType: 'image/webp', buffer: sample }]);
  await web.getByRole('button', { name: '上传' }).click();
  await web.getByText('已上传 1 张').waitFor();
  await web.getByText('坏.jpg：这张图片不完整或已损坏，请重新选择。').waitFor();
  // Back to the library, which shows what has come.
  await page.keyboard.press('Escape');
  // The account began with 30, and only the good file adds to that.
  await on('library-usage').getByText('31 张').waitFor();
});
