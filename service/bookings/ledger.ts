/*
 * Keeps the booking data of all users in one section of the store and hands it out one user at a
 * time. `Ledgers` holds the stored data; its `of` creates a user's data on first use and joins it
 * with the card, the tags and the queues into a new `Ledger`. That object is short-lived: whatever
 * has to last must go into its `data`. Stored ledgers are filled up once in the constructor,
 * before `of` can build anything on them. `forget` and `byFeed` work on the same map of data by
 * user id.
 */
import { addDays } from '../../src/values/days.ts';
import { AccountBook } from '../accounts/account-book.ts';
import { demoAccount } from '../accounts/samples.ts';
import { CardBook } from '../cards/card-book.ts';
import type { SavedCard } from '../cards/saved-card.ts';
import { type Tag, tagPath, tagsOf } from '../catalog/tags.ts';
import { serviceAddress } from '../core/address.ts';
import type { Json, ServiceContext } from '../core/area.ts';
import { dropUsers, type HasLeft } from '../core/leavers.ts';
import { chinaDay } from '../core/read-fields.ts';
import { RecordBook, Records } from '../core/records.ts';
import type { Queue } from '../queues/queue.ts';
import { QueueBook } from '../queues/queue-book.ts';
import { fillLargeLedger, largeLedgers } from './large-ledger.ts';
import {
  type BookingEvent,
  type Expense,
  emptyLedger,
  fillLedger,
  type LedgerData,
  type Order,
  type Preset,
  type SlotTemplate,
  type Todo,
} from './ledger-records.ts';
import { fillSampleLedger } from './sample-ledger.ts';

/** The limit for each kind of record, more than a studio ever needs. */
const mostRecords = 50_000;

/** A reference queue that an order can name; `shared` ones are somebody else's. */
interface QueueChoice {
  readonly queue_id: number;
  readonly name: string;
  readonly shared: boolean;
}

/**
 * Takes the flag first, so that the result can be passed straight to `map`. Only the id and the
 * name of a queue are carried over.
 */
const choiceOf =
  (shared: boolean) =>
  ({ queue_id, name }: Queue): QueueChoice => ({ queue_id, name, shared });

/** One user's booking ledger. Every screen's figures are computed from its records. */
export class Ledger extends RecordBook {
  /**
   * The stored object itself. The constructor gives the lists in it to the `Records` below, so
   * replacing one, say with `data.orders = [...]`, would not reach them.
   */
  readonly data: LedgerData;
  /** The user's card, with their appearances and prices. */
  readonly card: SavedCard;
  readonly tags: Tag[];
  /**
   * The queues that the user can reach now. An order may still name one that is no longer among
   * them.
   */
  readonly queues: readonly QueueChoice[];
  readonly events: Records<'event_id', BookingEvent>;
  readonly orders: Records<'booking_id', Order>;
  readonly presets: Records<'preset_id', Preset>;
  readonly expenses: Records<'expense_id', Expense>;
  readonly todos: Records<'todo_id', Todo>;
  readonly slotTemplates: Records<'template_id', SlotTemplate>;

  constructor(
    data: LedgerData,
    card: SavedCard,
    tags: Tag[],
    queues: readonly QueueChoice[],
    now: () => Date,
  ) {
    // Has to run before the rest, since `this` does not exist until then, and each `Records` below
    // is given it.
    super(data, now, mostRecords);
    this.data = data;
    this.card = card;
    this.tags = tags;
    this.queues = queues;
    this.events = new Records(this, data.events, 'event_id', '这场漫展不存在或已删除。');
    this.orders = new Records(this, data.orders, 'booking_id', '这一单不存在或已删除。');
    this.presets = new Records(this, data.presets, 'preset_id', '这个预设不存在或已删除。');
    this.expenses = new Records(this, data.expenses, 'expense_id', '这笔支出不存在或已删除。');
    this.todos = new Records(this, data.todos, 'todo_id', '这条待办不存在或已删除。');
    this.slotTemplates = new Records(this, data.slotTemplates, 'template_id', '这个模板不存在或已删除。');
  }

