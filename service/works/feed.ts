/*
 * Answers searches and the feed of followed makers, one page at a time. The list functions supply
 * the works, `desk.page` cuts out the page, and guests get a shortened reply.
 */
import { openGet, Refusal, type Route } from '../core/area.ts';
import type { WorkDesk } from './desk.ts';
import { followedWorks, foundWorks } from './work-lists.ts';

/** What guests can't do: open what they have found, see more of it, choose an order. */
const guestLimits = { detail: true, more: true, sort: true };

const signInFirst = () => new Refusal(401, 'login_required', '请先登录。');

export const feedRoutes = (desk: WorkDesk): Route[] => [
  openGet('/api/images', ({ query, userId }) => {
    const isFollowing = query.get('feed') === 'following';
    if (!userId && (isFollowing || query.get('cursor'))) throw signInFirst();
    if (isFollowing) return desk.page(query, userId, followedWorks(desk, userId));

    // Taking `total` out of the page lets `count=0` leave it out of the reply.
    const { total, ...page } = desk.page(query, userId, foundWorks(desk, query, userId));
    const counted = query.get('count') === '0' ? page : { ...page, total };
    if (userId) return counted;
    return { ...counted, next_cursor: '', has_more: false, guest_search_limits: guestLimits };
  }),
];
