import { formatMonthDayWeekday, isDay } from '../../src/state/days.ts';
import { openGet, page, type RawReply, type Route } from '../core/area.ts';
import { escapeMarkup } from '../core/escape-markup.ts';
import type { Ledger, Ledgers } from './ledger.ts';
import { idOf } from './read-fields.ts';
import { isClock } from './times.ts';

function planPage(
  title: string,
  facts: readonly string[],
  links: readonly (readonly [string, string])[],
): RawReply {
  const lines = facts.filter((fact) => fact !== '').map((fact) => `<p>${escapeMarkup(fact)}</p>`);
  const buttons = links.map(([path, label]) => `<a href="${escapeMarkup(path)}">${escapeMarkup(label)}</a>`);
  return page(`<!doctype html><html lang="zh-CN"><meta charset="utf-8"><title>${escapeMarkup(title)} · Tavlo</title>
<meta name="viewport" content="width=device-width,initial-scale=1">
<style>body{margin:0 auto;max-width:560px;padding:24px 16px;font:16px/1.6 system-ui,sans-serif;color:#24212a}
h1{font-size:24px}p{margin:4px 0;color:#5e5868}a{display:block;margin-top:12px;padding:12px 16px;border-radius:14px;
background:#24212a;color:#fff;text-align:center;text-decoration:none;font-weight:700}</style>
<h1>${escapeMarkup(title)}</h1>${lines.join('')}${buttons.join('')}</html>`);
}

const missing = (what: string) =>
  planPage('摄影策划', [`${what}不存在，或不属于当前账号。`], [['/mini-apps/bookings', '回到排单表']]);

/** The web pages on which shoots are planned; they lead back into the ledger. */
export function planPageRoutes(ledgers: Ledgers): Route[] {
  const ledgerOf = (userId: number): Ledger | undefined => (userId > 0 ? ledgers.of(userId) : undefined);
  return [
    openGet('/mini-apps/shoot-plans/new', ({ query }) => {
      const date = query.get('date') ?? '';
      const start = query.get('start') ?? '';
      const given = new URLSearchParams({ ...(isDay(date) && { date }), ...(isClock(start) && { start }) });
      const when = [formatMonthDayWeekday(date), isClock(start) ? start : ''].join(' ').trim();
      const order = `/mini-apps/bookings/new${given.size > 0 ? `?${given}` : ''}`;
      return planPage('新建正片策划', [when || '还没有选日期'], [[order, '记一单']]);
    }),

    openGet('/mini-apps/shoot-plans/booking/:id', (call) => {
      const order = ledgerOf(call.userId)?.findOrder(idOf(call));
      if (!order) return missing('这一单');
      const who = [order.client_cn || '（未填 CN）', order.character_text].filter((part) => part !== '');
      const when = [formatMonthDayWeekday(order.date ?? '') || '未定日期', order.start_time ?? ''].join(' ');
      return planPage(
        who.join(' · '),
        [when, order.costume],
        [[`/mini-apps/bookings/${order.booking_id}`, '打开单子']],
      );
    }),

    openGet('/mini-apps/shoot-plans/event/:id', (call) => {
      const event = ledgerOf(call.userId)?.findEvent(idOf(call));
      if (!event) return missing('这场漫展');
      const when = formatMonthDayWeekday(event.start_date);
      const path = `/mini-apps/bookings/events/${event.event_id}`;
      return planPage(`${event.title} · 策划`, [when, event.city, event.venue], [[path, '打开漫展']]);
    }),

    openGet('/mini-apps/shoot-plans/:id', (call) => {
      const plan = ledgerOf(call.userId)?.data.plans.find((one) => one.plan_id === idOf(call));
      if (!plan) return missing('这份策划');
      const when = [formatMonthDayWeekday(plan.date), plan.start].join(' ');
      const order = `/mini-apps/bookings/new?${new URLSearchParams({ date: plan.date, start: plan.start })}`;
      return planPage(plan.title, [when, plan.scene, plan.characters.join('、')], [[order, '记一单']]);
    }),
  ];
}
