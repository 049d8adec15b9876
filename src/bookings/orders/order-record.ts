import { isTorn, mergeChanges, pick } from '../../state/merge-changes.ts';
import { changedElsewhere, type Joined } from '../../state/saving/edit.ts';
import {
  asJsonMap,
  asJsonMapList,
  asStringList,
  isJsonTruthy,
  type JsonObject,
  jsonIntOrNull,
  textOrEmpty,
} from '../../values/json.ts';
import { formatCentsAsYuan, parseAmountToCents, typedAmountOf } from '../../values/money.ts';
import { parseCount } from '../../values/typed-count.ts';
import { coop, orderStatus } from '../common/ledger-codes.ts';

/** One tag of the path from the root "角色" down to the chosen character, without the root. */
export interface CharacterStep {
  readonly tag_id: number;
  readonly name: string;
}

/** An order as the form holds it: numbers that are typed stay texts, amounts are in yuan. */
export interface OrderFields {
  readonly event_id: number | undefined;
  readonly date: string;
  readonly start_time: string;
  readonly end_time: string;
  readonly client_cn: string;
  readonly client_contact: string;
  readonly character_tag_id: number | undefined;
  readonly character_text: string;
  readonly character_path: readonly CharacterStep[];
  readonly costume: string;
  readonly people: number;
  readonly photo_count: string;
  readonly coop: number;
  readonly coop_text: string;
  readonly needs_retouch: boolean;
  readonly price_total: string;
  readonly deposit: string;
  readonly balance: string;
  readonly deliver_days: string;
  readonly queue_id: number | undefined;
  readonly status: number;
  readonly note: string;
  readonly deposit_received: boolean;
  readonly deposit_received_on: string;
  readonly balance_received: boolean;
  readonly balance_received_on: string;
}

/** Terms on which nothing is to be paid. */
export const isUnpaid = (terms: number): boolean => terms === coop.mutual || terms === coop.support;

/** Reads an order of the service, a draft or a parsed message; whatever is missing has its default. */
export function readOrder(json: JsonObject): OrderFields {
  const id = (key: string) => jsonIntOrNull(json[key]);
  const text = (key: string) => textOrEmpty(json[key]);
  const count = (key: string) => jsonIntOrNull(json[key]) ?? 0;
  const amount = (key: string) => typedAmountOf(json[key]);
  const needs_retouch = isJsonTruthy(json.needs_retouch ?? true);
  const status = id('status') ?? orderStatus.booked;
  return {
    event_id: id('event_id'),
    date: text('date'),
    start_time: text('start_time'),
    end_time: text('end_time'),
    client_cn: text('client_cn'),
    client_contact: text('client_contact'),
    character_tag_id: id('character_tag_id'),
    character_text: text('character_text'),
    character_path: asJsonMapList(json.character_path).map((step) => ({
      tag_id: jsonIntOrNull(step.tag_id) ?? 0,
      name: textOrEmpty(step.name),
    })),
    costume: text('costume'),
    people: id('people') ?? 1,
    photo_count: count('photo_count') < 1 ? '' : String(count('photo_count')),
    coop: id('coop') ?? 1,
    coop_text: text('coop_text'),
    needs_retouch,
    price_total: amount('price_total'),
    deposit: amount('deposit'),
    balance: amount('balance'),
    deliver_days: text('deliver_days'),
    queue_id: id('queue_id'),
    status: !needs_retouch && status === orderStatus.retouched ? orderStatus.shot : status,
    note: text('note'),
    deposit_received: isJsonTruthy(json.deposit_received),
    deposit_received_on: text('deposit_received_on'),
    balance_received: isJsonTruthy(json.balance_received),
    balance_received_on: text('balance_received_on'),
  };
}

/** What the service found in the message in which an order was agreed. */
export function readMessage(reply: JsonObject) {
  const told = Object.entries(asJsonMap(reply.fields)).filter(([, value]) => value !== null && value !== '');
  const named = Object.fromEntries(told);
  const fields = Object.entries(readOrder(named)).filter(([key]) => key in named);
  const missing = asStringList(reply.missing).map((name) => (name === 'character' ? 'character_text' : name));
  return {
    fields: Object.fromEntries(fields) as Partial<OrderFields>,
    missing: missing as (keyof OrderFields)[],
    notes: asStringList(reply.notes),
  };
}
export type OrderMessage = Readonly<ReturnType<typeof readMessage>>;

