/*
 * Gathers what has happened for a user and serves it as unread counts, as a list for each tab and
 * through a call that marks a tab as read. Likes, favourites and follows are worked out from the
 * works and follows at each request, while notices of other areas come from the stored `written`
 * list that `add` fills. `of` merges the two, and `unread` holds the result against the user's
 * read marks. Marking as read moves those marks and leaves the notices themselves alone.
 */
import { AccountBook } from './accounts/account-book.ts';
import { Editorial } from './articles/editorial.ts';
import { badRequest, type CreateArea, get, type Json, post, type ServiceContext } from './core/area.ts';
import { nextMoment } from './core/moments.ts';
import { wholeOf } from './core/read-fields.ts';
import { pictureUrl } from './samples/pictures.ts';
import { Follows } from './works/follows.ts';
import { WorkBook } from './works/work-book.ts';

/**
 * Read marks are kept by these names. A new kind also has to go into `groups`, from which
 * `markRead` takes its default, and into `counters` to be counted.
 */
type Kind =
  'like' | 'favorite' | 'follow' | 'queue_share' | 'tag_reminder' | 'booking_reminder' | 'photo_alert';

/**
 * `userId` is the one who is told, `actorId` the one who did it.
 */
interface Notice {
  readonly userId: number;
  readonly kind: Kind;
  /**
   * Milliseconds since 1970, as are the read marks it is compared with.
   */
  readonly createdAt: number;
  readonly actorId?: number;
  readonly imageId?: string;
  readonly title?: string;
  readonly body?: string;
  readonly link?: string;
}

/** The tabs of the notifications page; nobody can comment yet. */
const groups: Record<string, readonly Kind[]> = {
  engagement: ['like', 'favorite'],
  follows: ['follow', 'queue_share'],
  comments: [],
  reminders: ['tag_reminder', 'booking_reminder'],
  alerts: ['photo_alert'],
};

/** What each number of the summary counts; the reminders are a total. */
const counters: Readonly<Record<string, readonly Kind[]>> = {
  likes: ['like'],
  favorites: ['favorite'],
  follows: ['follow'],
  queue_shares: ['queue_share'],
  reminders: ['tag_reminder', 'booking_reminder'],
  booking_reminders: ['booking_reminder'],
  photo_alerts: ['photo_alert'],
};

const hour = 60 * 60_000;

interface NoticeData {
  /** What other areas have to say. */
  readonly written: Notice[];
  /** Until when each user has read the notices of a kind; all were read until `firstRead`. */
  readonly read: Record<number, Partial<Record<Kind, number>>>;
  readonly firstRead: number;
}

/**
 * What has happened for each user. Likes, favourites and follows are notices as long as they last, and are
 * written down nowhere else; all other areas add theirs.
 */
export class Notices {
  readonly #context: ServiceContext;
  readonly #works: WorkBook;
  readonly #follows: Follows;

  constructor(context: ServiceContext) {
    this.#context = context;
    this.#works = new WorkBook(context);
    this.#follows = new Follows(context);
  }

