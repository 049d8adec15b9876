/*
 * Shows a member's status, credits, renewal contract and latest orders on one page, which answers
 * under each billing address. The forms on it post to `renewalPath`, where the contract is
 * cancelled or refunded through `Sales`, and the redirect then draws the page anew with the
 * resulting state.
 */
import type { AccountDesk } from '../accounts/desk.ts';
import { labels, priceText, termsPath } from '../billing/catalogue.ts';
import { nextChargeAt } from '../billing/contract.ts';
import { itemText } from '../billing/order.ts';
import { Sales } from '../billing/sales.ts';
import { openGet, openPost, type Route, redirect } from '../core/area.ts';
import { chinaDay } from '../core/read-fields.ts';
import { html } from './markup.ts';
import { forMembers, rows, sitePage } from './site-page.ts';

/**
 * Posting here ends the contract; opening the same path shows the account page, as it fits
 * `/billing/:tab`.
 */
const renewalPath = '/billing/auto-renew';
/**
 * Takes the end of the list and turns it round: of 12 orders, the twelfth down to the third are
 * shown.
 */
const shownOrders = 10;

/** Shows membership and credits, and lets users end a contract. Purchases are made in the app. */
export const billingPages = (desk: AccountDesk): Route[] => {
  const { context } = desk;
  const sales = new Sales(context);
  const dayOf = (time: number) => chinaDay(new Date(time));

  const account = forMembers((call) => {
    const { userId } = call;
    const contract = sales.contractOf(userId);
    const until = sales.members.until(userId);
    const isMember = sales.members.isMember(userId);
    const { can_refund, charging, cancelled_text, price_changed, termination_text } =
      sales.describeContractOf(userId);
    // Both buttons sit in one form, and the value of the one pressed arrives as `action`.
    const end = (action: string, label: string) =>
      html`<button class="plain" name="action" value="${action}">${label}</button>`;
    // The order decides. A charge in progress hides everything else, then a missing or ended
    // contract is dealt with, so the last two branches can rely on an active one. The date of the
    // next charge appears only if the price has not changed.
    const state = charging
      ? '本期扣款处理中'
      : contract?.state !== 'ACTIVE'
        ? String(cancelled_text || termination_text || '没有开通')
        : price_changed
          ? '价格已调整，到期后不再扣费'
          : `下次扣费 ${dayOf(nextChargeAt(contract))} · ${priceText(contract.amount)}`;
    const body = html`<h1>会员与积分</h1>
${rows([
  ['会员', '', isMember ? `高级会员，到 ${dayOf(until ?? 0)}` : '免费会员'],
  ['积分', '', String(sales.credits.available(userId))],
  ['自动续费', '', state],
  ['服务规则', termsPath],
])}
${
  contract?.state === 'ACTIVE' &&
  html`<form method="post" action="${renewalPath}">${end('cancel', '取消自动续费')}
${can_refund === true && end('refund', '7 天内未使用，申请退款并取消')}</form>`
}
<h2>最近的订单</h2>
${rows(
  sales
    .ordersOf(userId)
    .slice(-shownOrders)
    .reverse()
    .map((order) => [
      itemText(order),
      '',
      `${priceText(order.amount)} · ${labels.states[order.status]} · ${dayOf(order.created * 1000)}`,
    ]),
)}
<p class="note">购买会员和积分，请在 Tavlo App 里进行。</p>`;
    return sitePage(call, '会员与积分', body);
  });

  return [
    ...['/billing', '/billing/:tab'].map((path) => openGet(path, account)),
    openPost(
      renewalPath,
      forMembers(({ userId, body }) => {
        // Anything but `refund` cancels, including a form sent without an action.
        if (body.action === 'refund') sales.refundRenewal(userId);
        else sales.cancelRenewal(userId);
        return redirect(renewalPath);
      }),
    ),
  ];
};
