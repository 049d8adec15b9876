/*
 * Drives the paying side of the app: a membership, a top-up and a refund, each with a late or lost
 * answer or an impatient double tap. The tests place an order in the app, pay it on the page that
 * opens or by a direct request, and then check that the billing pages show it once. Faults are
 * queued just before the step they should hit.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { seen, startTavlo } from './tavlo.ts';

/**
 * This account has a renewal to refund, which the last test needs.
 */
const renewing = '13800138014';
const ordersPath = '/api/app/v1/billing/orders';

async function openBilling(page: Page): Promise<void> {
  await page.getByTestId('top-menu').click();
  await page.getByTestId('drawer-vip').click();
  await page.getByTestId('billing-credits').waitFor();
}

/** Ticks the rules and taps as an impatient person does; gives the page to pay on. */
async function goToPay(app: Page): Promise<Page> {
  await app.getByTestId('billing-agree-box').click();
  // The wait starts before the click, since the page to pay on may open while the click is still
  // under way.
  const opened = app.context().waitForEvent('page');
  // The second click must not lead to a second order; the membership test counts the rows for
  // that.
  await app.getByTestId('billing-pay').dblclick();
  const page = await opened;
  await app.getByTestId('billing-pending').waitFor();
  return page;
}

/** A browser without a window doesn't tell a page that it is in front again. */
const comeBack = (app: Page) => app.evaluate(() => void dispatchEvent(new Event('focus')));

/**
 * Hidden rows are left out, so that counts cover just what the user sees.
 */
const rows = (app: Page) => app.locator('[data-testid^="billing-row-"]').filter({ visible: true });

test('a membership is paid once and counts everywhere, though its result comes late', async () => {
  const { openApp } = await startTavlo();
  const app = await openApp();
  await openBilling(app);
  await app.getByTestId('billing-member-action').click();
  await app.getByTestId('billing-open').click();
  await app.getByTestId('billing-plan-quarter').click();
  // Kept to compare with the price on the page to pay on.
  const price = await app.getByTestId('billing-pay-amount').innerText();
  const payPage = await goToPay(app);
  await payPage.getByText(`付款 ${price}`).waitFor();
  await payPage.getByText('付款，结果晚 5 秒').click();
  await payPage.getByText('付款正在确认').waitFor();
  // The app gets its focus back while the payment is still being confirmed, so success must show
  // without another tap.
  await comeBack(app);
  await app.getByText('付款成功，权益已到账。').waitFor();

  // One order beside the sample's, at the price of the button.
  await app.getByTestId('billing-range').click();
  await app.getByTestId('billing-range-0').click();
  // `count()` doesn't wait, so the second row is awaited first; the count then rules out a third.
  await rows(app).nth(1).waitFor();
  expect(await rows(app).count()).toBe(2);
  expect(await rows(app).first().innerText()).toContain('¥79.00');
  await app.getByTestId('billing-tab-account').click();
  await app.getByTestId('billing-member-meta').getByText('剩余 90 天').waitFor();
  await seen(app, 'tab-search').click();
  await app.getByTestId('top-menu').click();
  await app.getByTestId('drawer-vip').getByText('高级会员').waitFor();
});

test('an order whose answer was lost is found again, and paid while the app is closed', async () => {
  const { faults, openApp } = await startTavlo();
  // Browser data kept in a folder outlives the closed app, and the later start with the same
  // folder finds it.
  const folder = mkdtempSync(join(tmpdir(), 'tavlo-phone-'));
  const app = await openApp({ folder });
  await openBilling(app);
  const credits = Number(await app.getByTestId('billing-credits').innerText());
  await app.getByTestId('billing-tab-topup').click();
  // Only the first order request loses its answer. The second tap must find that order again, or
  // the history below would hold three rows instead of two.
  faults.push({ kind: 'unanswered', path: ordersPath, times: 1 });
  await app.getByTestId('billing-agree-box').click();
  await app.getByTestId('billing-pay').click();
  await app.getByTestId('billing-message').getByText('网络连接失败').waitFor();
  const opened = app.context().waitForEvent('page');
  await app.getByTestId('billing-pay').click();
  const address = (await opened).url();
  // Closed before the payment, so the app can learn of it only at its next start.
  await app.context().close();

  // Sends the form of the payment page from the test itself, as no browser is open now.
  const paid = await fetch(address, { method: 'POST', body: new URLSearchParams({ action: 'pay' }) });
  expect(await paid.text()).toContain('已经付款');

  const again = await openApp({ folder, as: 'known' });
  await again.getByTestId('snack-message').getByText('付款成功').waitFor();
  await openBilling(again);
  // The top-up adds 60 to the credits read before the order: 40 would become 100.
  await again
    .getByTestId('billing-credits')
    .getByText(String(credits + 60))
    .waitFor();
  await again.getByTestId('billing-tab-history').click();
  await rows(again).nth(1).waitFor();
  expect(await rows(again).count()).toBe(2);
  await again.context().close();
  // Removed only after the browser that uses it has closed.
  rmSync(folder, { recursive: true, force: true });
});

test('a refund whose answer was lost goes out once and shows at once', async () => {
  const { faults, openApp } = await startTavlo();
  const app = await openApp({ account: renewing });
  await openBilling(app);
  await app.getByTestId('billing-tab-vip').click();
  faults.push({ kind: 'unanswered', path: '/api/billing/auto-renew/refund', times: 1 });
  // The double click must leave a single question to confirm, and the lost answer must not cause a
  // second refund.
  await app.getByTestId('billing-auto-refund').dblclick();
  await app.getByTestId('billing-auto-refund-ok').click();
  await app.getByText('退款申请已提交，自动续费已取消。').waitFor();
  // Awaited first because the count on the next line is taken at once, without waiting.
  await app.getByTestId('billing-open').waitFor();
  expect(await app.getByTestId('billing-auto-state').count()).toBe(0);
  await app.getByTestId('billing-tab-history').click();
  // The wait accepts a single match only, so two such refunds in the list would fail it.
  await rows(app).getByText('已退 ¥25.00').waitFor();
  await app.getByTestId('billing-tab-account').click();
  await app.getByTestId('billing-member-title').getByText('会员已到期').waitFor();
});