  /** An order the way the service sends it. */
  describeOrder(order: Order): Json {
    // The kind, the title and the short form of the event all follow from this lookup, not from
    // whether `event_id` is null.
    const event = this.events.find(order.event_id);
    const queue = this.queues.find((one) => one.queue_id === order.queue_id);
    // The stored fields are spread first and `images` is replaced further down, so the file names
    // stay inside. A field added to `Order` is sent along without any change here. An order with
    // `queue_id` 7 where 7 is not among the choices gives an entry for 7 with `available: false`,
    // so a lost queue can be told from none chosen.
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

/**
 * Tests for null and not for a falsy value, so 0 days still gives a day. With "2026-05-30" and 3
 * the result is "2026-06-02".
 */
export const deliveryDay = (order: Order): string =>
  order.date === null || order.deliver_days === null ? '' : addDays(order.date, order.deliver_days);

/** The ledgers of all users. The demo account's has a year of sample data, the others start empty. */
export class Ledgers {
  readonly context: ServiceContext;
  readonly #all: Record<string, LedgerData>;
  readonly #accounts: AccountBook;
  readonly #queues: QueueBook;
  readonly #cards: CardBook;

  constructor(context: ServiceContext) {
    this.context = context;
    this.#all = context.store.section('bookings', () => ({}));
    this.#accounts = new AccountBook(context);
    this.#queues = new QueueBook(context);
    this.#cards = new CardBook(context);
    // `of` passes lists such as `slotTemplates` on to `Records`, so data saved before a list
    // existed must get it here first.
    for (const data of Object.values(this.#all)) fillLedger(data);
  }

  /**
   * Even a call that only reads adds a ledger for a user who has none. The wrapper is made anew on
   * each call, with the card, tags and queues as they are at that moment.
   */
  of(userId: number): Ledger {
    const { store, now } = this.context;
    this.#all[userId] ??= this.#create(userId);
    // Own queues come before shared ones, and this order is kept in `Ledger.queues`.
    const choices = [
      ...this.#queues.ownedBy(userId).map(choiceOf(false)),
      ...this.#queues.sharedWith(userId).map(choiceOf(true)),
    ];
    return new Ledger(this.#all[userId], this.#cards.of(userId), tagsOf(store), choices, now);
  }

  /** Deletes the ledgers of users who have left, with their images. Their calendar feeds end with that. */
  forget(hasLeft: HasLeft): void {
    // The dropped orders hold the names of the image files, so the files have to go while this
    // data is still at hand.
    for (const { orders } of dropUsers(this.#all, hasLeft)) {
      for (const { file } of orders.flatMap(({ images }) => images)) this.context.store.removeFile(file);
    }
  }

  /** The ledger whose calendar feed has this token. */
  byFeed(token: string): Ledger | undefined {
    // Looks through the ledgers one by one. Object keys are texts, hence the `Number` before the
    // id goes to `of`, which finds the data in place and creates nothing.
    const found = Object.entries(this.#all).find(([, data]) => token !== '' && data.feedToken === token);
    return found && this.of(Number(found[0]));
  }

  #create(userId: number): LedgerData {
    const data = emptyLedger();
    // An account that does not exist gives undefined, which equals no user id, so the answer is
    // simply no.
    const isOf = (account: string) => this.#accounts.bySignInName(account, '')?.id === userId;
    // With the switch off the list is empty, `entries` stays undefined, and the demo account is
    // the only one left that gets data.
    const sizes = this.context.switches.large_ledger ? Object.entries(largeLedgers) : [];
    const entries = sizes.find(([account]) => isOf(account))?.[1];
    const tags = tagsOf(this.context.store);
    const today = chinaDay(this.context.now());
    // Tested first, so an account that is in both lists gets the large ledger. The comparison with
    // undefined lets a size of 0 count as a size.
    if (entries !== undefined) fillLargeLedger(data, tags, today, entries);
    else if (isOf(demoAccount.account)) fillSampleLedger(data, tags, today);
    return data;
  }

  /** The web address of the user's card. */
  cardAddress(userId: number): string {
    return `${serviceAddress}/u/${this.#accounts.get(userId).handle}`;
  }
}
