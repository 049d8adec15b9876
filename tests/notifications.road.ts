/*
 * Lets one account like a work and follow its owner, and checks the bell on two pages of that
 * owner. The numbers are compared with the count from before, so it has to be read before the
 * other account acts. Reading on the first page must then clear both bells.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { leaveAndReturn, startTavlo } from './tavlo.ts';

const imageId = '202609180009';

const bell = (page: Page) => page.getByTestId('top-bell-count');

async function openNotifications(page: Page, text: string) {
  await page.getByTestId('top-bell').tap();
  const row = page.getByTestId('notification-row').filter({ hasText: text }).first();
  await row.waitFor();
  return row;
}

test('what somebody does reaches the bell of whom it concerns, and is gone from both phones once read', async () => {
  const { openApp } = await startTavlo();
  // Both pages are opened without naming an account, so they stand for two phones of the same
  // user.
  const [phone, second] = [await openApp(), await openApp()];
  const before = Number(await bell(phone).textContent());
  const other = await openApp({
    account: '13800138008',
    path: `?link=https://www.tavlo.test/artwork/${imageId}`,
  });
  await other.getByTestId('detail-expand').tap();
  await other.getByTestId('detail-like').tap();
  await other.getByTestId('detail-follow').tap();
  // Only the second phone leaves and returns; the first stays open and has to learn the news while
  // in use.
  await leaveAndReturn(second);
  for (const page of [phone, second]) {
    // One like and one follow raise the count by 2.
    await expect.poll(() => bell(page).textContent()).toBe(String(before + 2));
  }

  const follow = await openNotifications(phone, '九号影棚 关注了你');
  await follow.getByText('未读').waitFor();
  await follow.getByRole('button', { name: '回关' }).tap();
  await follow.getByText('已互关').waitFor();
  await phone.getByTestId(`notification-work-${imageId}`).first().tap();
  await phone.getByTestId('detail-close').tap();
  await leaveAndReturn(second);
  // With nothing unread the count is not shown as 0: its element is gone.
  for (const page of [phone, second]) await expect.poll(() => bell(page).count()).toBe(0);

  const seen = await openNotifications(second, '九号影棚 关注了你');
  expect(await second.getByText('未读').count()).toBe(0);
  await seen.tap();
  await second.getByTestId('profile-name').getByText('九号影棚').waitFor();
});
