import { type Call, type Json, openGet, Refusal, type Route } from '../core/area.ts';
import type { WorkDesk } from './desk.ts';
import { inOrder, searchFilter } from './work-search.ts';

/** What guests can't do: open what they have found, see more of it, choose an order. */
const guestLimits = { detail: true, more: true, sort: true };

const signInFirst = () => new Refusal(401, 'login_required', '请先登录。');

/** The parameters that make a list what it is, in one order; all others belong to a page of it. */
function nameOf({ query, userId }: Call): string {
  const kept = [...query].filter(([key]) => !['cursor', 'limit', 'count', 'lang'].includes(key));
  return `search ${userId} ${new URLSearchParams(kept.sort())}`;
}

export const feedRoutes = (desk: WorkDesk): Route[] => {
  const search = (call: Call): Json => {
    const { query, userId } = call;
    const isKept = searchFilter(desk.context, desk.accounts, query, userId);
    const found = desk.works.published.filter(isKept);
    const { total, ...page } = desk.page(call, nameOf(call), (askedAt) => inOrder(found, query, askedAt));
    return query.get('count') === '0' ? page : { ...page, total };
  };

  const guestSearch = (call: Call): Json => {
    const { query } = call;
    if (query.get('cursor')) throw signInFirst();
    // What is new is for everybody; the other orders are not.
    if (query.get('sort') !== 'time') query.set('sort', 'random');
    return { ...search(call), next_cursor: '', has_more: false, guest_search_limits: guestLimits };
  };

  const following = (call: Call): Json => {
    const followed = desk.follows.followedBy(call.userId).map(({ followedId }) => followedId);
    const works = desk.works.published.filter(({ ownerId }) => followed.includes(ownerId));
    return desk.page(call, nameOf(call), () => works.map((work) => [-work.createdAt, work]));
  };

  return [
    openGet('/api/images', (call) => {
      const isFollowing = call.query.get('feed') === 'following';
      if (call.userId) return isFollowing ? following(call) : search(call);
      if (isFollowing) throw signInFirst();
      return guestSearch(call);
    }),
  ];
};