/** What the service takes, in a fixed order of keys. A text that is no amount gives null. */
export function writeOrder(fields: OrderFields) {
  const amount = (text: string) => parseAmountToCents(text) ?? null;
  return {
    event_id: fields.event_id ?? null,
    date: fields.date || null,
    start_time: fields.start_time || null,
    end_time: fields.end_time || null,
    client_cn: fields.client_cn.trim(),
    client_contact: fields.client_contact.trim(),
    character_tag_id: fields.character_tag_id ?? null,
    character_text: fields.character_text.trim(),
    character_path: fields.character_path,
    costume: fields.costume.trim(),
    people: fields.people,
    photo_count: parseCount(fields.photo_count) ?? 0,
    coop: fields.coop,
    coop_text: fields.coop_text.trim(),
    needs_retouch: fields.needs_retouch,
    price_total: amount(fields.price_total),
    deposit: amount(fields.deposit),
    balance: amount(fields.balance),
    deliver_days: parseCount(fields.deliver_days) ?? null,
    queue_id: fields.queue_id ?? null,
    status: fields.status,
    note: fields.note,
    deposit_received: fields.deposit_received,
    deposit_received_on: (fields.deposit_received && fields.deposit_received_on) || null,
    balance_received: fields.balance_received,
    balance_received_on: (fields.balance_received && fields.balance_received_on) || null,
  } satisfies Record<keyof OrderFields, unknown>;
}

export type BookingOrderRecord = ReturnType<typeof writeOrder>;

/** The price without the deposit; `undefined` while one of the two is no amount. */
export function openBalance({ price_total, deposit }: OrderFields): number | undefined {
  const price = parseAmountToCents(price_total);
  const paid = parseAmountToCents(deposit);
  return price === undefined || paid === undefined ? undefined : Math.max(0, price - paid);
}

/** Whether the balance was agreed or typed, instead of calculated from price and deposit. */
export const isOwnBalance = (fields: OrderFields): boolean =>
  parseAmountToCents(fields.balance) !== openBalance(fields);

const timeKeys = ['date', 'start_time', 'end_time'] as const;
const characterKeys = ['character_text', 'character_tag_id', 'character_path'] as const;

/**
 * What was typed into the order that was `shown`, over the order as it is `now`. Where price or deposit were
 * typed, a calculated balance is calculated again from the merged amounts.
 */
export function mergeOrder(typed: OrderFields, shown: OrderFields, now: OrderFields): OrderFields {
  const merged = mergeChanges(typed, shown, now, [timeKeys, characterKeys]);
  if (typed.price_total === shown.price_total && typed.deposit === shown.deposit) return merged;
  const rest = isOwnBalance(typed) ? undefined : openBalance(merged);
  if (rest !== undefined) return { ...merged, balance: formatCentsAsYuan(rest) };
  // An agreed balance that was not typed here may have been changed on another phone: that one counts.
  return isOwnBalance(shown) ? merged : { ...merged, balance: typed.balance };
}

type Payment = 'deposit' | 'balance';

/** A tick for a payment counts for the amount beside it. */
const paymentKeys = (part: Payment) => [part, `${part}_received`, `${part}_received_on`] as const;

const moneyKeys = ['price_total', ...paymentKeys('deposit'), ...paymentKeys('balance')] as const;

/** What was typed, but with the deposit as it was `shown`. A calculated balance is calculated again. */
function withoutDeposit(typed: OrderFields, shown: OrderFields): OrderFields {
  const rest = { ...typed, ...pick(shown, paymentKeys('deposit')) };
  if (isOwnBalance(typed)) return rest;
  const open = typed.price_total === shown.price_total ? undefined : openBalance(rest);
  return { ...rest, balance: open === undefined ? shown.balance : formatCentsAsYuan(open) };
}

/**
 * Merges like `mergeOrder`, but never a tick from one phone with an amount from the other: the new amount
 * would count as paid though only the old one was. Such a payment stays as it is `now`, as does a time that both have
 * changed, and `doubt` asks the user to check it.
 */
export function joinOrder(typed: OrderFields, shown: OrderFields, now: OrderFields): Joined<OrderFields> {
  const isPaymentTorn = (part: Payment, merged: OrderFields) =>
    [typed, now].some(
      (side) =>
        side[`${part}_received`] !== shown[`${part}_received`] &&
        parseAmountToCents(side[part]) !== parseAmountToCents(merged[part]),
    );
  const isDepositTorn = isPaymentTorn('deposit', mergeOrder(typed, shown, now));
  const mine = isDepositTorn ? withoutDeposit(typed, shown) : typed;
  const merged = mergeOrder(mine, shown, now);
  const isBalanceTorn = isPaymentTorn('balance', merged);
  const isTimeTorn = isTorn(typed, shown, now, timeKeys);
  const fields = {
    ...merged,
    ...(isBalanceTorn && pick(now, paymentKeys('balance'))),
    ...(isTimeTorn && pick(now, timeKeys)),
  };
  const torn = [
    ...(isTimeTorn ? [{ name: '时间', field: 'start_time', keys: timeKeys }] : []),
    ...(isDepositTorn ? [{ name: '定金', field: 'deposit', keys: moneyKeys }] : []),
    ...(isBalanceTorn ? [{ name: '尾款', field: 'balance', keys: moneyKeys }] : []),
  ];
  if (torn.length === 0) return { fields };
  const doubt = changedElsewhere(
    torn.map(({ name }) => name),
    torn[0]!.field,
  );
  return { fields, doubt, torn: torn.flatMap(({ keys }) => keys) };
}
