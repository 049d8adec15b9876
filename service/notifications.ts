import { AccountBook } from './accounts/account-book.ts';
import { badRequest, type CreateArea, get, post, type ServiceContext } from './core/area.ts';
import { pictureUrl, sampleWorks } from './samples/works.ts';

type Kind =
  'like' | 'favorite' | 'follow' | 'queue_share' | 'tag_reminder' | 'booking_reminder' | 'photo_alert';

interface Notice {
  readonly userId: number;
  readonly kind: Kind;
  readonly createdAt: number;
  readonly actorId?: number;
  readonly imageId?: string;
  readonly title?: string;
  readonly body?: string;
  readonly link?: string;
  isRead?: boolean;
}

/** The tabs of the notifications page; nobody can comment yet. */
const groups: Record<string, readonly Kind[]> = {
  engagement: ['like', 'favorite'],
  follows: ['follow', 'queue_share'],
  comments: [],
  reminders: ['tag_reminder', 'booking_reminder'],
  alerts: ['photo_alert'],
};

const counters: Record<Kind, string> = {
  like: 'likes',
  favorite: 'favorites',
  follow: 'follows',
  queue_share: 'queue_shares',
  tag_reminder: 'reminders',
  booking_reminder: 'booking_reminders',
  photo_alert: 'photo_alerts',
};

const hour = 60 * 60_000;

function sampleNotices(now: number): Notice[] {
  const work = (title: string) => sampleWorks.find((one) => one.title === title)?.id;
  return [
    { userId: 1001, kind: 'like', createdAt: now - hour, actorId: 1104, imageId: work('月下持剑') },
    { userId: 1001, kind: 'like', createdAt: now - 3 * hour, actorId: 1102, imageId: work('落日沙脊') },
    { userId: 1001, kind: 'favorite', createdAt: now - 5 * hour, actorId: 1103, imageId: work('月下持剑') },
    { userId: 1001, kind: 'follow', createdAt: now - 26 * hour, actorId: 1105 },
  ];
}

/** What has happened for each user, for all areas to add to. */
export class Notices {
  readonly #notices: Notice[];

  constructor({ store, now }: ServiceContext) {
    this.#notices = store.section('notices', () => sampleNotices(now().getTime()));
  }

  add(notice: Notice): void {
    this.#notices.push(notice);
  }

  /** Newest first. */
  of(userId: number, kinds?: readonly Kind[]): Notice[] {
    return this.#notices
      .filter((one) => one.userId === userId && (!kinds || kinds.includes(one.kind)))
      .sort((a, b) => b.createdAt - a.createdAt);
  }

  markRead(userId: number, kinds?: readonly Kind[]): void {
    for (const notice of this.of(userId, kinds)) notice.isRead = true;
  }
}

function kindsOf(group = ''): readonly Kind[] {
  const kinds = Object.hasOwn(groups, group) ? groups[group] : undefined;
  if (!kinds) throw badRequest('没有这类通知。');
  return kinds;
}

export const createNotifications: CreateArea = (context) => {
  const notices = new Notices(context);
  const book = new AccountBook(context);

  const listed = (notice: Notice) => {
    const actor = notice.actorId === undefined ? undefined : book.find(notice.actorId);
    return {
      kind: notice.kind,
      created_at: new Date(notice.createdAt).toISOString(),
      image_id: notice.imageId,
      thumb_url: notice.imageId && pictureUrl(notice.imageId, 'thumb'),
      title: notice.title,
      body: notice.body,
      link: notice.link,
      actor_id: actor?.id,
      actor_name: actor?.displayName,
      actor_username: actor?.handle,
      actor_avatar: actor?.avatarUrl,
    };
  };

  return {
    routes: [
      get('/api/notifications', ({ userId }) => {
        const unread = notices.of(userId).filter((one) => !one.isRead);
        const count = (kind: Kind) => unread.filter((one) => one.kind === kind).length;
        const stats = Object.entries(counters).map(([kind, name]) => [
          `new_received_${name}`,
          count(kind as Kind),
        ]);
        return { stats: Object.fromEntries(stats), announcements: [] };
      }),
      get('/api/notifications/events/:group', ({ userId, params, query }) => {
        const limit = Math.max(Number(query.get('limit')) || 120, 1);
        return { items: notices.of(userId, kindsOf(params.group)).slice(0, limit).map(listed) };
      }),
      post('/api/notifications/read/:group', ({ userId, params }) => {
        notices.markRead(userId, kindsOf(params.group));
        return {};
      }),
    ],
  };
};
