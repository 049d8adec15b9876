import {
  type NotificationKind,
  notificationCategories,
  notificationKinds,
} from '../../src/feed/notifications/notification-kinds.ts';
import { AccountBook } from '../accounts/account-book.ts';
import { Ledgers } from '../bookings/ledger.ts';
import { badRequest, type ServiceContext } from '../core/area.ts';
import { dropUsers, type HasLeft } from '../core/leavers.ts';
import { nextMoment } from '../core/moments.ts';
import { QueueBook } from '../queues/queue-book.ts';
import { AlertSubscriptions } from '../tools/alert-subscriptions.ts';
import { Follows } from '../works/follows.ts';
import { WorkBook } from '../works/work-book.ts';
import { bookingReminders } from './booking-reminders.ts';

export interface Notice {
  readonly kind: NotificationKind;
  readonly createdAt: number;
  readonly actorId?: number;
  readonly imageId?: string;
  readonly queue?: { readonly id: number; readonly name: string };
  readonly title?: string;
  readonly body?: string;
  readonly link?: string;
}

/** Nobody can comment yet. */
const groups: readonly string[] = [...notificationCategories, 'comments'];

/** What the user's switches keep out of the bell. */
const switches: Record<string, readonly NotificationKind[]> = {
  engagement: ['like', 'favorite'],
  follows: ['follow'],
};

export function kindsOf(group = ''): readonly NotificationKind[] {
  if (!groups.includes(group)) throw badRequest('没有这类通知。');
  return notificationKinds.filter(({ category }) => category === group).map(({ kind }) => kind);
}

const hour = 60 * 60_000;

interface ReadMarks {
  /** Until when each user has read the notices of a kind; all were read until `firstRead`. */
  readonly read: Record<number, Partial<Record<NotificationKind, number>>>;
  readonly firstRead: number;
}

/**
 * What has happened for each user. Notices are read from what they speak of, and last as long as that does:
 * a like that is taken back has never been one. Only what has been read is written down.
 */
export class Notices {
  readonly #context: ServiceContext;
  readonly #accounts: AccountBook;
  readonly #works: WorkBook;
  readonly #follows: Follows;
  readonly #queues: QueueBook;
  readonly #ledgers: Ledgers;
  readonly #alerts: AlertSubscriptions;

  constructor(context: ServiceContext) {
    this.#context = context;
    this.#accounts = new AccountBook(context);
    this.#works = new WorkBook(context);
    this.#follows = new Follows(context);
    this.#queues = new QueueBook(context);
    this.#ledgers = new Ledgers(context);
    this.#alerts = new AlertSubscriptions(context);
  }

  get #marks(): ReadMarks {
    const { store, now } = this.#context;
    return store.section('notice_board', () => ({ read: {}, firstRead: now().getTime() - 2 * hour }));
  }

  /** Newest first. */
  of(userId: number, kinds?: readonly NotificationKind[]): Notice[] {
    return this.#since(userId, (kind) => (!kinds || kinds.includes(kind) ? 0 : Infinity)).sort(
      (a, b) => b.createdAt - a.createdAt,
    );
  }

  /** The notices after a moment, which may be another one for each kind. */
  #since(userId: number, startOf: (kind: NotificationKind) => number): Notice[] {
    const reminders = bookingReminders(this.#ledgers.of(userId), this.#context.now());
    return [...this.#deedsFor(userId, startOf), ...reminders, ...this.#alerts.noticesFor(userId)].filter(
      ({ kind, createdAt }) => createdAt > startOf(kind),
    );
  }

  /**
   * What others have done for or with the user. Likes add up over the years: only those after the wanted
   * moment are collected.
   */
  #deedsFor(userId: number, startOf: (kind: NotificationKind) => number): Notice[] {
    const own = this.#works.all.filter((work) => work.ownerId === userId);
    const [likedSince, keptSince] = [startOf('like'), startOf('favorite')];
    const reactions = own.flatMap(({ id, likes, favorites }) => [
      ...likes
        .filter(({ at }) => at > likedSince)
        .map((deed) => ({ ...deed, kind: 'like' as const, imageId: id })),
      ...favorites
        .filter(({ at }) => at > keptSince)
        .map((deed) => ({ ...deed, kind: 'favorite' as const, imageId: id })),
    ]);
    const follows = this.#follows.followersOf(userId).map((one) => ({ ...one, kind: 'follow' as const }));
    const shares = this.#queues.sharedWith(userId).map(({ queue_id, name, ownerId, members }) => ({
      kind: 'queue_share' as const,
      userId: ownerId,
      at: members.find((member) => member.userId === userId)!.at,
      queue: { id: queue_id, name },
      link: `/mini-apps/reference-queues/${queue_id}`,
    }));
    return [...reactions, ...follows, ...shares]
      .filter((deed) => deed.userId !== userId)
      .map(({ userId: actorId, at, ...notice }) => ({ ...notice, actorId, createdAt: at }));
  }

  /** What the bell counts. */
  unread(userId: number): Notice[] {
    const { read, firstRead } = this.#marks;
    const wanted = this.#accounts.get(userId).preferences.notifications;
    const muted = Object.entries(switches).flatMap(([key, kinds]) => (wanted[key] === false ? kinds : []));
    return this.#since(userId, (kind) =>
      muted.includes(kind) ? Infinity : (read[userId]?.[kind] ?? firstRead),
    );
  }

  /** All that came `until` then counts as read; what was read before stays so. */
  markRead(
    userId: number,
    kinds: readonly NotificationKind[] = notificationKinds.map(({ kind }) => kind),
    until: number = Infinity,
  ): void {
    const moment = Math.min(until, nextMoment(this.#context));
    const { read, firstRead } = this.#marks;
    const marks = kinds.map((kind) => [kind, Math.max(moment, read[userId]?.[kind] ?? firstRead)]);
    read[userId] = { ...read[userId], ...Object.fromEntries(marks) };
  }

  forget(hasLeft: HasLeft): void {
    dropUsers(this.#marks.read, hasLeft);
  }
}
