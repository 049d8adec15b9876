import { formatMonthDayWeekday, isDay } from '../../src/state/days.ts';
import { priceText } from '../billing/catalogue.ts';
import { type Call, type Handler, openGet, type RawReply, type Route } from '../core/area.ts';
import { idOf } from '../core/read-fields.ts';
import { isClock } from '../core/times.ts';
import { html, type Markup } from '../pages/markup.ts';
import { forMembers, rows, sitePage } from '../pages/site-page.ts';
import type { Ledger, Ledgers } from './ledger.ts';
import { type Order, peopleLabels, statusLabels } from './ledger-records.ts';

function planPage(
  call: Call,
  title: string,
  facts: readonly string[],
  links: readonly (readonly [string, string])[],
): RawReply {
  const lines = facts.filter((fact) => fact !== '').map((fact) => html`<p class="lead">${fact}</p>`);
  const buttons = links.map(([path, label]) => html`<a class="button" href="${path}">${label}</a>`);
  return sitePage(call, title, html`<h1>${title}</h1>${lines}${buttons}`);
}

/** All that an order says of its shoot; what it leaves open is left out. */
function orderPlan(ledger: Ledger, order: Order): Markup {
  const event = ledger.events.find(order.event_id);
  const queue = ledger.queues.find(({ queue_id }) => queue_id === order.queue_id);
  const who = [order.client_cn || '（未填 CN）', order.character_text].filter((part) => part !== '');
  const paid = (cents: number, isReceived: boolean) =>
    cents > 0 ? `${priceText(cents)}（${isReceived ? '已收' : '未收'}）` : '';
  const facts = [
    ['日期', formatMonthDayWeekday(order.date ?? '') || '未定日期'],
    ['时间', [order.start_time, order.end_time].filter((time) => time !== null).join('–')],
    ['漫展', event?.title],
    ['地点', [event?.city, event?.venue].filter(Boolean).join(' ')],
    ['联系方式', order.client_contact],
    ['服装', order.costume],
    ['内容', `${peopleLabels[order.people]}${order.photo_count > 0 ? ` · ${order.photo_count} 张` : ''}`],
    ['总价', order.price_total > 0 ? priceText(order.price_total) : ''],
    ['定金', paid(order.deposit, order.deposit_received)],
    ['尾款', paid(order.balance, order.balance_received)],
    ['备注', order.note],
  ].filter(([, text]) => text);
  const path = `/mini-apps/reference-queues/${queue?.queue_id}`;
  return html`<h1>${who.join(' · ')}</h1><p class="lead">${statusLabels[order.status]}</p>
<dl>${facts.map(([label, text]) => html`<dt>${label}</dt><dd>${text}</dd>`)}</dl>
${
  queue &&
  html`<h2>例图队列</h2>${rows([
    [queue.name, path],
    ['拍摄策划单', `${path}/plan`],
  ])}`
}<a class="button" href="/mini-apps/bookings/${order.booking_id}">打开单子</a>`;
}

const missing = (call: Call, what: string) =>
  planPage(call, '摄影策划', [`${what}不存在，或不属于当前账号。`], [['/mini-apps/bookings', '回到排单表']]);

const memberPage = (path: string, handler: Handler) => openGet(path, forMembers(handler));

/** The web pages on which shoots are planned; they lead back into the ledger. */
export function planPageRoutes(ledgers: Ledgers): Route[] {
  return [
    openGet('/mini-apps/shoot-plans/new', (call) => {
      const { query } = call;
      const date = query.get('date') ?? '';
      const start = query.get('start') ?? '';
      const given = new URLSearchParams({ ...(isDay(date) && { date }), ...(isClock(start) && { start }) });
      const when = [formatMonthDayWeekday(date), isClock(start) ? start : ''].join(' ').trim();
      const order = `/mini-apps/bookings/new${given.size > 0 ? `?${given}` : ''}`;
      return planPage(call, '新建正片策划', [when || '还没有选日期'], [[order, '记一单']]);
    }),

    memberPage('/mini-apps/shoot-plans/booking/:id', (call) => {
      const order = ledgers.of(call.userId).orders.find(call.params.id);
      if (!order) return missing(call, '这一单');
      return sitePage(call, '摄影策划', orderPlan(ledgers.of(call.userId), order));
    }),

    memberPage('/mini-apps/shoot-plans/event/:id', (call) => {
      const event = ledgers.of(call.userId).events.find(call.params.id);
      if (!event) return missing(call, '这场漫展');
      const when = formatMonthDayWeekday(event.start_date);
      const path = `/mini-apps/bookings/events/${event.event_id}`;
      return planPage(call, `${event.title} · 策划`, [when, event.city, event.venue], [[path, '打开漫展']]);
    }),

    memberPage('/mini-apps/shoot-plans/:id', (call) => {
      const plan = ledgers.of(call.userId).data.plans.find((one) => one.plan_id === idOf(call));
      if (!plan) return missing(call, '这份策划');
      const when = [formatMonthDayWeekday(plan.date), plan.start].join(' ');
      const order = `/mini-apps/bookings/new?${new URLSearchParams({ date: plan.date, start: plan.start })}`;
      return planPage(call, plan.title, [when, plan.scene, plan.characters.join('、')], [[order, '记一单']]);
    }),
  ];
}
