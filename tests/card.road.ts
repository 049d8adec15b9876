/*
 * Opens creators' cards through the app's link parameter and checks what a visitor, the owner and
 * a guest each get to see. Each test calls startTavlo for itself and gets its pages from openApp.
 * Where two pages take part, the second is a different reader of a card: the owner after the
 * visitor, or a plain browser tab after the app. The sharing test feeds the copied link back in,
 * so the link is proved by opening it and not by its wording.
 */
import { expect, test } from 'vitest';
import { pagesAddress } from '../host/pages-address.ts';
import { seen, startTavlo } from './tavlo.ts';

/**
 * The first test waits for '2026年11月' on the card, which is the month of this moment, so the two
 * have to change together.
 */
const now = '2026-11-14T10:00:00+08:00';
/**
 * The address goes in unencoded. That holds while a name has no & or # in it, since either would
 * end the value of `link` early.
 */
const linkTo = (name: string) => `?link=https://www.tavlo.test/u/${name}`;

test("what a creator's card promises is what the ledger says", async () => {
  const { openApp } = await startTavlo({ now });
  const page = await openApp({ path: linkTo('linxia') });
  const on = (id: string) => seen(page, id).first();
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

test('a dot leads to its page, and no other dot lies over it', async () => {
  const { openApp } = await startTavlo({ now });
  const page = await openApp({ path: linkTo('shanlan') });
  // Playwright taps only if the element itself would receive the touch at that point, so another
  // dot lying over this one makes the tap time out. Dot 1 leads to 'No.02 /': the ids of the dots
  // run one behind the page numbers.
  await page.getByTestId('card-dot-1').tap();
  await page.getByText('No.02 /').filter({ visible: true }).waitFor();
});

test('a paused card is closed to others, and its owner reads so beside the open days', async () => {
  const { openApp } = await startTavlo({ now });
  const visitor = await openApp({ path: linkTo('studio99') });
  await visitor.getByTestId('card-error').waitFor();
  expect(await visitor.getByTestId('card-error').innerText()).toBe('这张卡片暂未公开');
  await visitor.getByTestId('card-back').tap();
  await visitor.getByTestId('card-error').waitFor({ state: 'detached' });

  const owner = await openApp({ account: '13800138008' });
  const tap = (id: string) => seen(owner, id).first().tap();
  for (const id of ['tab-miniApps', 'more-tile-bookings', 'bk-intro-ok', 'bk-menu', 'bk-nav-availability']) {
    await tap(id);
  }
  await owner.getByText('你的卡片已暂停，档期暂时不会显示。').waitFor();
});

test('a card is handed on as a link, and as a code that others scan', async () => {
  const { openApp } = await startTavlo({ now });
  const visitor = await openApp({ account: '13800138008', path: linkTo('linxia') });
  // The hyphen at the end keeps the button 'card-share' itself out of the match.
  const ways = visitor.locator('[data-testid^="card-share-"]');
  await visitor.getByTestId('card-share').tap();
  await visitor.getByTestId('card-share-copy').waitFor();
  // allInnerTexts does not wait, hence the wait for one of the ways above. toEqual also fixes
  // their order and number.
  expect(await ways.getByText(/./).allInnerTexts()).toEqual(['复制卡片链接', '分享给朋友', '二维码']);
  await visitor.getByTestId('card-share-copy').tap();
  await visitor.getByText('链接已复制').waitFor();
  const link = await visitor.evaluate(() => navigator.clipboard.readText());

  const owner = await openApp({ path: `?link=${link}` });
  await owner.getByTestId('card-edit').waitFor();
  // count() answers at once, so it is asked only after card-edit has shown that the card is there.
  expect(await owner.getByTestId('card-report').count()).toBe(0);
  await owner.getByTestId('card-back').tap();
  const tap = (id: string) => seen(owner, id).first().tap();
  for (const id of ['top-menu', 'drawer-who', 'profile-scan']) await tap(id);
  await owner.getByRole('img', { name: '我的卡片二维码' }).waitFor();
  await tap('my-card-qr-scan');
  await owner.getByTestId('my-card-qr-page').waitFor({ state: 'detached' });
  await owner.getByText('扫一扫').filter({ visible: true }).first().waitFor();
});

test("a card's page in a browser leads to the card in the app, and has no such way inside the app", async () => {
  const switches = { guest_browse: true, native_card: false };
  const { host, openApp } = await startTavlo({ now, switches });
  const inApp = await openApp({ path: linkTo('linxia') });
  const web = inApp.frameLocator('[data-web-view]');
  await web.getByRole('heading', { name: '林夏' }).waitFor();
  // isVisible does not wait either; the heading found before it proves that the page has loaded.
  expect(await web.getByText('打开完整卡片').isVisible()).toBe(false);

  // A tab of the same browser names itself as the app does.
  const tab = await inApp.context().newPage();
  await tab.goto(new URL('/u/linxia?f=qr', pagesAddress(new URL(host.address))).href);
  const way = tab.getByText('打开完整卡片');
  const link = 'https://www.tavlo.test/u/linxia?f=qr';
  // The query of the web page must travel inside the link. Encoded, '?f=qr' becomes '%3Ff%3Dqr'
  // and stays part of the value of `link`.
  expect(await way.getAttribute('href')).toBe(`${host.address}?link=${encodeURIComponent(link)}`);
});

test('a guest reads a card whose link has led there', async () => {
  const { host, openApp } = await startTavlo({ now, switches: { guest_browse: true } });
  const page = await openApp({ as: 'new' });
  await page.goto(new URL('/u/linxia', pagesAddress(new URL(host.address))).href);
  await page.getByText('打开完整卡片').tap();
  // The link has to outlive this step: the card is expected only after it has been accepted.
  await page.getByTestId('firstrun-accept').tap();
  await page.getByTestId('card-view').getByText('全天跟拍').waitFor();
});
