/*
 * Shows an order's payment page and takes the button that was pressed on it. Both routes find the
 * order through `orderOf`, which wants the `pass` from the query, so the form and the redirect
 * carry the query along. The POST changes the order through `Sales` and leads back to the GET,
 * which shows what became of it.
 */
import type { AccountDesk } from '../accounts/desk.ts';
import { labels, priceText } from '../billing/catalogue.ts';
import { itemText, type Order } from '../billing/order.ts';
import { Sales } from '../billing/sales.ts';
import { type Call, notFound, openGet, openPost, type Route, redirect } from '../core/area.ts';
import { textOf } from '../core/values.ts';
import { html } from './markup.ts';
import { asPage, sitePage } from './site-page.ts';

const path = '/billing/pay/:id';

/**
 * Needs a text for each status an order can have. The one for `PENDING` appears once `told_from`
 * is set, when the buttons are already gone.
 */
const outcomes = {
  PENDING: '付款正在确认，请回到 App 查看结果。',
  PAID: '已经付款，请回到 App 查看。',
  CANCELLED: '这笔订单已经关闭，不能再付款。如果你重新下了单，请用新的付款页。',
  EXPIRED: '这笔订单已经超时，不能再付款。',
  FAILED: '付款没有成功，请回到 App 重新下单。',
  REFUNDED: '这笔订单已经退款。',
} as const;

/**
 * Plays the pages of the payment providers. Nobody is charged, and an order's address opens its page for
 * anybody.
 */
export const paymentPages = (desk: AccountDesk): Route[] => {
  const sales = new Sales(desk.context);
  const orderOf = ({ params, query }: Call): Order => {
    const order = sales.get(params.id);
    // A wrong `pass` gets a plain "not found", which doesn't reveal that the order exists.
    if (order.pass !== query.get('pass')) throw notFound('这笔订单不存在。');
    return order;
  };

  return [
    openGet(
      path,
      asPage((call) => {
        const order = orderOf(call);
        // A provider without a label is shown by its key.
        const provider = labels.providers[order.provider] ?? order.provider;
        const isOpen = order.status === 'PENDING' && order.told_from === undefined;
        const choice = (action: string, label: string, look = '') =>
          html`<button class="${look}" name="action" value="${action}">${label}</button>`;
        const choices = html`<form method="post" action="${call.path}?${String(call.query)}">
${choice('pay', `付款 ${priceText(order.amount)}`)}${choice('late', '付款，结果晚 5 秒', 'plain')}
${choice('cancel', '取消', 'plain')}</form>`;
        const body = html`<h1>${provider}</h1><p class="lead">${itemText(order)}，${priceText(order.amount)}
<br>订单 ${order.id}</p>${isOpen ? choices : html`<p id="outcome">${outcomes[order.status]}</p>`}`;
        return sitePage(call, '付款', body);
      }),
    ),
    openPost(
      path,
      asPage((call) => {
        const order = orderOf(call);
        const action = textOf(call.body.action);
        // If the order has been closed or paid since the page was opened, the page only shows that.
        if (order.status === 'PENDING' && order.told_from === undefined) {
          // `pay` and `late` both pay the order and differ only in the flag handed on.
          if (action === 'cancel') sales.close(order, 'CANCELLED');
          else sales.pay(order, { late: action === 'late' });
        }
        // Answering with a redirect means that reloading the page doesn't send the form again.
        return redirect(`${call.path}?${call.query}`);
      }),
    ),
  ];
};
