import { addDays } from '../../src/state/days.ts';
import { AccountBook } from '../accounts/account-book.ts';
import { demoAccount } from '../accounts/samples.ts';
import { serviceAddress } from '../core/address.ts';
import { type Call, type Json, notFound, type ServiceContext } from '../core/area.ts';
import { fillLargeLedger } from './large-ledger.ts';
import { type BookingEvent, emptyLedger, type LedgerData, type Order } from './ledger-records.ts';
import { chinaDay } from './read-fields.ts';
import { RepeatedSaves } from './repeated-saves.ts';
import { fillSampleLedger } from './sample-ledger.ts';
import { type Tag, tagPath, tagsOf } from './tag-catalogue.ts';

/** One user's booking ledger. Every screen's figures are computed from its records. */
export class Ledger {
  readonly data: LedgerData;
  readonly tags: Tag[];
  readonly #now: () => Date;

  constructor(data: LedgerData, tags: Tag[], now: () => Date) {
    this.data = data;
    this.tags = tags;
    this.#now = now;
  }

  newId(): number {
    return ++this.data.lastId;
  }

  /** The next version of a record: later than the last one, even within the same moment. */
  stamp(last = ''): string {
    const now = this.#now();
    const after = last === '' ? 0 : Date.parse(last) + 1;
    return new Date(Math.max(now.getTime(), after)).toISOString();
  }

  findEvent(id: number | null): BookingEvent | undefined {
    return id === null ? undefined : this.data.events.find((one) => one.event_id === id);
  }

  event(id: number): BookingEvent {
    const event = this.findEvent(id);
    if (!event) throw notFound('这场漫展不存在或已删除。');
    return event;
  }

  findOrder(id: number | null): Order | undefined {
    return id === null ? undefined : this.data.orders.find((one) => one.booking_id === id);
  }

  order(id: number): Order {
    const order = this.findOrder(id);
    if (!order) throw notFound('这一单不存在或已删除。');
    return order;
  }

  /** Changes some fields of an order; a new version only when something differs. */
  changeOrder(order: Order, fields: Partial<Order>): void {
    const before = JSON.stringify(order);
    Object.assign(order, fields);
    if (JSON.stringify(order) !== before) order.updated_at = this.stamp(order.updated_at);
  }

  /** Takes a record out. True also when a former request has done so; never for ids that were not given. */
  removeFrom<T>(list: T[], id: number, idOf: (one: T) => number): boolean {
    const index = list.findIndex((one) => idOf(one) === id);
    if (index >= 0) list.splice(index, 1);
    return index >= 0 || (id > 0 && id <= this.data.lastId);
  }

  /** An order the way the service sends it. */
  describeOrder(order: Order): Json {
    const event = this.findEvent(order.event_id);
    const queue = this.data.neighbours.queues.find((one) => one.queue_id === order.queue_id);
    return {
      ...order,
      character_path: tagPath(this.tags, order.character_tag_id),
      kind: event ? 'convention' : 'shoot',
      url: `/mini-apps/shoot-plans/booking/${order.booking_id}`,
      event_title: event?.title ?? '',
      event: event ? { event_id: event.event_id, title: event.title, city: event.city } : null,
      queue:
        order.queue_id === null
          ? null
          : { queue_id: order.queue_id, name: queue?.name ?? '', available: queue !== undefined },
      images: order.images.map(({ image_id }) => ({ image_id, url: `/api/bookings/images/${image_id}` })),
    };
  }
}

export const deliveryDay = (order: Order): string =>
  order.date === null || order.deliver_days === null ? '' : addDays(order.date, order.deliver_days);

/** The ledgers of all users: the demo account's tells of a year's work, the others start empty. */
export class Ledgers {
  readonly context: ServiceContext;
  readonly #repeated = new RepeatedSaves();
  readonly #all: Record<string, LedgerData>;
  readonly #accounts: AccountBook;

  constructor(context: ServiceContext) {
    this.context = context;
    this.#all = context.store.section('bookings', () => ({}));
    this.#accounts = new AccountBook(context);
  }

  of(userId: number): Ledger {
    const { store, now } = this.context;
    this.#all[userId] ??= this.#create(userId);
    return new Ledger(this.#all[userId], tagsOf(store), now);
  }

  /** The ledger that is published under this address; an empty one belongs to nobody. */
  byFeed(token: string): Ledger | undefined {
    const found = Object.entries(this.#all).find(([, data]) => token !== '' && data.feedToken === token);
    return found && this.of(Number(found[0]));
  }

  #create(userId: number): LedgerData {
    const data = emptyLedger();
    if (this.#accounts.bySignInName(demoAccount.account, '')?.id !== userId) return data;
    const fill = this.context.switches.large_ledger ? fillLargeLedger : fillSampleLedger;
    fill(data, tagsOf(this.context.store), chinaDay(this.context.now()));
    return data;
  }

  /** Where the user's card stands on the web. */
  cardAddress(userId: number): string {
    return `${serviceAddress}/u/${this.#accounts.get(userId).handle}`;
  }

  /** Runs a save that adds a record, once, however often it arrives. */
  once(call: Call, save: () => Json): Json {
    return this.#repeated.once(call, save);
  }
}
