/*
 * Shows a member's latest notices as rows of links. The handler turns each notice into a text, a
 * target and a day, looking up the actor and the work by the ids it carries, and then marks the
 * member's notices as read. `forMembers` sends guests to sign in first.
 */
import { type DeedKind, ofKind } from '../../src/feed/notifications/notification-kinds.ts';
import type { AccountDesk } from '../accounts/desk.ts';
import { openGet, type Route } from '../core/area.ts';
import { Notices } from '../notifications/notices.ts';
import { html } from './markup.ts';
import { forMembers, rows, sitePage } from './site-page.ts';

const deeds: Readonly<Record<DeedKind, string>> = {
  like: '赞了',
  favorite: '收藏了',
  follow: '关注了你',
  queue_share: '邀请你加入例图队列',
};

/** How many a page shows. */
const most = 60;

/**
 * The fixed time zone keeps the day independent of the server's own: 17:00 UTC on 1 May is already
 * 2 May in Shanghai.
 */
const dayOf = (time: number) =>
  new Date(time).toLocaleDateString('zh-CN', { month: 'long', day: 'numeric', timeZone: 'Asia/Shanghai' });

/** What has happened, for an app without a notifications page of its own. */
export const noticePages = (desk: AccountDesk): Route[] => {
  const notices = new Notices(desk.context);
  return [
    openGet(
      '/notifications',
      forMembers((call) => {
        const latest = notices.of(call.userId).slice(0, most);
        const list = latest.map(({ kind, actorId, imageId, title, link, createdAt }) => {
          // If no work is found, the text goes without a title and the path no longer points to an
          // artwork.
          const work = imageId === undefined ? undefined : desk.works.find(imageId);
          const name = actorId === undefined ? '' : desk.book.find(actorId)?.displayName;
          const text = title ?? `${name} ${ofKind(deeds, kind) ?? ''}${work ? `《${work.title}》` : ''}`;
          const path = link ?? (work ? `/artwork/${work.id}` : `/profile/${actorId}`);
          return [text, path, dayOf(createdAt)] as const;
        });
        notices.markRead(call.userId);
        const body = html`<h1>通知</h1>${list.length > 0 ? rows(list) : html`<p class="lead">还没有通知。</p>`}`;
        return sitePage(call, '通知', body);
      }),
    ),
  ];
};
