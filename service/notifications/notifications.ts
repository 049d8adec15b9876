/*
 * Serves the unread counts, the event lists and the marking as read. `Notices` holds the events
 * and read marks, and the routes ask it by user and, for lists and marks, by the kinds that a
 * group in the path stands for. Before an event goes out, its ids are looked up in the account
 * book, the works and the follows, so names and pictures are those of the moment of the request.
 */
import { type NotificationKind, notificationKinds } from '../../src/feed/notifications/notification-kinds.ts';
import { AccountBook } from '../accounts/account-book.ts';
import { Editorial } from '../articles/editorial.ts';
import { badRequest, type CreateArea, get, type Json, post } from '../core/area.ts';
import { wholeOf } from '../core/read-fields.ts';
import { textOf } from '../core/values.ts';
import { pictureUrl } from '../samples/pictures.ts';
import { Follows } from '../works/follows.ts';
import { WorkBook } from '../works/work-book.ts';
import { kindsOf, type Notice, Notices } from './notices.ts';

/** What the bell rings for, and the page behind it. */
export const createNotifications: CreateArea = (context) => {
  const notices = new Notices(context);
  const works = new WorkBook(context);
  const follows = new Follows(context);
  const book = new AccountBook(context);
  const editorial = new Editorial(context);

  // Fields whose actor, work or queue is absent come out as `undefined` and so drop out of the
  // JSON. An event whose actor can no longer be found is still listed, without the actor's fields.
  const listed = (notice: Notice, userId: number): Json => {
    const { kind, createdAt, actorId, imageId, queue, title, body, link } = notice;
    const actor = actorId === undefined ? undefined : book.find(actorId);
    const work = imageId === undefined ? undefined : works.find(imageId);
    // True when the reader follows the actor, which for a `follow` event means that both follow
    // each other; other kinds leave it out.
    const isMutual = actor !== undefined && follows.isFollowing(userId, actor.id);
    return {
      kind,
      created_at: new Date(createdAt).toISOString(),
      image_id: imageId,
      thumb_url: work && pictureUrl(work.picture.id, 'thumb'),
      queue_id: queue?.id,
      queue_name: queue?.name,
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
    switches: { native_notifications: true },
    forget: (hasLeft) => notices.forget(hasLeft),
    routes: [
      get('/api/notifications', ({ userId }) => {
        const unread = notices.unread(userId);
        const countOf = (...kinds: NotificationKind[]) =>
          unread.filter(({ kind }) => kinds.includes(kind)).length;
        // Each kind reports under its own counter: a kind with the counter `likes` fills
        // `new_received_likes`.
        const counts = notificationKinds.map(({ kind, counter }) => [
          `new_received_${counter}`,
          countOf(kind),
        ]);
        const announcements = editorial.notices.map(({ title, body, time }) => ({
          title,
          body,
          created_at: new Date(time).toISOString(),
        }));
        // Adds up two kinds, and is spread in last below, so this sum wins over a counter of the
        // same name.
        const new_received_reminders = countOf('tag_reminder', 'booking_reminder');
        return { stats: { ...Object.fromEntries(counts), new_received_reminders }, announcements };
      }),
      get('/api/notifications/events/:group', ({ userId, params, query }) => {
        // A missing limit means 120, and 0 or less is raised to 1.
        const limit = Math.max(wholeOf(query.get('limit')) ?? 120, 1);
        const latest = notices.of(userId, kindsOf(params.group)).slice(0, limit);
        return { items: latest.map((notice) => listed(notice, userId)) };
      }),
      post('/api/notifications/read/:group', ({ userId, params, body }) => {
        // Without `until` the value stays `undefined`, which passes the check below, and the mark
        // is set without a given time. Text that is no date, such as `soon`, parses to NaN and is
        // refused before any mark changes.
        const until = body.until === undefined ? undefined : Date.parse(textOf(body.until));
        if (Number.isNaN(until)) throw badRequest('时间不正确。');
        notices.markRead(userId, kindsOf(params.group), until);
        return {};
      }),
    ],
  };
};
