/*
 * Serves read-only web pages for planning shoots: a blank start, an order, an event and a stored
 * plan. The handlers shape what they find into a Shoot, and planPage renders that as heading,
 * facts, reference pictures and one button into the bookings pages. Records are looked up in the
 * calling user's own ledger; a failed lookup goes through the same layout with a notice. Nothing
 * here writes to a ledger.
 */
import { peopleLabels, statusLabels } from '../../src/bookings/common/ledger-codes.ts';
import { formatDayRange, formatMonthDayWeekday, isDay } from '../../src/values/days.ts';
import { isClockTime } from '../../src/values/hours.ts';
import { priceText } from '../billing/catalogue.ts';
import { type Call, type Handler, openGet, type RawReply, type Route, redirect } from '../core/area.ts';
import { idOf } from '../core/read-fields.ts';
import { html } from '../pages/markup.ts';
import { forMembers, isInApp, rows, sitePage } from '../pages/site-page.ts';
import type { Ledger, Ledgers } from './ledger.ts';
import type { Order } from './ledger-records.ts';

interface Shoot {
  readonly title: string;
  readonly lead?: string | undefined;
  /** What is known of it; what is still open is left out. */
  readonly facts?: readonly (readonly [label: string, text: string | undefined])[];
  /** Of reference pictures. */
  readonly queue?: Ledger['queues'][number] | undefined;
  /** Where it goes on in the ledger. */
  readonly link: readonly [path: string, label: string];
}

function planPage(call: Call, { title, lead, facts = [], queue, link: [path, label] }: Shoot): RawReply {
  // Facts with undefined or empty text are dropped, so callers can pass '' for what is unknown and
  // no label stands without a value.
  const known = facts.filter(([, text]) => text);
  // Without a queue this path ends in "undefined". That never shows, because the references are
  // rendered only behind the check for a queue below.
  const queuePath = `/mini-apps/reference-queues/${queue?.queue_id}`;
  const references = [
    [queue?.name ?? '', queuePath],
    ['拍摄策划单', `${queuePath}/plan`],
  ] as const;
  const body = html`<h1>${title}</h1>${lead && html`<p class="lead">${lead}</p>`}
<dl class="facts">${known.map(([name, text]) => html`<dt>${name}</dt><dd>${text}</dd>`)}</dl>
${queue && html`<h2>例图队列</h2>${rows(references)}`}
<a class="button" href="${path}">${label}</a>`;
  return sitePage(call, title, body);
}

/**
 * Takes what is known of a span: start and end give "10:00–10:20", a start alone gives "10:00",
 * and neither gives '', which planPage drops.
 */
const spanOf = (...times: readonly (string | null)[]) => times.filter(Boolean).join('–');

function orderPlan(ledger: Ledger, order: Order): Shoot {
  const event = ledger.events.find(order.event_id);
  // A missing client name gets a placeholder, so the title is never empty; a missing character is
  // left out, so no separator dangles.
  const who = [order.client_cn || '（未填 CN）', order.character_text].filter((part) => part !== '');
  // An amount of zero gives '', which removes its row instead of showing an unpaid deposit of
  // nothing.
  const paid = (cents: number, isReceived: boolean) =>
    cents > 0 ? `${priceText(cents)}（${isReceived ? '已收' : '未收'}）` : '';
  // The date row stays even without a date, as it then says that the day is open. An order whose
  // event isn't found just loses the event and place rows.
  return {
    title: who.join(' · '),
    lead: statusLabels.get(order.status),
    facts: [
      ['日期', formatMonthDayWeekday(order.date ?? '') || '未定日期'],
      ['时间', spanOf(order.start_time, order.end_time)],
      ['漫展', event?.title],
      ['地点', [event?.city, event?.venue].filter(Boolean).join(' ')],
      ['联系方式', order.client_contact],
      ['服装', order.costume],
      [
        '内容',
        `${peopleLabels.get(order.people)}${order.photo_count > 0 ? ` · ${order.photo_count} 张` : ''}`,
      ],
      ['总价', order.price_total > 0 ? priceText(order.price_total) : ''],
      ['定金', paid(order.deposit, order.deposit_received)],
      ['尾款', paid(order.balance, order.balance_received)],
      ['备注', order.note],
    ],
    queue: ledger.queues.find(({ queue_id }) => queue_id === order.queue_id),
    link: [`/mini-apps/bookings/${order.booking_id}`, '打开单子'],
  };
}

/**
 * One notice covers both cases, since a lookup in the caller's ledger can't tell an absent record
 * from somebody else's.
 */
const missing = (call: Call, what: string) =>
  planPage(call, {
    title: '摄影策划',
    lead: `${what}不存在，或不属于当前账号。`,
    link: ['/mini-apps/bookings', '回到排单表'],
  });

const memberPage = (path: string, handler: Handler) => openGet(path, forMembers(handler));

/** The web pages on which shoots are planned; they lead back into the ledger. */
export function planPageRoutes(ledgers: Ledgers): Route[] {
  return [
    openGet('/mini-apps/shoot-plans/new', (call) => {
      const { query } = call;
      const date = query.get('date') ?? '';
      const start = query.get('start') ?? '';
      // Only a valid day and time travel on to the form. Spreading false adds nothing, so
      // "start=abc" leaves no trace in the address.
      const given = new URLSearchParams({
        ...(isDay(date) && { date }),
        ...(isClockTime(start) && { start }),
      });
      const when = [formatMonthDayWeekday(date), isClockTime(start) ? start : ''].join(' ').trim();
      const order = `/mini-apps/bookings/new${given.size > 0 ? `?${given}` : ''}`;
      // The app has the form itself.
      if (isInApp(call)) return redirect(order);
      return planPage(call, { title: '新建正片策划', lead: when || '还没有选日期', link: [order, '记一单'] });
    }),

    memberPage('/mini-apps/shoot-plans/booking/:id', (call) => {
      const ledger = ledgers.of(call.userId);
      const order = ledger.orders.find(call.params.id);
      return order ? planPage(call, orderPlan(ledger, order)) : missing(call, '这一单');
    }),

    memberPage('/mini-apps/shoot-plans/event/:id', (call) => {
      const event = ledgers.of(call.userId).events.find(call.params.id);
      if (!event) return missing(call, '这场漫展');
      return planPage(call, {
        title: `${event.title} · 策划`,
        facts: [
          ['日期', formatDayRange(event.start_date, event.end_date)],
          ['地点', `${event.city} ${event.venue}`.trim()],
          ['备注', event.note],
        ],
        link: [`/mini-apps/bookings/events/${event.event_id}`, '打开漫展'],
      });
    }),

    memberPage('/mini-apps/shoot-plans/:id', (call) => {
      const { data, queues } = ledgers.of(call.userId);
      const plan = data.plans.find((one) => one.plan_id === idOf(call));
      if (!plan) return missing(call, '这份策划');
      // URLSearchParams escapes the values, so a start of 10:00 travels as "10%3A00".
      const order = `/mini-apps/bookings/new?${new URLSearchParams({ date: plan.date, start: plan.start })}`;
      // A plan refers to its queue by name, where an order uses queue_id. If no queue bears that
      // name, the pictures are left out.
      return planPage(call, {
        title: plan.title,
        facts: [
          ['日期', formatMonthDayWeekday(plan.date)],
          ['时间', spanOf(plan.start, plan.end)],
          ['场景', plan.scene],
          ['角色', plan.characters.join('、')],
        ],
        queue: queues.find(({ name }) => name === plan.queue_name),
        link: [order, '记一单'],
      });
    }),
  ];
}