  /**
   * Gives out the stored object itself: `add` and `markRead` change it in place.
   */
  get #data(): NoticeData {
    const { store, now } = this.#context;
    // Matters just as the starting value of the section. If that is made at 12:00, the mark is
    // 10:00: a like from 11:00 is unread, one from 9:00 counts as read.
    const firstRead = now().getTime() - 2 * hour;
    return store.section('notice_board', () => ({ written: [], read: {}, firstRead }));
  }

  /**
   * The time is set here and not by the caller, from the same source as the read marks.
   */
  add(notice: Omit<Notice, 'createdAt'>): void {
    this.#data.written.push({ ...notice, createdAt: nextMoment(this.#context) });
  }

  /** Newest first. */
  of(userId: number, kinds?: readonly Kind[]): Notice[] {
    // Reactions reach the owner of a work, so the user's own works are the place to look for them.
    const own = this.#works.all.filter((work) => work.ownerId === userId);
    const deeds = own.flatMap(({ id, likes, favorites }) => [
      ...likes.map((deed) => ({ ...deed, kind: 'like' as const, imageId: id })),
      ...favorites.map((deed) => ({ ...deed, kind: 'favorite' as const, imageId: id })),
    ]);
    const follows = this.#follows.followersOf(userId).map((one) => ({ ...one, kind: 'follow' as const }));
    // In a deed `userId` is the one who did it, so it becomes `actorId` and the receiver takes its
    // place. When user 7 likes a work of user 3, the notice has userId 3 and actorId 7. What users
    // do to their own works is dropped first.
    const done = [...deeds, ...follows]
      .filter((one) => one.userId !== userId)
      .map(({ userId: actorId, at, ...notice }) => ({ ...notice, userId, actorId, createdAt: at }));
    // Without `kinds` all notices pass; with an empty list none do. The array is a new one, so
    // sorting it leaves the stored order alone.
    return [...this.#data.written.filter((one) => one.userId === userId), ...done]
      .filter(({ kind }) => !kinds || kinds.includes(kind))
      .sort((a, b) => b.createdAt - a.createdAt);
  }

  /**
   * A notice from exactly the moment of the mark counts as read. A kind the user has not marked
   * yet falls back to `firstRead`.
   */
  unread(userId: number): Notice[] {
    const { read, firstRead } = this.#data;
    return this.of(userId).filter((one) => one.createdAt > (read[userId]?.[one.kind] ?? firstRead));
  }

  /**
   * One moment serves all the given kinds. The old marks are spread first, so kinds that are not
   * given keep theirs.
   */
  markRead(userId: number, kinds: readonly Kind[] = Object.values(groups).flat()): void {
    const moment = nextMoment(this.#context);
    const { read } = this.#data;
    read[userId] = { ...read[userId], ...Object.fromEntries(kinds.map((kind) => [kind, moment])) };
  }
}

function kindsOf(group = ''): readonly Kind[] {
  // `hasOwn` keeps inherited names such as `constructor` from passing as a group. The group
  // `comments` is found too: its empty list is truthy, so it gives an empty page and no refusal.
  const kinds = Object.hasOwn(groups, group) ? groups[group] : undefined;
  if (!kinds) throw badRequest('没有这类通知。');
  return kinds;
}

export const createNotifications: CreateArea = (context) => {
  const notices = new Notices(context);
  const works = new WorkBook(context);
  const follows = new Follows(context);
  const book = new AccountBook(context);
  const editorial = new Editorial(context);

  // An actor or work that is not found leaves its fields undefined, and JSON drops those; the
  // notice is still listed.
  const listed = ({ userId, kind, createdAt, actorId, imageId, title, body, link }: Notice): Json => {
    const actor = actorId === undefined ? undefined : book.find(actorId);
    const work = imageId === undefined ? undefined : works.find(imageId);
    // Asks whether the receiver follows the actor, which makes it mutual just for a notice of the
    // kind `follow`; the reply carries it for no other kind.
    const isMutual = actor !== undefined && follows.isFollowing(userId, actor.id);
    return {
      kind,
      created_at: new Date(createdAt).toISOString(),
      image_id: imageId,
      thumb_url: work && pictureUrl(work.picture.id, 'thumb'),
      title,
      body,
      link,
      actor_id: actor?.id,
      actor_name: actor?.displayName,
      actor_username: actor?.handle,
      actor_avatar: actor?.avatarUrl,
      ...(kind === 'follow' && { has_followed_back: isMutual, followed_back: isMutual }),
    };
  };

  return {
    routes: [
      get('/api/notifications', ({ userId }) => {
        // Read once and counted for each counter. The counters overlap: one unread booking
        // reminder adds 1 to `reminders` and 1 to `booking_reminders`, so their sum is not the
        // number of unread notices.
        const unread = notices.unread(userId);
        const stats = Object.entries(counters).map(([name, kinds]) => [
          `new_received_${name}`,
          unread.filter((one) => kinds.includes(one.kind)).length,
        ]);
        const announcements = editorial.notices.map(({ title, body, time }) => ({
          title,
          body,
          created_at: new Date(time).toISOString(),
        }));
        return { stats: Object.fromEntries(stats), announcements };
      }),
      get('/api/notifications/events/:group', ({ userId, params, query }) => {
        // 120 when no number is given. A number below 1 is raised to 1, since `slice` would take a
        // negative end as counted from the back.
        const limit = Math.max(wholeOf(query.get('limit')) ?? 120, 1);
        return { items: notices.of(userId, kindsOf(params.group)).slice(0, limit).map(listed) };
      }),
      post('/api/notifications/read/:group', ({ userId, params }) => {
        notices.markRead(userId, kindsOf(params.group));
        return {};
      }),
    ],
  };
};
