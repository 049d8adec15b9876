import { expect, test } from 'vitest';
import { startTavlo } from './tavlo.ts';

const now = '2026-11-14T10:00:00+08:00';
const linkTo = (name: string) => `?link=https://www.tavlo.test/u/${name}`;

test("what a creator's card promises is what the ledger says", async () => {
  const { openApp } = await startTavlo({ now });
  const page = await openApp({ path: linkTo('linxia') });
  const on = (id: string) => page.getByTestId(id).filter({ visible: true }).first();
  const card = on('card-view');
  for (const text of ['摄影分享会', '全天跟拍', '2026年11月']) await card.getByText(text).first().waitFor();
  await on('card-back').tap();
  await card.waitFor({ state: 'detached' });

  await on('tab-miniApps').tap();
  await on('more-tile-bookings').tap();
  await on('bk-intro-ok').tap();
  await page.getByText('摄影分享会').filter({ visible: true }).first().waitFor();
  await on('bk-menu').tap();
  await on('bk-drawer-prices').tap();
  await on('bk-import-card').tap();
  await page.getByText('全天跟拍').filter({ visible: true }).first().waitFor();
});

test('a paused card is closed to others, and its owner reads so beside the open days', async () => {
  const { openApp } = await startTavlo({ now });
  const visitor = await openApp({ path: linkTo('studio99') });
  await visitor.getByTestId('card-error').waitFor();
  expect(await visitor.getByTestId('card-error').innerText()).toBe('这张卡片暂未公开');
  await visitor.keyboard.press('Escape');
  await visitor.getByTestId('card-error').waitFor({ state: 'detached' });

  const owner = await openApp({ account: '13800138008' });
  const tap = (id: string) => owner.getByTestId(id).filter({ visible: true }).first().tap();
  for (const id of ['tab-miniApps', 'more-tile-bookings', 'bk-intro-ok', 'bk-menu', 'bk-nav-availability']) {
    await tap(id);
  }
  await owner.getByText('你的卡片已暂停，档期暂时不会显示。').waitFor();
});
